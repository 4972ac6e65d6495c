/*
 * Turns a song file into the records of a catalog result. A table picks the parser by format, the
 * parser fills a Song, and readSongRecords() spreads that over the result. The extras in the table
 * then decide whether tag details and a sidecar add to the same ItemDetails.
 */
#include "metadata/audio/songrecords.h"

#include "catalog/records/contentchecksum.h"
#include "core/base/results.h"
#include "core/files/checksum.h"
#include "core/formats/jpegdata.h"
#include "metadata/audio/songparsers.h"
#include "metadata/images/imagesource.h"
#include "metadata/readers/readers.h"

#include <algorithm>

namespace {
std::optional<Song> mpeg4OrRawAac(SongFile &file)
{
    const std::optional<Song> song = aacGetFileInfo(file);
    // The MPEG-4 parser runs first whatever the suffix. Only if it finds nothing is a path ending
    // in .aac tried as a raw stream.
    return song || !file.path().endsWith(".aac", Qt::CaseInsensitive) ? song : aacGetRawStreamInfo(file);
}

struct SongParser {
    enum Extra { TagDetails = 1, TaggerSidecar = 2 }; // TagDetails: tempo, disc and album artist

    SongFormat format;
    std::optional<Song> (*parse)(SongFile &);
    int extras = 0;
};

// A row without a third value gets no extras, and a format without a row makes readSongRecords()
// fail.
constexpr SongParser songParsers[] = {
    {SongFormat::Mp3, mp3GetFileInfo, SongParser::TagDetails | SongParser::TaggerSidecar},
    {SongFormat::Aac, mpeg4OrRawAac, SongParser::TagDetails | SongParser::TaggerSidecar},
    {SongFormat::Aiff, miGetAIFFInfo, SongParser::TagDetails},
    {SongFormat::Wav, miGetWAVInfo, SongParser::TagDetails | SongParser::TaggerSidecar},
    {SongFormat::Flac, flacGetOwnFileInfo, SongParser::TagDetails | SongParser::TaggerSidecar},
    {SongFormat::Caf, miGetCAFInfo},
    {SongFormat::Dsf, miGetDSFInfo},
    {SongFormat::Amr, miGetAMRInfo},
    {SongFormat::Ogg, miGetOGGInfo, SongParser::TagDetails},
    {SongFormat::Wma, miGetWMAInfo, SongParser::TagDetails},
};

void addTagDetails(const mp3TagsData &tags, ItemDetails &details)
{
    if (tags.tempo)
        details.setNumber(ItemDetail::BeatsPerMinute, tags.tempo);
    // The count goes into the upper 16 bits: disc 1 of 2 becomes 2 << 16 | 1 = 131073.
    if (tags.discNumber || tags.discCount)
        details.setNumber(ItemDetail::DiskNumber, quint32(tags.discCount) << 16 | tags.discNumber);
    details.setText(ItemDetail::AlbumArtist, tags.albumArtist);
}

QByteArray coverThumbnail(const QByteArray &cover, quint32 size)
{
    constexpr double quality = 0.2;
    // With a size of 0 the cover isn't even opened, and the result stays empty.
    const std::unique_ptr<ImageSource> source = size && !cover.isEmpty() ? ImageSource::open(cover) : nullptr;
    const int longestSide = int(qMin(size, 65535u));
    return source ? scaledJPEGDatafor(source->thumbnail(longestSide, ImageSource::Full), longestSide, quality)
                  : QByteArray();
}
}

int readSongRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const auto *parser = std::ranges::find(songParsers, param.songFormat, &SongParser::format);
    SongFile file(path);
    const std::optional<Song> song = parser == std::end(songParsers) ? std::nullopt : parser->parse(file);
    // Past this check `parser` can't be the end of the table, so reading its extras below is
    // valid.
    if (!song)
        return Result::Failed;

    result->mediaInfo = song->info;
    result->compressedID3Tags = mp3Compress(song->tags);
    result->visualThumbnail = coverThumbnail(song->tags.cover, param.thumbSize);
    if (!song->tags.isrc.isEmpty())
        result->extraDataDictionary.insert(QLatin1String("isrc"), song->tags.isrc);

    ItemDetails &details = result->itemExtrasFDA;
    // This replaces whatever the details held, so all additions have to follow it.
    details = song->details;
    // setSeconds() caps tmmiSortValue1 at 65535. A song of 70000 seconds has 65535 there and its
    // full length here.
    if (song->seconds > song->info.tmmiSortValue1)
        details.setNumber(ItemDetail::Duration, song->seconds);
    if (!song->sound.isEmpty())
        details.setNumber(contentChecksum, crc32withInitialCrc32(song->sound));
    result->setIptc(song->iptc);
    if (parser->extras & SongParser::TagDetails)
        addTagDetails(song->tags, details);
    if (parser->extras & SongParser::TaggerSidecar)
        miReadVeridaneTaggerFile(path, details);
    return 0;
}
