/*
 * Packs an item's media description into 16 bytes, reads it back and answers questions about it.
 * The type code decides what the other four values mean, so familyOf first sorts it into audio,
 * photo, video or page-based media, and the sort value, width and height follow from that. Two
 * tables work the other way and find a type code for a file type or a file name. The functions
 * share no state that changes.
 */
#include "catalog/media/mediainfo.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"

namespace {
constexpr quint16 familySize = 1000;
// In the order of the thousands in the type codes. Families must stay last: as the count, it
// limits the valid codes to 1 to 4000.
enum Family { NoFamily = -1, Audio, Photo, Video, PageBased, Families };

Family familyOf(const tmMediaInfo &info)
{
    if (info.tmmiType == 0 || info.tmmiType > Families * familySize)
        return NoFamily;
    // Each family starts at 1 and not at 0, so 1 is subtracted first: 1000 is still audio (999 /
    // 1000 = 0), and 1001 is the first photo (1000 / 1000 = 1).
    return Family((info.tmmiType - 1) / familySize);
}

struct NamedType {
    const char *name;
    quint16 type;
};

// Compared exactly, with case and trailing blanks: "MP3" without its blank finds nothing.
constexpr NamedType typesByFileType[] = {
    {"JPEG", MediaType::Jpeg},
    {"BMP ", MediaType::Bmp},
    {"PICT", MediaType::Pict},
    {"PIC ", MediaType::Pict},
    {"PNG ", MediaType::Png},
    {"PSD ", MediaType::Photoshop},
    {"GIFf", MediaType::Gif},
    {"TIFF", MediaType::Tiff},
    {"TGA ", MediaType::Tga},
    {"EPS ", MediaType::Eps},
    {"EPSF", MediaType::Eps},
    {"DNG ", MediaType::CameraRaw},
    {"CRW ", MediaType::CameraRaw},
    {"PEF ", MediaType::CameraRaw},
    {"NEF ", MediaType::CameraRaw},
    {"CR2 ", MediaType::CameraRaw},
    {"ORF ", MediaType::CameraRaw},
    {"PDF ", MediaType::Pdf},
    {"MP3 ", MediaType::Mp3},
    {"M4A ", MediaType::Aac},
    {"M4P ", MediaType::Aac},
    {"AIFF", MediaType::Aiff},
    {"AIF ", MediaType::Aiff},
    {"WAV ", MediaType::Wav},
    {"MooV", MediaType::QuickTime},
    {"MP4 ", MediaType::QuickTime},
    {"AVI ", MediaType::Avi},
    {"FLV ", MediaType::Flv},
    {"MPEG", MediaType::Mpeg},
    {"MPG ", MediaType::Mpeg},
};

// Extensions match only if they are all lower case or all upper case.
constexpr NamedType typesBySuffix[] = {
    {".jpg", MediaType::Jpeg},
    {".jpeg", MediaType::Jpeg},
    {".bmp", MediaType::Bmp},
    {".png", MediaType::Png},
    {".psd", MediaType::Photoshop},
    {".gif", MediaType::Gif},
    {".tif", MediaType::Tiff},
    {".tiff", MediaType::Tiff},
    {".eps", MediaType::Eps},
};
}

QByteArray tmMediaInfo::encode() const
{
    // The order and widths must match those in decode: 2 + 2 + 4 + 4 + 4 = 16 bytes.
    return ByteWriter(ByteReader::BigEndian)
        .u16(tmmiType)
        .u16(tmmiSortValue1)
        .u32(tmmiSortValue2)
        .u32(tmmiValue1)
        .u32(tmmiValue2)
        .result();
}

std::optional<tmMediaInfo> tmMediaInfo::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes, ByteReader::BigEndian);
    tmMediaInfo info;
    info.tmmiType = reader.u16();
    info.tmmiSortValue1 = reader.u16();
    info.tmmiSortValue2 = reader.u32();
    info.tmmiValue1 = reader.u32();
    info.tmmiValue2 = reader.u32();
    return reader.ok() ? std::optional(info) : std::nullopt;
}

bool miIsAudioMediaInfo(const tmMediaInfo &info)
{
    return familyOf(info) == Audio;
}

bool miIsPhotoMediaInfo(const tmMediaInfo &info)
{
    return familyOf(info) == Photo;
}

bool miIsVideoMediaInfo(const tmMediaInfo &info)
{
    return familyOf(info) == Video;
}

bool miIsPageBasedMediaInfo(const tmMediaInfo &info)
{
    return familyOf(info) == PageBased;
}

bool miIsRAWMediaInfo(const tmMediaInfo &info)
{
    return info.tmmiType == MediaType::CameraRaw;
}

int miGetGenericType(const tmMediaInfo &info)
{
    constexpr int firstGenericType = 13;
    const Family family = familyOf(info);
    // NoFamily is -1 and would become 12 without this check.
    return family == NoFamily ? 0 : firstGenericType + family;
}

quint32 miGetPrimarySortValue(const tmMediaInfo &info)
{
    switch (familyOf(info)) {
    case NoFamily:
        return 0;
    case Photo:
        // The width is in the high half, so photos sort by width and then by height: 4000 x 3000
        // gives 4000 * 65536 + 3000 = 262147000.
        return info.tmmiSortValue2;
    default:
        return info.tmmiSortValue1;
    }
}

// For songs, these values contain the bit rate or sample rate.
static bool hasPixels(const tmMediaInfo &info)
{
    // The limit is 3000, as documents with pages start at 3001.
    return info.tmmiType <= PageBased * familySize && !miIsAudioMediaInfo(info);
}

quint32 miGetWidth(const tmMediaInfo &info)
{
    // FITS has a full 32-bit value for each side, so its sides can exceed 65535, the limit of a
    // half.
    if (info.tmmiType == MediaType::Fits)
        return info.tmmiValue1;
    return hasPixels(info) ? info.tmmiSortValue2 >> 16 : 0;
}

quint32 miGetHeight(const tmMediaInfo &info)
{
    if (info.tmmiType == MediaType::Fits)
        return info.tmmiValue2;
    return hasPixels(info) ? info.tmmiSortValue2 & 0xFFFF : 0;
}

quint16 getMediaInfoTypeFromFileType(const QString &fileType)
{
    for (const NamedType &row : typesByFileType) {
        if (fileType == QLatin1StringView(row.name))
            return row.type;
    }
    return 0;
}

quint16 getMediaInfoTypeFromFileName(const QString &name)
{
    for (const NamedType &row : typesBySuffix) {
        const QString suffix = QString::fromLatin1(row.name);
        // The suffix includes the dot, so a name that merely ends in "jpg" doesn't match.
        if (name.endsWith(suffix) || name.endsWith(suffix.toUpper()))
            return row.type;
    }
    return miIsRAWSuffix(name) ? MediaType::CameraRaw : 0;
}
