#pragma once

#include "catalog/records/itemrecord.h"

#include <QString>

// The kinds of a file, based on the extension of its name in any case. A file can be of several kinds.
namespace FileKind {
enum : quint32 {
    Jpeg = 1u << 0,
    Jpeg2000 = 1u << 1,
    CameraRaw = 1u << 2, // also HEIC, AVIF and similar formats
    MetadataToolRaw = 1u << 3, // exiftool extracts its preview
    Photoshop = 1u << 4,
    Pdf = 1u << 5, // also Illustrator
    Eps = 1u << 6,
    Png = 1u << 7,
    Bmp = 1u << 8,
    Gif = 1u << 9,
    Tga = 1u << 10,
    Icns = 1u << 11,
    PixelmatorPro = 1u << 12,
    WebP = 1u << 13,
    Tiff = 1u << 14,
    OtherPhoto = 1u << 15,
    Movie = 1u << 16,
    Song = 1u << 17,
    Font = 1u << 18,
    GoPro = 1u << 19,
    Archive = 1u << 20, // also single compressed files
    Zip = 1u << 21,
    SearchedPhoto = 1u << 22, // searches treat these as photos, but the commands for photos can't handle them
    FinishedPhoto = 1u << 23, // read like camera raw, but already developed

    // What the image decoder can read directly.
    Decoded = Jpeg | Jpeg2000 | WebP | Tiff | Gif | Png | Bmp | CameraRaw,
    Photo = Decoded | Tga | Icns | PixelmatorPro | OtherPhoto,
    // What people call a photo. Not all commands for photos can handle these.
    AnyPhoto = Photo | MetadataToolRaw | Eps | SearchedPhoto,
};
}
quint32 fileKinds(QStringView path);
quint32 fileKinds(QByteArrayView name); // as stored in a catalog, in either encoding

inline bool fteIsPhotoSuffix(const QString &path)
{
    return fileKinds(path) & FileKind::Photo;
}
inline bool fteIsCGImageRefSuffix(const QString &path)
{
    return fileKinds(path) & FileKind::Decoded;
}
inline bool fteIsMovieSuffix(const QString &path)
{
    return fileKinds(path) & FileKind::Movie;
}
inline bool fteIsSongSuffix(const QString &path)
{
    return fileKinds(path) & FileKind::Song;
}
inline bool miIsFontSuffix(const QString &path)
{
    return fileKinds(path) & FileKind::Font;
}
inline bool miIsRAWSuffix(const QString &path) // also HEIC, AVIF and similar formats
{
    return fileKinds(path) & FileKind::CameraRaw;
}
inline bool isUndevelopedPhoto(const QString &path)
{
    const quint32 kinds = fileKinds(path);
    return kinds & (FileKind::CameraRaw | FileKind::MetadataToolRaw) && !(kinds & FileKind::FinishedPhoto);
}

inline bool miPhaseOneEIPPossibleFile(const QString &path)
{
    return path.endsWith(QLatin1String(".eip"), Qt::CaseInsensitive);
}

// These also recognize files by their classic type (ItemRecord::type).
inline bool miIsPhotoshopFile(quint32 fileType, const QString &path)
{
    return fileType == fileCode("8BPS") || fileKinds(path) & FileKind::Photoshop;
}
inline bool miIsPDF(quint32 fileType, const QString &path)
{
    return fileType == fileCode("PDF ") || fileKinds(path) & FileKind::Pdf;
}
