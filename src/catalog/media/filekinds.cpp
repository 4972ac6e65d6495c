#include "catalog/media/filekinds.h"

#include <QHash>

namespace {
struct KindSuffixes {
    quint32 kinds;
    const char *suffixes;
};

constexpr KindSuffixes suffixTable[] = {
    {FileKind::Jpeg, "jpg jpeg cot mpo jps insp jxl"},
    {FileKind::Jpeg2000, "jp2 jpx jpf j2c"},
    {FileKind::CameraRaw,
        "fff iiq rwl nef nrw raf orf ori dng mrw crw cr2 dcr pef arw srf sr2 mos raw erf 3fr mef rw2 heic "
        "hdr exr cr3 x3f hif heif avif gpr"},
    {FileKind::MetadataToolRaw, "x3f kdc srw"},
    {FileKind::Photoshop | FileKind::OtherPhoto, "psd psb"},
    {FileKind::Pdf, "pdf ai"},
    {FileKind::Eps, "eps epsf"},
    {FileKind::Png, "png"},
    {FileKind::Bmp, "bmp"},
    {FileKind::Gif, "gif"},
    {FileKind::Tga, "tga"},
    {FileKind::Icns, "icns"},
    {FileKind::PixelmatorPro, "pxd"},
    {FileKind::WebP, "webp"},
    {FileKind::Tiff, "tif tiff"},
    {FileKind::OtherPhoto, "afdesign afphoto afpub af reb fpa amb srw eip"},
    {FileKind::Movie,
        "mov avi m4v m2v mpg mpeg ts m2ts mxf r3d mts mp4 flv divx qt wmv mkv eyetv dvdmedia webm vob insv "
        "lrv braw cine crm nev"},
    {FileKind::Song,
        "wav wave mp3 aiff aif m4a m4b m4p m4r aac dss flac sd2 bwf caf dsf dsd ogg wma amr opus"},
    {FileKind::Font, "ttf otf ttc dfont"},
    {FileKind::GoPro, "gpr"},
};

QHash<QString, quint32> kindsBySuffix()
{
    QHash<QString, quint32> kinds;
    for (const KindSuffixes &row : suffixTable) {
        for (const QString &suffix : QString::fromLatin1(row.suffixes).split(u' '))
            kinds[suffix] |= row.kinds;
    }
    return kinds;
}
}

quint32 fileKinds(QStringView path)
{
    static const QHash<QString, quint32> kinds = kindsBySuffix();
    // A name that is nothing but the suffix of a raw photo is none.
    constexpr qsizetype shortestRawPath = 5;

    const qsizetype dot = path.lastIndexOf(u'.');
    if (dot < 0)
        return 0;
    const quint32 found = kinds.value(path.mid(dot + 1).toString().toLower());
    return path.size() < shortestRawPath ? found & ~(FileKind::CameraRaw | FileKind::MetadataToolRaw) : found;
}
