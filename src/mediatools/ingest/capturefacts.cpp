#include "mediatools/ingest/capturefacts.h"

#include "catalog/records/exifrecord.h"
#include "core/values/dates.h"
#include "metadata/client/helperpicture.h"
#include "metadata/ondisk/diskfile.h"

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
    const ItemDetails details = ItemDetails::decode(found.values.value(ItemField::Details));
    file->captured = convTMLongDateTimeToNSDate(details.number(ItemDetail::CaptureDate));
    const QByteArray exif = found.values.value(ItemField::Exif);
    exifGetText(exif, ExifText::CameraMake, &file->maker);
    exifGetText(exif, ExifText::CameraModel, &file->model);
}

QByteArray ingestThumbnail(const QString &path, const std::function<bool()> &isWanted)
{
    constexpr quint32 longestSide = 256; // some 15 KB each: a grid may hold ten thousand
    QByteArray jpeg;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        jpeg = DiskFile::at(path).read(pictureOf(longestSide), helper, isWanted);
    });
    return jpeg;
}
