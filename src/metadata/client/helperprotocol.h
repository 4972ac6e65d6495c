#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <QByteArray>
#include <QCborMap>
#include <optional>

struct iptcFullData;

// The protocol between the main program and its helper, Glintwick, through the helper's standard input and
// output. There is one request at a time, and each has one reply, except requests about archives.
//
// The byte order differs from field to field. In the tables below, B is big-endian and L is little-endian.
// Paths are UTF-8 and don't end with a zero byte.
namespace HelperCommand {
enum : quint32 {
    End = 0,
    PhotoThumbnail = 13, // parameter: longest side in pixels
    PhotoRecords = 20, // the same
    Text = 23, // parameter: number of characters
    FileCheck = 24, // MD5, 16 bytes
    AudioPreview = 26, // parameter: seconds
    SoundDesigner = 28, // a tmMediaInfo
    Records = 55, // everything that a catalog stores about one file
    Picture = 60, // a HelperPicture, which also encodes the parameter
    // Parameter: length of the PictureOrder that follows the path. The reply is a picture file.
    ExportPicture = 64,
    CutOffPhoto = 65, // one byte if part of the picture is missing
    Sidecar = 61, // contents of the XMP sidecar, as a cgSimpleResult
    ReadXmp = 63, // an XMP packet, even if the file has none yet
    MovieProperties = 70, // MovieFacts
    MovieFrame = 71, // JPEG; parameter: longest side in pixels, 0 = its own
    ListArchive = 80, // these two have several replies: archiveprotocol.h
    UnpackMembers = 81,
    // These reply with UTF-8 text. Parameter: maximum number of characters, for kinds that have a limit.
    OfficeText = 90,
    HtmlText = 91,
    MailText = 92,
    WebLocation = 93,
    InternetShortcut = 94,
    Clipping = 95,
    StorePackageText = 96,
    BookText = 97,
    BookPackageText = 98,
    // These reply with a cgSimpleResult.
    Book = 100,
    InDesign = 101,
    Recording = 102, // takes the path of the bundle
    FilmLibrary = 103,
    Dpx = 104, // parameter, for these three: longest side in pixels
    Fits = 105,
    FinderIcon = 106,
};
}

// Texts that are sent with the item extras but stored elsewhere.
namespace HelperDetail {
enum : quint16 {
    CatalogSets = 4, // one per line
    Label = 5, // a label's name
};
}

inline constexpr quint32 longestHelperPath = 64 << 10; // anything longer isn't a path
inline constexpr quint32 longestHelperRecords = 256 << 20;
inline constexpr quint32 largestExportedPicture = 2'000'000'000; // bytes

// A simple request:
//    0  u32  B  command
//    4  u32  B  parameter
//    8  u32  B  length of the path, which follows
QByteArray encodeHelperRequest(quint32 command, quint32 parameter, const QByteArray &path);

// In a request for HelperCommand::MovieFrame, this follows the path:
//       u32  B  the frame's time in milliseconds
QByteArray encodeFrameRequest(quint32 longestSide, const QByteArray &path, quint32 milliseconds);

// The head of a simple reply. The data follows. Commands that find nothing reply as well.
//    0  u32  L  the command again
//    4  u32  L  0
//    8  16 bytes  B  media information
//   24  u32  B  length of the data
struct HelperReplyHead {
    static constexpr qsizetype size = 28;
    quint32 command = 0;
    tmMediaInfo mediaInfo;
    quint32 dataSize = 0;

    QByteArray encode() const;
    static std::optional<HelperReplyHead> decode(QByteArrayView bytes);
};

// Selects the parser for a song.
enum class SongFormat : quint8 { None, Mp3, Aac, Aiff, Wav, Flac, Caf, Dsf, Amr, Ogg, Wma };

// What to read from one file. 56 bytes, little-endian; bytes that aren't listed are 0:
//    0  u8   kind
//    1  u8   a song's format
//    8  u64  for the client; the helper ignores it
//   16  u32  longest side of the thumbnail, 0 = none
//   20  u32  maximum size of a photo's thumbnail in bytes, 0 = no limit
//   24  i8   read metadata; only the client uses this
//   28  u32  longest side of a video's still frame
//   32  i8   a video; only the client uses this
//   40  i32  a contact sheet instead of the still frame
//   50  i8   a PDF's text too
//   51  i8   recognize text, objects and faces in a photo
struct cgSimpleParam {
    enum Kind : quint8 { NoKind = 0, Photo = 1, Movie = 2, Pdf = 4, Eps = 5, Song = 6 };

    static constexpr qsizetype size = 56;
    quint8 kind = NoKind;
    SongFormat songFormat = SongFormat::None;
    quint32 thumbSize = 0;
    quint32 thumbMaxBytes = 0;
    bool wantMetadata = false;
    quint32 videoThumbSize = 0;
    bool wantVideo = false;
    qint32 videoContactSheet = 0;
    bool pdfFullContent = false;
    bool analyzeImage = false;

    QByteArray encode() const;
    static std::optional<cgSimpleParam> decode(QByteArrayView bytes);
    bool operator==(const cgSimpleParam &) const = default;
};

// The request with these parameters:
//    0  u32  B  HelperCommand::Records
//    4  56 bytes  cgSimpleParam
//   60  u32  B  length of the path, which follows
QByteArray encodeRecordsRequest(const cgSimpleParam &param, const QByteArray &path);

// What a reader found out about one file. In a reply, this comes after a u32 (L) with its length, which is 0
// if the file could not be read. It has a head of 160 bytes, little-endian, followed by the parts for which
// the head has a length, in the order of the numbers in brackets. Bytes that aren't listed have no meaning:
//    8  u32  ID3 tags [6]
//   24  u32  IPTC data [2]
//   40  u32  EXIF data [3]
//   44  u64  length of the item extras, and again at 52
//   68  u32  item extras [5]
//   72  16 bytes  B  media information
//   88  i16  color label
//  104  u32  thumbnail [1]
//  136  u32  text [7]
//  152  u32  further values [4]
struct cgSimpleResult {
    static constexpr qsizetype headSize = 160;
    QByteArray compressedID3Tags; // packed, as catalogs store them
    QByteArray compressedIPTCData;
    QByteArray compressedEXIFData;
    ItemDetails itemExtrasFDA;
    tmMediaInfo mediaInfo;
    qint16 colorLabelIndex = 0;
    QByteArray visualThumbnail; // JPEG
    QByteArray audioThumbnail; // not sent in this reply
    QByteArray textContentData; // UTF-8
    QCborMap extraDataDictionary; // "content", "comment": texts; "isrc": a song's code

    // Also adds the texts that catalogs store elsewhere, so set the item extras first.
    void setIptc(const iptcFullData &iptc);

    QByteArray encode() const; // without the length that comes first in a reply
    // Empty if the parts don't add up to exactly these bytes.
    static std::optional<cgSimpleResult> decode(QByteArrayView bytes);
};
