#pragma once

#include "catalog/items/itemref.h"
#include "core/feedback/filenotes.h"

// Commands skip selected items that can't hold a value. Nobody expects a text file to be rotated, but people
// expect it of every photo. So this names the photos and videos that were left out. It collects the names
// before the work, because updates can give the IDs to other items meanwhile.
class LeftOutMedia {
public:
    LeftOutMedia(bool (*takes)(const VextalItem &), const ItemList &selected);
    bool isEmpty() const { return m_names.isEmpty(); }

    // Call this after the work. `why` holds for all of them; by default, it suits all kinds of metadata.
    void tell(TextID aboutOne, TextID aboutSeveral, TextID why) const;
    void tell(TextID why) const;
    void tell() const;

private:
    QList<FileNote> m_names;
};
