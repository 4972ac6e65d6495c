#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// Codes for media types. Each family has hundreds of free codes for types without a text of their own.
namespace MediaType {
enum : quint16 {
    Mp3 = 1,
    Aiff = 2,
    Wav = 4,
    AudioCdTrack = 5,
    Aac = 6,
    Flac = 7,
    AppleLossless = 8,
    SoundDesigner2 = 9,
    Caf = 10,
    Dsf = 11,
    Amr = 12,
    OggVorbis = 13,
    OggOpus = 14,
    Wma = 15,

    Jpeg = 1001, // also JPEG 2000
    Pict = 1002,
    Tiff = 1003,
    Bmp = 1004,
    Eps = 1005,
    Photoshop = 1006,
    CameraRaw = 1007,
    Png = 1008,
    Gif = 1009, // also ICNS
    Tga = 1010,
    Dpx = 1014,
    AffinityPhoto = 1015,
    AffinityDesigner = 1016,
    AffinityPublisher = 1017,
    Fits = 1019,
    WebP = 1020,
    GoPro = 1024,
    JpegXl = 1025,

    QuickTime = 2001, // also MPEG-4
    Avi = 2002,
    Flv = 2003,
    Mpeg = 2004,
    Wmv = 2005,
    Matroska = 2006,
    Dv = 2007,
    EyeTv = 2008,
    Mobile3gp = 2009,
    Red = 2010,
    WebM = 2012,
    BlackmagicRaw = 2013,
    CanonCrm = 2014,
    Nev = 2015,

    Pdf = 3001,
    InDesign = 3003,
    ComicCbr = 3005,
    ComicCbz = 3006,
    ComicCba = 3007,
    ComicCb7 = 3008,
    Epub = 3009,
};
}

// The type of an item's media and its most important values (ItemField::MediaInfo), big-endian:
//    0  u16  type, 0 = none
//    2  u16  audio, video: duration in seconds; photo: bit depth or variant; PDF, comic: pages
//    4  u32  picture: width in the high half, height in the low one; audio: by format
//    8  u32  video: frames per second; photo: resolution in dpi; FITS: width; audio: by format
//   12  u32  video: codec, four characters; FITS: height; JPEG: 1 for CMYK; audio: by format
struct tmMediaInfo {
    quint16 tmmiType = 0;
    quint16 tmmiSortValue1 = 0; // if a duration is 65535, the real one is in ItemDetail::Duration
    quint32 tmmiSortValue2 = 0;
    quint32 tmmiValue1 = 0;
    quint32 tmmiValue2 = 0;

    QByteArray encode() const;
    static std::optional<tmMediaInfo> decode(QByteArrayView bytes);
    bool operator==(const tmMediaInfo &) const = default;
};

bool miIsAudioMediaInfo(const tmMediaInfo &info);
bool miIsPhotoMediaInfo(const tmMediaInfo &info);
bool miIsVideoMediaInfo(const tmMediaInfo &info);
bool miIsPageBasedMediaInfo(const tmMediaInfo &info);
bool miIsRAWMediaInfo(const tmMediaInfo &info);

// 13 for audio, 14 for photos, 15 for videos, 16 for documents with pages, otherwise 0.
int miGetGenericType(const tmMediaInfo &info);
quint32 miGetPrimarySortValue(const tmMediaInfo &info);
quint32 miGetWidth(const tmMediaInfo &info);
quint32 miGetHeight(const tmMediaInfo &info);

quint16 getMediaInfoTypeFromFileType(const QString &fileType);
quint16 getMediaInfoTypeFromFileName(const QString &name);
