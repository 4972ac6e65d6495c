/*
 * Chooses which readers to try for a photo, judging by its path, and merges what they find. Each
 * reader opens the file in its own way and, except for the package reader, hands it to the common
 * metadata reader; the camera-specific ones then correct the media info. The loop stops at the
 * first success that leaves nothing wanted, and otherwise lets later readers fill the gaps. A
 * separate function makes just a thumbnail and bypasses this chain.
 */
#include "metadata/images/photostage.h"

#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "metadata/images/phaseonepackage.h"

#include <QSet>

namespace {

using Reader = int (*)(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

int readWithTool(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const std::unique_ptr<ImageSource> source = ImageSource::openWithTool(path);
    return source ? miCGImageReadThumbnailAndMetadata(*source, path, param, result)
                  : Result::CannotReadPicture;
}

int readWithImageSource(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const std::unique_ptr<ImageSource> source = ImageSource::open(path);
    return source ? miCGImageReadThumbnailAndMetadata(*source, path, param, result) : Result::NothingFound;
}

// Returns the readers to try in this order, until one succeeds and, if wanted, there is a thumbnail.
QList<Reader> readersFor(const QString &path)
{
    // The order of these checks decides: a file of a kind marked MetadataToolRaw goes to the tool
    // first, even if a later check would match too. GoPro and package files have a single reader,
    // with no fallback.
    const quint32 kinds = fileKinds(path);
    if (kinds & FileKind::MetadataToolRaw)
        return {readWithTool, readWithImageSource};
    if (miGoProCanReadFile(path))
        return {miGetGoProPhotoData};
    if (miPhaseOneEIPPossibleFile(path))
        return {miSimpleReadPhaseOneEIPFileInfo};
    return {miLibRAWCanReadFile(path) ? miGetLibRAWPhotoData : readWithImageSource, readWithTool};
}

// Fills in what the previous readers didn't find.
void complete(cgSimpleResult *result, cgSimpleResult &&more)
{
    // Earlier readers win: a value is taken over only where there is none yet, so the order of the
    // readers is also their priority.
    const auto fill = [](QByteArray &value, QByteArray &other) {
        if (value.isEmpty())
            value = std::move(other);
    };
    fill(result->visualThumbnail, more.visualThumbnail);
    fill(result->compressedEXIFData, more.compressedEXIFData);
    fill(result->compressedIPTCData, more.compressedIPTCData);
    fill(result->textContentData, more.textContentData);
    // Taken over as a whole, never field by field, so that size and depth come from the same
    // reader.
    if (result->mediaInfo == tmMediaInfo())
        result->mediaInfo = more.mediaInfo;
    if (result->itemExtrasFDA.encode().isEmpty())
        result->itemExtrasFDA = more.itemExtrasFDA;
}
}

bool miLibRAWCanReadFile(const QString &path)
{
    // Must be in lower case, since the suffix is converted before the lookup.
    static const QSet<QString> suffixes = {"orf", "ori", "raf", "iiq", "mos", "x3f", "mrw", "3fr", "crw"};
    return miIsRAWSuffix(path) && suffixes.contains(path.section('.', -1).toLower());
}

bool miGoProCanReadFile(const QString &path)
{
    return fileKinds(path) & FileKind::GoPro;
}

int miGetLibRAWPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const std::unique_ptr<ImageSource> source = ImageSource::open(path);
    if (!source) {
        TavLog("LibRAW error " + QString::number(Result::CannotReadPicture) + ", cannot open " + path);
        return Result::CannotReadPicture;
    }
    const int error = miCGImageReadThumbnailAndMetadata(*source, path, param, result);
    // Set after the common reader, which assigns the whole media info and would overwrite it.
    result->mediaInfo.tmmiType = MediaType::CameraRaw;
    // A known white level, such as 16383, replaces the bit depth; 0 leaves the depth in place.
    if (const int white = source->facts().whiteLevel)
        result->mediaInfo.tmmiSortValue1 = quint16(white);
    return error;
}

// Nothing here can decode GoPro photos, so the best there can be is a preview.
int miGetGoProPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    constexpr quint16 depth = 8;
    const std::unique_ptr<ImageSource> source = ImageSource::openWithTool(path);
    if (!source)
        return Result::CannotReadPicture;
    const int error = miCGImageReadThumbnailAndMetadata(*source, path, param, result);
    result->mediaInfo.tmmiType = MediaType::GoPro;
    result->mediaInfo.tmmiSortValue1 = depth;
    // A missing preview is only logged. The metadata still counts, so the result remains a
    // success.
    if (error == 0 && param.thumbSize && result->visualThumbnail.isEmpty())
        TavLog("GPR decoding not built in: " + path);
    return error;
}

int trThumbGetPhotoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    int error = Result::NothingFound;
    for (const Reader read : readersFor(path)) {
        // Each reader gets a fresh result, so whatever a failing one has written is dropped.
        cgSimpleResult found;
        if (read(path, param, &found) == 0) {
            complete(result, std::move(found));
            // One success is enough: a later reader that fails doesn't undo it. If all fail, the
            // caller gets NothingFound, not the readers' own errors.
            error = 0;
        }
        // Only raw files can have a preview that nothing but exiftool finds.
        const bool isComplete =
            param.thumbSize == 0 || !result->visualThumbnail.isEmpty() || !miIsRAWSuffix(path);
        // For example, a raw file whose first reader finds metadata but no thumbnail goes on to
        // the next reader; a JPEG in the same state is finished.
        if (error == 0 && isComplete)
            return 0;
    }
    return error;
}

QByteArray pmrThumbMakePhotoThumbnail(const QString &path, quint32 size, tmMediaInfo *info)
{
    constexpr quint32 firstFullSize = 1024, largestSide = 65535;
    const std::unique_ptr<ImageSource> source = ImageSource::open(path);
    // `info` isn't changed if the file cannot be opened.
    if (!source)
        return {};
    *info = mediaInfoOf(source->facts());
    // Embedded previews will do for sizes up to 1023; from 1024 on, the full picture is decoded.
    const ImageSource::Part part = size < firstFullSize ? ImageSource::EmbeddedOrFull : ImageSource::Full;
    return pmrThumbMakeJPGData(source->thumbnail(int(std::min(size, largestSide)), part));
}
