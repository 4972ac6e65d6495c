/*
 * Reads the capture date, maker and model of a photo or video through a helper process, and makes
 * JPEG thumbnails the same way. A video's date is also compared with the date of its file, to
 * detect cameras that write local time.
 */
#include "mediatools/ingest/capturefacts.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/exifrecord.h"
#include "core/values/dates.h"
#include "metadata/client/helperpicture.h"
#include "metadata/ondisk/finderitem.h"

namespace {
ReaderSettings pictureOf(quint32 longestSide)
{
    ReaderSettings settings;
    settings.photoThumbSize = settings.videoThumbSize = longestSide;
    settings.audioMeta = false;
    return settings;
}
}

QDateTime captureDateOfVideo(const QDateTime &stated, quint64 seconds, const QDateTime &dateOfFile)
{
    constexpr qint64 inaccuracy = 70; // the stated date has no seconds, and cameras close the file later
    const qint64 offset = stated.toSecsSinceEpoch() - unixTimeFromCivil(stated);
    // With an offset of 7200, a difference of 7150 and a video of 30 seconds, 50 remains. That is
    // less than 7150 and within 30 + 70, so the file's date is right. With an offset of 0, the
    // stated date stays.
    const qint64 difference = dateOfFile.secsTo(stated), fromOffset = std::abs(difference - offset);
    const bool isLocalTime = fromOffset < std::abs(difference) && fromOffset <= qint64(seconds) + inaccuracy;
    return isLocalTime ? dateOfFile : stated;
}

void addCaptureFacts(
    const QString &path, crashGuardBlock &helper, const std::function<bool()> &isWanted, IngestFile *file)
{
    DiskFile found = DiskFile::at(path);
    found.read(pictureOf(0), helper, isWanted);
    const VextalFinderItem item(found);
    file->captured = item.EXIFCrDate();
    // Needs file->created, so fill that in before calling this.
    if (fteIsMovieSuffix(path) && file->captured.isValid())
        file->captured = captureDateOfVideo(file->captured, item.mediaDuration(), file->created);
    file->maker = item.exifTag(ExifText::CameraMake);
    file->model = item.exifTag(ExifText::CameraModel);
}

QByteArray ingestThumbnail(const QString &path, const std::function<bool()> &isWanted)
{
    constexpr quint32 longestSide = 640;
    QByteArray jpeg;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        jpeg = DiskFile::at(path).read(pictureOf(longestSide), helper, isWanted);
    });
    return jpeg;
}
