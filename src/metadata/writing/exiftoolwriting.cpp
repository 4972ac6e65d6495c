/*
 * Hands three jobs to outside writers and turns what they report into a Result. An ID goes through
 * writeMetadata(), a full copy of metadata runs exiftool directly on the target while polling for
 * cancellation, and an XMP packet goes through a FileReplacement, so the media file itself changes
 * only in finish().
 */
#include "metadata/writing/exiftoolwriting.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/writing/toolcopy.h"
#include "platform/system/childprocess.h"

Result exifToolWriteUniquePhotoID(const QString &path, const QString &id)
{
    const MetadataChange change{.exifTexts = {{ExifText::ImageId, id}}};
    const Result error = ExifTool::isInstalled() ? writeMetadata(path, change).error : int(Result::NoStorage);
    if (error)
        TavLog(formatText("write Image ID into file %@ failed with error %i", {path, int(error)}));
    return error;
}

Result exifToolCopyMetaData(const QString &source, const QString &target, const Progress &progress)
{
    constexpr int lookForCancelMs = 100;
    const ExifToolPath from(source);
    if (from.path().isNull())
        return Result::Failed;
    auto tool = platform::ChildProcess::start(platform::findProgram("exiftool"),
        {"-m", "-api", "largefilesupport=1", "-overwrite_original", "-TagsFromFile", from.path(),
            // These describe a track of a video, not a song's place on an album.
            "--Matroska:TrackNumber", "--MXF:TrackNumber", "--Matroska:TrackType", "--Matroska:Encoder",
            target},
        platform::ChildProcess::NoErrors | platform::ChildProcess::Offline);
    if (!tool)
        return Result::NoStorage;
    int status = -1;
    // A status of -1 stands for a process that is still running. Each round waits up to 100 ms, so
    // a cancellation is noticed about that quickly.
    while (status == -1 && !progress.isCancelled())
        status = tool->wait(lookForCancelMs);
    // A run that ended just before the cancellation was noticed still counts as finished, and its
    // exit status becomes the Result.
    if (status != -1)
        return status;
    // The process must end before its temporary file is deleted, because it could still be writing
    // it.
    tool.reset(); // ends exiftool
    feDeleteFileAtPath(target + "_exiftool_tmp").ignore("exiftool may not have created it");
    return Result::Cancelled;
}

// Uses "-m" because the packet may have minor errors.
Result injectXMPDataToFile(const QString &xmpFile, const QString &mediaFile)
{
    const ExifToolPath from(xmpFile);
    if (from.path().isNull())
        return Result::Failed;
    FileReplacement file(mediaFile);
    Result error = file.begin();
    if (!error)
        error = makeToolCopy(file, {"-m", "-xmp<=" + from.path()});
    if (!error)
        error = file.prepare();
    // After an error, the destructor of `file` gives up the copy, and the media file stays as it
    // was.
    return error ? error : file.finish();
}
