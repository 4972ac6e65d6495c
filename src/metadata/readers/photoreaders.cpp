/*
 * Supplies the table rows for photos and for documents that can be shown as a picture, such as
 * PDFs. The read functions all go through readPhoto, which makes one call to the helper and stores
 * what it returns. They differ in the media type that they pass and in whether a failure leaves
 * the file to another reader. Most rows come from photoKind; the others are written out because
 * they need their own function or conditions.
 */
#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"

namespace {
// Returns true if no other reader should try the file: either it was read, or it crashed or stalled the
// helper. If `type` is 0, no media information is stored.
bool readPhoto(FileReading &reading, quint16 type, HelperReader reader)
{
    // Text is requested only for PDFs, and only if text previews are on.
    const bool withText = reader == HelperReader::Pdf && reading.settings.textPreviews;
    cgSimpleResult found;
    const int error = crashGuardGetMetadata(reading.helper, reading.path, reading.settings.photoThumbSize,
        withText ? HelperReader::PdfWithText : reader, 0, &found);
    if (error == 0) {
        reading.result.add(found);
        found.mediaInfo.tmmiType = type;
        // The row's type replaces the one from the helper. Type 0 clears the media information
        // again, even if add() has just stored some.
        reading.result.mediaInfo = type ? std::optional(found.mediaInfo) : std::nullopt;
    }
    if (reader == HelperReader::PhotoThumbnail) // because that reads only the picture
        addSidecar(reading);
    return error != Result::NothingFound;
}

ReaderAnswer miReadJPEGFileInfos(FileReading &reading)
{
    // Both formats share a row, so the suffix decides which type is stored.
    const bool isJpegXl = reading.name.endsWith(".jxl", Qt::CaseInsensitive);
    // The answer is ignored: even if the helper finds nothing, no other reader gets the file.
    readPhoto(reading, isJpegXl ? MediaType::JpegXl : MediaType::Jpeg, HelperReader::Photo);
    return ReaderAnswer::Taken;
}

// If this fails, another reader may still be able to make a picture.
ReaderAnswer miReadTIFFFileInfos(FileReading &reading)
{
    // Only NothingFound passes the file on. After a crash it counts as taken, so that no further
    // reader sends it to the helper.
    return readPhoto(reading, MediaType::Tiff, HelperReader::Photo) ? ReaderAnswer::Taken
                                                                    : ReaderAnswer::NotTaken;
}

// A classic Mac type code alone isn't reliable, so take the file only if there is a thumbnail.
ReaderAnswer readTypedPostScript(FileReading &reading)
{
    // Type 0 keeps the file from being labeled as PostScript if another reader takes it
    // afterwards. Other values that were found stay in the result.
    readPhoto(reading, 0, HelperReader::Eps);
    return reading.result.hasThumbnail() ? ReaderAnswer::Taken : ReaderAnswer::NotTaken;
}

// Works like the function of a photoKind row, but its row matches a suffix instead of a FileKind.
ReaderAnswer miReadPhaseOneEIPFile(FileReading &reading)
{
    readPhoto(reading, MediaType::CameraRaw, HelperReader::Photo);
    return ReaderAnswer::Taken;
}

// Takes the file whatever readPhoto returns, so a damaged file of these kinds isn't tried by later
// readers.
ReaderAnswer miReadOtherPhotoFileInfos(FileReading &reading, quint16 type, HelperReader reader)
{
    readPhoto(reading, type, reader);
    return ReaderAnswer::Taken;
}

// The reader for a kind of file that needs nothing special.
MediaReader photoKind(const char *label, quint32 kinds, quint16 type, HelperReader helperReader,
    std::vector<MediaReader::Magic> magic = {}, std::vector<quint32> fileTypes = {})
{
    // The lambda copies the type and the helper's reader, because it is called long after this
    // function has returned.
    return {.step = ReaderStep::Photo,
        .label = label,
        .kinds = kinds,
        .types = std::move(fileTypes),
        .magic = std::move(magic),
        .mediaType = type,
        .isKnown = hasMediaInfoOrThumbnail,
        .read = [=](FileReading &reading) { return miReadOtherPhotoFileInfos(reading, type, helperReader); }};
}
}

// Some suffixes match several rows, so their order matters.
std::vector<MediaReader> photoReaders()
{
    using enum HelperReader;
    // If a row has magic, its mediaType must equal the type that its function stores. QuickUpdate
    // uses that type to find the row of a file whose name matches no reader. Pixelmator Pro files
    // are stored without a type, so they count as known by their thumbnail alone.
    return {
        {.step = ReaderStep::Photo,
            .label = "JPG Meta Data:",
            .kinds = FileKind::Jpeg,
            .types = {fileCode("JFIF"), fileCode("JPEG")},
            .magic = {{0, "\xFF\xD8"}},
            .mediaType = MediaType::Jpeg,
            .read = miReadJPEGFileInfos},
        {.step = ReaderStep::Photo,
            .kinds = FileKind::Tiff,
            .types = {fileCode("TIFF")},
            .smallestFile = 200,
            .magic = {{0, "MM"}},
            .mediaType = MediaType::Tiff,
            .isKnown = hasMediaInfoOrThumbnail,
            .read = miReadTIFFFileInfos},
        photoKind("PSD Thumbnail:", FileKind::Photoshop, MediaType::Photoshop, Photo, {{0, "8BPS"}},
            {fileCode("8BPS")}),
        photoKind("EXIFTool RAW Thumbnail:", FileKind::MetadataToolRaw, MediaType::CameraRaw, Photo),
        photoKind("RAW Thumbnail:", FileKind::CameraRaw, MediaType::CameraRaw, Photo),
        photoKind("EPS Thumbnail:", FileKind::Eps, MediaType::Eps, Eps, {{0, "%!PS-"}}),
        photoKind("PDF Thumbnail:", FileKind::Pdf, MediaType::Pdf, Pdf, {{0, "%PDF-1"}}, {fileCode("PDF ")}),
        photoKind("PNG Thumbnail:", FileKind::Png, MediaType::Png, Photo, {{0, "\x89PNG"}}),
        photoKind("BMP Thumbnail:", FileKind::Bmp, MediaType::Bmp, PhotoThumbnail),
        photoKind("GIF Thumbnail:", FileKind::Gif, MediaType::Gif, Photo),
        photoKind("ICNS Thumbnail:", FileKind::Icns, MediaType::Gif, PhotoThumbnail),
        photoKind("TGA Thumbnail:", FileKind::Tga, MediaType::Tga, PhotoThumbnail),
        photoKind("GoPro Thumbnail:", FileKind::GoPro, MediaType::GoPro, Photo),
        photoKind("JPG 2000 Thumbnail:", FileKind::Jpeg2000, MediaType::Jpeg, Photo),
        photoKind("Pixelmator PRO Thumbnail:", FileKind::PixelmatorPro, 0, PhotoThumbnail),
        photoKind("webp Thumbnail:", FileKind::WebP, MediaType::WebP, Photo),
        {.step = ReaderStep::Photo,
            .label = "EPS Thumbnail:",
            .types = {fileCode("EPSF")},
            .isKnown = hasMediaInfoOrThumbnail,
            .read = readTypedPostScript},
        {.step = ReaderStep::Photo,
            .label = "PhaseOne EIP file:",
            .suffixes = {".eip"},
            .isKnown = hasMediaInfoOrThumbnail,
            .read = miReadPhaseOneEIPFile},
    };
}
