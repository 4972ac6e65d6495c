#include "metadata/writing/exiftoolwriting.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/writing/toolcopy.h"

static Result writeExif(const QString &path, const MetadataChange &change)
{
    if (!ExifTool::isInstalled())
        return Result::NoStorage;
    return writeMetadata(path, change).error;
}

Result exifToolWriteStrings(const QString &path, const std::array<std::optional<QString>, 8> &texts)
{
    static constexpr std::array codes = {ExifText::CameraMake, ExifText::CameraModel, ExifText::StoredTexts,
        ExifText::Software, ExifText::ImageDescription, ExifText::Copyright, ExifText::UserComment,
        ExifText::Artist};
    constexpr size_t lens = 2;
    MetadataChange change = {.lens = texts[lens]};
    for (size_t i = 0; i < texts.size(); ++i) {
        if (i != lens && texts[i])
            change.exifTexts.insert(codes[i], *texts[i]);
    }
    return writeExif(path, change);
}

Result exifToolWriteTag(const QString &path, const QString &tag, const QString &value)
{
    FileReplacement file(path);
    Result error = file.begin();
    if (!error)
        error = makeToolCopy(file, {"-E", '-' + tag + '=' + exifToolEntities(value)});
    if (!error && QString::fromUtf8(ExifTool::singleton().value(file.copy(), tag)) != value)
        error = Result::ToolFailed;
    if (!error)
        error = file.prepare();
    return error ? error : file.finish();
}

Result exifToolWriteUniquePhotoID(const QString &path, const QString &id)
{
    const Result error = writeExif(path, {.exifTexts = {{ExifText::ImageId, id}}});
    if (error)
        TavLog(formatText("write Image ID into file %@ failed with error %i", {path, int(error)}));
    return error;
}

Result writeEXIFCaptureDateAndTime(const QString &path, const QDateTime &date)
{
    return writeExif(path, {.captureDate = date});
}

Result gpsWriteGeoTagToFile(const QString &path, const ExifPosition &position)
{
    return writeExif(path, {.position = position});
}

// These two take over what other files say, which may break a rule here and there: hence "-m".
static Result changeAsTold(const QString &path, const QStringList &options)
{
    FileReplacement file(path);
    Result error = file.begin();
    if (!error)
        error = makeToolCopy(file, QStringList{"-m"} + options);
    if (!error)
        error = file.prepare();
    return error ? error : file.finish();
}

Result exifToolCopyMetaData(const QString &source, const QString &target)
{
    const ExifToolPath from(source);
    if (from.path().isNull())
        return Result::Failed;
    return changeAsTold(target, {"-TagsFromFile", from.path()});
}

Result injectXMPDataToFile(const QString &xmpFile, const QString &mediaFile)
{
    const ExifToolPath from(xmpFile);
    if (from.path().isNull())
        return Result::Failed;
    return changeAsTold(mediaFile, {"-xmp<=" + from.path()});
}
