#pragma once

#include "search/matchers/rowmatcher.h"

// A kind of media. Files belong to it because of their suffix, or because of what was read from them.
struct MediaKind {
    quint32 suffixes; // FileKind
    bool (*isType)(const tmMediaInfo &info);

    bool includes(const FindItem &item) const;

    static const MediaKind songs, photos, rawPhotos, movies, all;
};

// Whether a missing record (ItemField) counts as empty. It does for photos and videos, because people and
// cameras could have written one. Other items never fulfill a condition on a record they don't have, not even
// one that asks for a missing value.
bool canHaveRecord(const FindItem &item, quint32 record);
// The same for the tags of songs, which videos can also have.
bool canHaveSongTags(const FindItem &item);
bool isMovie(const FindItem &item);
