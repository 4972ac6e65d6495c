#pragma once

#include "core/values/rgbcolor.h"

#include <QImage>
#include <QList>

// The colours of a picture. Any thread.
namespace TavColorFinder {
// The commonest first, each the darkest of those that share its sixteenth of red, green and blue. Fewer than
// `number` when the picture has no more.
QList<RgbColor> mostUsedColorsForImage(const QImage &picture, int number);
RgbColor primaryColorInImage(const QImage &picture); // the mean of its light
}

bool colorsAreSimilar(const RgbColor &one, const RgbColor &other);
