#pragma once

#include "metadata/audio/songfile.h"
#include "metadata/audio/songtags.h"

// Reads an ID3 tag of version 2.2, 2.3 or 2.4 at `position` and returns the position after the tag. Returns
// `position` itself if there is no tag.
quint64 mp3ReadV2Tags(SongFile &file, quint64 position, mp3TagsData &tags);

// Reads the ID3v1 tag at the end of the file. Empty if there is none.
mp3TagsData mp3ReadV1Tags(SongFile &file);

inline constexpr qsizetype smallestCover = 100; // bytes
