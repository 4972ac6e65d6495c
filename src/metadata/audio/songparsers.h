#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/iptcrecord.h"
#include "metadata/audio/songfile.h"
#include "metadata/audio/songtags.h"

// What a song's file says about itself.
struct Song {
    tmMediaInfo info;
    quint64 seconds = 0;
    mp3TagsData tags;
    iptcFullData iptc;

    void setSeconds(quint64 whole)
    {
        seconds = whole;
        info.tmmiSortValue1 = quint16(qMin<quint64>(whole, 0xFFFF));
    }
};

// What a file states as a floating-point number, cut to a whole one; 0 for what makes no sense.
inline quint32 wholeNumber(double value)
{
    return value >= 0 && value <= 0xFFFFFFFF ? quint32(value) : 0;
}

// One parser for each format; nothing when the file is not of it. Damage ends a parser's walk, and what it
// has found until then holds. None reads the sound itself.
std::optional<Song> mp3GetFileInfo(SongFile &file);
std::optional<Song> aacGetFileInfo(SongFile &file); // MPEG-4: AAC and Apple Lossless
std::optional<Song> miGetAIFFInfo(SongFile &file);
std::optional<Song> miGetWAVInfo(SongFile &file);
std::optional<Song> miGetCAFInfo(SongFile &file);
std::optional<Song> miGetDSFInfo(SongFile &file);
std::optional<Song> flacGetOwnFileInfo(SongFile &file);

// These are left to FFmpeg.
std::optional<Song> miGetOGGInfo(SongFile &file);
std::optional<Song> miGetWMAInfo(SongFile &file);
std::optional<Song> miGetAMRInfo(SongFile &file);
std::optional<Song> aacGetRawStreamInfo(SongFile &file);
