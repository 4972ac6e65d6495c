#pragma once

#include "search/matchers/rowmatcher.h"

// A kind of media as searches know it: by the suffix of a name, and by what was read from the file.
struct MediaKind {
    quint32 suffixes; // FileKind
    bool (*isType)(const tmMediaInfo &info);

    bool includes(const FindItem &item) const;

    static const MediaKind songs, photos, rawPhotos, movies, all;
};

// What people and cameras can say about a photo or movie, and haven't, counts as empty. Other items must have
// the record (ItemField) to fulfill a condition on it, even one that asks for something to be missing there.
bool canHaveRecord(const FindItem &item, quint32 record);
// The same of the tags of songs, which movies may have as well.
bool canHaveSongTags(const FindItem &item);
bool isMovie(const FindItem &item);
