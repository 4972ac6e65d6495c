#include "catalog/entries/samephoto.h"

#include "core/formats/graypicture.h"
#include "core/formats/imagedata.h"
#include "core/values/dates.h"

#include <QTransform>
#include <cmath>

namespace {
QSize asLandscape(QSize size)
{
    return size.width() < size.height() ? size.transposed() : size;
}

// Whether people may have made the picture from the cataloged one by cropping, turning, mirroring or scaling
// it, or by changing its colors. `scale` is the ratio of their sizes in pixels.
bool isEditOf(const QImage &picture, const QImage &cataloged, double scale)
{
    constexpr double sameScene = 0.9;
    const auto reduced = [](const QImage &image, double scale) {
        const int side = int(std::lround(GrayPicture::longestSide * scale));
        return GrayPicture(image, image.size().scaled(side, side, Qt::KeepAspectRatio));
    };
    const GrayPicture whole = reduced(cataloged, 1);
    for (const int mirror : {1, -1}) {
        for (const int angle : {0, 90, 180, 270}) {
            const QImage turned = picture.transformed(QTransform::fromScale(mirror, 1).rotate(angle));
            if (reduced(turned, qMin(scale, 1.0)).likenessIn(whole) > sameScene
                || GrayPicture(turned, whole.size()).likenessIn(whole) > sameScene)
                return true;
        }
    }
    return false;
}
}

bool isSamePhoto(const PhotoFacts &now, const PhotoFacts &cataloged)
{
    const QSize size = asLandscape(now.size), before = asLandscape(cataloged.size);
    // Only some dates have a time zone. The photo may have been cropped or reduced in size.
    if (now.exactDate && cataloged.exactDate)
        return convTMLongDateTimeToNSDate(now.exactDate) == convTMLongDateTimeToNSDate(cataloged.exactDate)
            && size == size.boundedTo(before);
    // Scans have no capture date, and older catalogs don't store seconds.
    const QImage picture = storedPicture(now.thumbnail), thumbnail = storedPicture(cataloged.thumbnail);
    if ((now.minute && cataloged.minute) || picture.isNull() || thumbnail.isNull())
        return now.minute == cataloged.minute && size == before;
    return isEditOf(picture, thumbnail, double(size.width()) / qMax(1, before.width()));
}
