#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <QByteArray>
#include <QCborMap>
#include <optional>

// What the main program and its helper, Glintwick, say to each other through the helper's standard input
// and output. One request is under way at a time, and has one reply unless it is about an archive.
//
// The byte order differs from field to field: the tables below state it, B for big-endian, L for
// little-endian. Paths are UTF-8 without a terminator.
namespace HelperCommand {
enum : quint32 {
    End = 0,
    PhotoThumbnail = 13, // parameter: longest side in pixels
    PhotoRecords = 20, // the same
    Text = 23, // parameter: number of characters
    FileCheck = 24, // MD5, 16 bytes
    AudioPreview = 26, // parameter: seconds
    SoundDesigner = 28, // a tmMediaInfo
    Records = 55, // everything that is kept of one file
    Picture = 60, // a HelperPicture, which makes the parameter too
    ExportPicture = 64, // parameter: length of the PictureOrder that follows the path; a file's bytes
    Sidecar = 61, // what the XMP beside a file says; a cgSimpleResult
    ReadXmp = 63, // a packet, also when the file has none yet
    MovieProperties = 70, // MovieFacts
    MovieFrame = 71, // JPEG; parameter: longest side in pixels, 0 = its own
    ListArchive = 80, // these two answer in portions: archiveprotocol.h
    UnpackMembers = 81,
    // Texts, in UTF-8; parameter: number of characters, where the kind is cut at all
    OfficeText = 90,
    HtmlText = 91,
    MailText = 92,
    WebLocation = 93,
    InternetShortcut = 94,
    Clipping = 95,
    StorePackageText = 96,
    BookText = 97,
    BookPackageText = 98,
    // A cgSimpleResult each
    Book = 100,
    InDesign = 101,
    Recording = 102, // of its bundle
    FilmLibrary = 103,
    Dpx = 104, // parameter, for these three: longest side in pixels
    Fits = 105,
    FinderIcon = 106,
};
}

// What travels among the item extras, but is stored elsewhere: texts.
namespace HelperDetail {
enum : quint16 {
    CatalogSets = 4, // one a line
    Label = 5, // a label's name
};
}

inline constexpr quint32 longestHelperPath = 64 << 10; // what is longer is no path
inline constexpr quint32 longestHelperRecords = 256 << 20;
inline constexpr quint32 largestExportedPicture = 2'000'000'000; // bytes

// A simple request:
//    0  u32  B  command
//    4  u32  B  parameter
//    8  u32  B  length of the path, which follows
QByteArray encodeHelperRequest(quint32 command, quint32 parameter, const QByteArray &path);

// That for HelperCommand::MovieFrame goes on behind the path:
//       u32  B  the frame's time in milliseconds
QByteArray encodeFrameRequest(quint32 longestSide, const QByteArray &path, quint32 milliseconds);

// The head of a simple reply; the data follow it. A command that gives nothing has a reply too.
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

// Which of its parsers the helper gives a song to.
enum class SongFormat : quint8 { None, Mp3, Aac, Aiff, Wav, Flac, Caf, Dsf, Amr, Ogg, Wma };

// What is wanted of one file. 56 bytes, L; what is not listed is 0:
//    0  u8   kind
//    1  u8   a song's format
//    8  u64  the client's own; the helper does not read it
//   16  u32  longest side of the thumbnail, 0 = none
//   20  u32  the most bytes a photo's thumbnail may have, 0 = any number
//   24  i8   metadata are wanted; for the client itself
//   28  u32  longest side of a movie's still frame
//   32  i8   a movie; for the client itself
//   40  i32  a contact sheet in place of the still frame
//   50  i8   a PDF's text too
//   51  i8   recognise texts, contents and faces in a photo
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

// The request for it:
//    0  u32  B  HelperCommand::Records
//    4  56 bytes  cgSimpleParam
//   60  u32  B  length of the path, which follows
QByteArray encodeRecordsRequest(const cgSimpleParam &param, const QByteArray &path);

// What a reader found out about one file. As a reply, a u32 (L) with the length of the rest comes first,
// or 0 when the file could not be read. The rest is a head of 160 bytes, L, and the parts that the head
// gives a length, in the order of the numbers in brackets; what is not listed means nothing:
//    8  u32  ID3 tags [6]
//   24  u32  IPTC data [2]
//   40  u32  EXIF data [3]
//   44  u64  length of the item extras, and again at 52
//   68  u32  item extras [5]
//   72  16 bytes  B  media information
//   88  i16  colour label
//  104  u32  thumbnail [1]
//  136  u32  text [7]
//  152  u32  further values [4]
struct cgSimpleResult {
    static constexpr qsizetype headSize = 160;
    QByteArray compressedID3Tags; // packed, as the catalogue keeps them
    QByteArray compressedIPTCData;
    QByteArray compressedEXIFData;
    ItemDetails itemExtrasFDA;
    tmMediaInfo mediaInfo;
    qint16 colorLabelIndex = 0;
    QByteArray visualThumbnail; // JPEG
    QByteArray audioThumbnail; // never part of this reply
    QByteArray textContentData; // UTF-8
    QCborMap extraDataDictionary; // "content", "comment": texts; "isrc": a song's code

    QByteArray encode() const; // without the length before it
    // Empty when the parts do not make up exactly what is there.
    static std::optional<cgSimpleResult> decode(QByteArrayView bytes);
};
