#pragma once

#include "metadata/audio/songfile.h"
#include "metadata/audio/songtags.h"

// Reads the ID3 tag of version 2.2, 2.3 or 2.4 at that position, and answers the position behind it: the same
// one when there is no tag.
quint64 mp3ReadV2Tags(SongFile &file, quint64 position, mp3TagsData &tags);

// The tag of version 1 in the file's last bytes. Empty when there is none.
mp3TagsData mp3ReadV1Tags(SongFile &file);

inline constexpr qsizetype smallestCover = 100; // bytes
