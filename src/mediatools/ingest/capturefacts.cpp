#include "mediatools/ingest/capturefacts.h"

#include "catalog/records/exifrecord.h"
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

void addCaptureFacts(
    const QString &path, crashGuardBlock &helper, const std::function<bool()> &isWanted, IngestFile *file)
{
    DiskFile found = DiskFile::at(path);
    found.read(pictureOf(0), helper, isWanted);
    const VextalFinderItem item(found);
    file->captured = item.EXIFCrDate();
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
