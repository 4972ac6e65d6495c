#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"

namespace {
// One kind of photo or page, as the catalogue tells them apart.
struct PhotoKind {
    quint32 kinds; // FileKind
    quint32 fileType; // classic type that says the same, or 0
    const char *label; // in the log of paths
    quint16 type; // MediaType; 0: none is stored
    HelperReader reader;
};

// In the order of trying: some suffixes are of several kinds.
const PhotoKind photoKinds[] = {
    {FileKind::Photoshop, fileCode("8BPS"), "PSD Thumbnail:", MediaType::Photoshop, HelperReader::Photo},
    {FileKind::MetadataToolRaw, 0, "EXIFTool RAW Thumbnail:", MediaType::CameraRaw, HelperReader::Photo},
    {FileKind::CameraRaw, 0, "RAW Thumbnail:", MediaType::CameraRaw, HelperReader::Photo},
    {FileKind::Eps, 0, "EPS Thumbnail:", MediaType::Eps, HelperReader::Eps},
    {FileKind::Pdf, fileCode("PDF "), "PDF Thumbnail:", MediaType::Pdf, HelperReader::Pdf},
    {FileKind::Png, 0, "PNG Thumbnail:", MediaType::Png, HelperReader::Photo},
    {FileKind::Bmp, 0, "BMP Thumbnail:", MediaType::Bmp, HelperReader::PhotoThumbnail},
    {FileKind::Gif, 0, "GIF Thumbnail:", MediaType::Gif, HelperReader::Photo},
    {FileKind::Icns, 0, "ICNS Thumbnail:", MediaType::Gif, HelperReader::PhotoThumbnail},
    {FileKind::Tga, 0, "TGA Thumbnail:", MediaType::Tga, HelperReader::PhotoThumbnail},
    {FileKind::GoPro, 0, "GoPro Thumbnail:", MediaType::GoPro, HelperReader::Photo},
    {FileKind::Jpeg2000, 0, "JPG 2000 Thumbnail:", MediaType::Jpeg, HelperReader::Photo},
    {FileKind::PixelmatorPro, 0, "Pixelmator PRO Thumbnail:", 0, HelperReader::PhotoThumbnail},
    {FileKind::WebP, 0, "webp Thumbnail:", MediaType::WebP, HelperReader::Photo},
};
const PhotoKind postScript = {0, fileCode("EPSF"), "EPS Thumbnail:", 0, HelperReader::Eps};

const PhotoKind *photoKindOf(const FileReading &reading)
{
    const quint32 kinds = fileKinds(reading.name);
    for (const PhotoKind &kind : photoKinds) {
        const bool hasType = kind.fileType && kind.fileType == reading.record.type;
        if (kinds & kind.kinds || hasType || (reading.sniffedType && reading.sniffedType == kind.type))
            return &kind;
    }
    return reading.record.type == postScript.fileType ? &postScript : nullptr;
}

// Whether the file is done with: it was read, or it has ended or stalled the helper and is left alone.
bool readPhoto(FileReading &reading, const PhotoKind &kind)
{
    constexpr int nothingFound = -1;
    const bool withText = kind.reader == HelperReader::Pdf && reading.settings.textPreviews;
    cgSimpleResult found;
    const int error = crashGuardGetMetadata(reading.helper, reading.path, reading.settings.photoThumbSize,
        withText ? HelperReader::PdfWithText : kind.reader, 0, &found);
    if (error == 0) {
        reading.result.add(found);
        if (kind.type)
            reading.result.mediaInfo = found.mediaInfo;
        else
            reading.result.mediaInfo.reset();
    }
    return error != nothingFound;
}

void setType(FileReading &reading, quint16 type)
{
    if (reading.result.mediaInfo)
        reading.result.mediaInfo->tmmiType = type;
}

void begin(FileReading &reading, const char *label)
{
    if (reading.settings.logMediaPaths && label)
        debugLogCFString(reading.path, label, 0);
    reading.context.showFileName(reading.name);
}
}

ReaderAnswer miReadJPEGFileInfos(FileReading &reading)
{
    const quint32 type = reading.record.type;
    const bool isJpeg = fileKinds(reading.name) & FileKind::Jpeg || type == fileCode("JFIF")
        || type == fileCode("JPEG") || reading.sniffedType == MediaType::Jpeg;
    if (!isJpeg)
        return ReaderAnswer::NotTaken;
    if (!reading.settings.photoMeta)
        return ReaderAnswer::Taken;
    if (catalogingQuickUpdate(reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif}).mediaInfo)
        return ReaderAnswer::Taken;
    begin(reading, "JPG Meta Data:");
    readPhoto(reading, {0, 0, nullptr, MediaType::Jpeg, HelperReader::Photo});
    setType(
        reading, reading.name.endsWith(".jxl", Qt::CaseInsensitive) ? MediaType::JpegXl : MediaType::Jpeg);
    return ReaderAnswer::Taken;
}

ReaderAnswer miReadTIFFFileInfos(FileReading &reading)
{
    constexpr quint64 smallestFile = 200;
    const bool isTiff = reading.record.size() >= smallestFile
        && (fileKinds(reading.name) & FileKind::Tiff || reading.record.type == fileCode("TIFF"));
    if (!isTiff && reading.sniffedType != MediaType::Tiff)
        return ReaderAnswer::NotTaken;
    if (!reading.settings.photoMeta)
        return ReaderAnswer::Taken;
    const TakenOver taken =
        catalogingQuickUpdate(reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif});
    if (taken.mediaInfo)
        return ReaderAnswer::Taken;
    begin(reading, nullptr);
    const bool isDone =
        taken.block || readPhoto(reading, {0, 0, nullptr, MediaType::Tiff, HelperReader::Photo});
    setType(reading, MediaType::Tiff);
    // Other readers may still make a picture of it.
    return isDone || reading.result.hasThumbnail() ? ReaderAnswer::Taken : ReaderAnswer::NotTaken;
}

ReaderAnswer miReadOtherPhotoFileInfos(FileReading &reading)
{
    const PhotoKind *kind = photoKindOf(reading);
    if (!kind)
        return ReaderAnswer::NotTaken;
    if (!reading.settings.photoMeta)
        return ReaderAnswer::Taken;
    const TakenOver taken = catalogingQuickUpdate(
        reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif, ItemField::TextExcerpt});
    if (taken.mediaInfo)
        return ReaderAnswer::Taken;
    if (!taken.block) {
        begin(reading, kind->label);
        if (reading.context.userDidCancel())
            return ReaderAnswer::Cancelled;
        readPhoto(reading, *kind);
    }
    setType(reading, kind->type);
    const bool isGuess = kind == &postScript;
    return isGuess && !reading.result.hasThumbnail() ? ReaderAnswer::NotTaken : ReaderAnswer::Taken;
}

ReaderAnswer miReadPhaseOneEIPFile(FileReading &reading)
{
    if (!miPhaseOneEIPPossibleFile(reading.name))
        return ReaderAnswer::NotTaken;
    if (catalogingQuickUpdate(reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif}).block
        || !reading.result.values.isEmpty())
        return ReaderAnswer::Taken;
    begin(reading, "PhaseOne EIP file:");
    readPhoto(reading, {0, 0, nullptr, MediaType::CameraRaw, HelperReader::Photo});
    return ReaderAnswer::Taken;
}

int miReadAllPhotoInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    cgSimpleParam photo = param;
    photo.kind = cgSimpleParam::Photo;
    photo.wantMetadata = true;
    return crashGuardSimpleGetMetaData(helper, path, photo, result);
}
