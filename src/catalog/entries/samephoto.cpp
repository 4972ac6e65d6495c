#include "catalog/entries/samephoto.h"

#include "core/formats/imagedata.h"
#include "core/values/dates.h"

#include <cmath>

namespace {
QSize asLandscape(QSize size)
{
    return size.width() < size.height() ? size.transposed() : size;
}

QImage inGray(const QImage &picture, const QSize &size)
{
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_Grayscale8);
}

QImage inGray(const QImage &picture, int longestSide)
{
    return inGray(picture, picture.size().scaled(longestSide, longestSide, Qt::KeepAspectRatio));
}

// How much the brightness of both pictures goes up and down together: 1 if it does so everywhere, about 0 for
// different pictures.
double correlation(const QImage &part, const QImage &whole, int left, int top)
{
    double sum = 0, otherSum = 0, squares = 0, otherSquares = 0, products = 0;
    for (int y = 0; y < part.height(); ++y) {
        const uchar *row = part.constScanLine(y), *otherRow = whole.constScanLine(top + y) + left;
        for (int x = 0; x < part.width(); ++x) {
            const int value = row[x], other = otherRow[x];
            sum += value;
            otherSum += other;
            squares += value * value;
            otherSquares += other * other;
            products += value * other;
        }
    }
    const double count = part.width() * part.height();
    const double spread = (count * squares - sum * sum) * (count * otherSquares - otherSum * otherSum);
    return spread > 0 ? (count * products - sum * otherSum) / std::sqrt(spread) : 0;
}

bool isPartOf(const QImage &part, const QImage &whole)
{
    constexpr double sameScene = 0.85;
    constexpr int smallestPart = 8; // an eighth; even smaller ones fit almost anywhere
    if (part.width() * part.height() * smallestPart < whole.width() * whole.height())
        return false;
    for (int top = 0; top <= whole.height() - part.height(); ++top) {
        for (int left = 0; left <= whole.width() - part.width(); ++left) {
            if (correlation(part, whole, left, top) > sameScene)
                return true;
        }
    }
    return false;
}

// Whether people may have made the picture from the cataloged one by cropping, turning, mirroring or scaling
// it, or by changing its colors. `scale` is the ratio of their sizes in pixels.
bool isEditOf(const QImage &picture, const QImage &cataloged, double scale)
{
    constexpr int side = 48; // enough to tell photos of the same scene and pages of the same text apart
    const QImage whole = inGray(cataloged, side);
    const int sideOfPart = int(std::lround(side * qMin(scale, 1.0)));
    for (const int mirror : {1, -1}) {
        for (const int angle : {0, 90, 180, 270}) {
            const QImage turned = picture.transformed(QTransform::fromScale(mirror, 1).rotate(angle));
            if (isPartOf(inGray(turned, sideOfPart), whole) || isPartOf(inGray(turned, whole.size()), whole))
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
