#pragma once

#include "catalog/items/itemref.h"
#include "catalog/media/filekinds.h"
#include "core/feedback/filenotes.h"

#include <functional>

// Commands skip selected items that can't hold a value. Nobody expects a text file to have a rating, but
// people expect it of every photo, video and song. So this names those that were left out. It collects the
// names before the work, because updates can give the IDs to other items meanwhile.
class LeftOutMedia {
public:
    // Nobody expects a song to be rotated or to have a position.
    static constexpr quint32 pictures = FileKind::AnyPhoto | FileKind::Movie;
    static constexpr quint32 all = pictures | FileKind::Song;

    LeftOutMedia(const std::function<bool(const VextalItem &)> &takes, const ItemList &selected,
        quint32 expected = all);
    bool isEmpty() const { return m_names.isEmpty(); }

    // Call this after the work. `why` holds for all of them; by default, it suits all kinds of metadata.
    void tell(TextID aboutOne, TextID aboutSeveral, TextID why) const;
    void tell(TextID why) const;
    void tell() const;

private:
    QList<FileNote> m_names;
};
