#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "metadata/audio/songfile.h"
#include "metadata/audio/songtags.h"

// What a parser found in a song's file.
struct Song {
    tmMediaInfo info;
    quint64 seconds = 0;
    mp3TagsData tags;
    iptcFullData iptc;
    ItemDetails details; // further values from XMP
    QByteArray sound; // see SongFile::soundFrom(); empty if unknown

    void setSeconds(quint64 whole)
    {
        seconds = whole;
        info.tmmiSortValue1 = quint16(qMin<quint64>(whole, 0xFFFF));
    }
};

// Rounds a floating-point number from a file down. Returns 0 if the number is negative, too large or not a
// number.
inline quint32 wholeNumber(double value)
{
    return value >= 0 && value <= 0xFFFFFFFF ? quint32(value) : 0;
}

// One parser for each format. A parser returns nothing if the file has another format. If the file is
// damaged, the parser stops there and returns what it has found so far. No parser decodes the audio itself.
std::optional<Song> mp3GetFileInfo(SongFile &file);
std::optional<Song> aacGetFileInfo(SongFile &file); // MPEG-4: AAC and Apple Lossless
std::optional<Song> miGetAIFFInfo(SongFile &file);
std::optional<Song> miGetWAVInfo(SongFile &file);
std::optional<Song> miGetCAFInfo(SongFile &file);
std::optional<Song> miGetDSFInfo(SongFile &file);
std::optional<Song> flacGetOwnFileInfo(SongFile &file);

// FFmpeg reads these formats.
std::optional<Song> miGetOGGInfo(SongFile &file);
std::optional<Song> miGetWMAInfo(SongFile &file);
std::optional<Song> miGetAMRInfo(SongFile &file);
std::optional<Song> aacGetRawStreamInfo(SongFile &file);
