#include "catalog/versions/shot.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/readagain.h"
#include "catalog/records/contentchecksum.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/itemdetails.h"

Shot Shot::of(const ItemData &data, quint32 item, quint64 thumbnail)
{
    Shot shot{.thumbnail = thumbnail};
    const auto details = ItemDetails::decode(fieldOfItem(data, item, ItemField::Details).toByteArray());
    shot.captured = details.number(ItemDetail::CaptureDate);
    shot.bitRate = quint32(details.number(ItemDetail::VideoBitRate));
    shot.content = quint32(details.number(contentChecksum));
    shot.wasMissing = details.view(mustBeReadAgain) == fileIsMissing;
    if (const auto media = miGetCatItemMediaInfo(data, item)) {
        shot.format = quint64(media->tmmiType) << 32 | media->tmmiSortValue2;
        shot.length = media->tmmiSortValue1;
        shot.isPhoto = miIsPhotoMediaInfo(*media);
        if (shot.isPhoto)
            shot.size = {int(miGetWidth(*media)), int(miGetHeight(*media))};
        if (miIsAudioMediaInfo(*media) && media->tmmiSortValue1)
            shot.sound = quint32(media->tmmiType) << 16 | media->tmmiSortValue1;
    }
    if (shot.sound)
        shot.title = mp3StoredText(fieldOfItem(data, item, ItemField::Id3), Id3Text::Title).toByteArray();
    const auto quotient = [](PackedRational value) {
        return denominatorOf(value) ? double(numeratorOf(value)) / denominatorOf(value) : 0;
    };
    if (const auto exif = exifDataRecord::decodeNumbers(fieldOfItem(data, item, ItemField::Exif))) {
        shot.taken = exif->exifDateTime;
        shot.exposure = {quotient(exif->exifExposureTime), quotient(exif->exifFNumber),
            double(exif->exifISOSpeedRating), double(exif->exifFocalLength)};
    }
    return shot;
}

// Programs write the same fraction in different ways.
bool Shot::hasExposureOf(const Shot &other) const
{
    constexpr double tolerance = 0.01;
    for (size_t i = 0; i < exposure.size(); ++i) {
        const double a = exposure[i], b = other.exposure[i];
        if (a && b && std::abs(a - b) > tolerance * b)
            return false;
    }
    return true;
}

bool Shot::hasThumbnailOf(const Shot &other) const
{
    return thumbnail == other.thumbnail && checksumsMatch(thumbnailChecksum, other.thumbnailChecksum);
}

bool showTheSame(const Shot &a, const Shot &b)
{
    return a.thumbnail && a.hasThumbnailOf(b) && a.format == b.format && a.hasContentOf(b)
        && (a.captured == b.captured || a.hasExposureOf(b));
}

bool haveDifferentDates(const Shot &a, const Shot &b)
{
    return a.captured && b.captured && a.captured != b.captured;
}
