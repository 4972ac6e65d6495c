/*
 * Converts values from other programs' lists, mostly text, to the fields of media records. Numbers
 * that are too large for a field become its maximum instead of wrapping around, and unusable text
 * becomes 0. The functions that add to a result leave existing media information alone.
 */
#include "importers/values/listedmedia.h"

#include "catalog/media/filekinds.h"
#include "cataloging/request/importertools.h"
#include "core/text/strings.h"
#include "core/values/conversions.h"
#include "metadata/client/movieformats.h"

#include <algorithm>

namespace {
quint16 atMostShort(quint32 number)
{
    // 70000 becomes 65535; a plain cast would make it 4464.
    return quint16(std::min<quint32>(number, std::numeric_limits<quint16>::max()));
}

void addMediaInfo(const tmMediaInfo &info, ReaderResult &found)
{
    if (!found.mediaInfo)
        found.mediaInfo = info;
}
}

quint16 listedPictureType(const QString &fileName)
{
    // Movies are asked for first, so the JPEG fallback below is only for names that neither lookup
    // knows.
    if (fteIsMovieSuffix(fileName))
        return movieFormatOf(fileName).type;
    const quint16 type = getMediaInfoTypeFromFileName(fileName);
    return type ? type : quint16(MediaType::Jpeg);
}

void addListed(const ListedPicture &picture, ReaderResult &found)
{
    constexpr quint16 usualDepth = 8;
    // Packs two numbers into one, with the first in the upper 16 bits: 1920 and 1080 become
    // 0x07800438. Without the limit, a large second number would spill into the first.
    const auto pair = [](quint32 high, quint32 low) {
        return quint32(atMostShort(high)) << 16 | atMostShort(low);
    };
    tmMediaInfo info{.tmmiType = picture.type, .tmmiSortValue2 = pair(picture.width, picture.height)};
    if (!miIsVideoMediaInfo(info)) { // videos have their duration and frame rate there
        info.tmmiSortValue1 = usualDepth;
        info.tmmiValue1 = pair(picture.resolutionX, picture.resolutionY);
    }
    addMediaInfo(info, found);
}

void addListed(const mp3CompressedTags &song, ReaderResult &found)
{
    addMediaInfo({MediaType::Mp3, song.duration, song.bitRate, song.sampleRate}, found);
    found.add(ItemField::Id3, song.encode());
}

// The record is a copy, so the versions that are filled in here don't change the caller's record.
// The GPS version is set only if there is a position.
void addListed(exifDataRecord exif, ReaderResult &found)
{
    constexpr quint32 unknownVersion = 1;
    if (exif.exifVersion == 0)
        exif.exifVersion = unknownVersion;
    if (exif.hasPosition() && exif.exifGPSVersion == 0)
        exif.exifGPSVersion = unknownVersion;
    found.add(exif);
}

quint32 listedNumber(const QString &text)
{
    constexpr qint64 largest = std::numeric_limits<quint32>::max();
    // Clamped as a 64-bit number, before the cast could wrap it: -5 becomes 0, and 5000000000
    // becomes 4294967295.
    return quint32(std::clamp<qint64>(leadingNumber(text).value_or(0), 0, largest));
}

quint16 listedShortNumber(const QString &text)
{
    return atMostShort(listedNumber(text));
}

quint32 listedExifVersion(const QString &text)
{
    constexpr qsizetype fewest = 2, most = 4;
    const QString digits = QString(text).remove('.');
    QVariantList codes;
    for (const QChar digit : digits) {
        if (digit < '0' || digit > '9')
            return 0;
        // These are character codes, not the values of the digits: "2.2" becomes 50, 50.
        codes << int(digit.unicode());
    }
    return codes.size() < fewest || codes.size() > most ? 0 : convGetVersion({{"v", codes}}, "v");
}

quint16 listedDuration(const QString &text)
{
    // The limit of 65535 seconds is a little more than 18 hours.
    return atMostShort(importerToolsConvertDuration(text));
}

void readListedTrack(const QString &text, mp3CompressedTags &song)
{
    quint32 track = 0, count = 0;
    importerToolsConvertTracks(text, &track, &count);
    song.track = atMostShort(track);
    song.trackCount = atMostShort(count);
}
