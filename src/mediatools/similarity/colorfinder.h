#pragma once

#include "core/values/rgbcolor.h"

#include <QImage>
#include <QList>

// Finds the colors of a picture. Can be used on any thread.
namespace TavColorFinder {
// Returns the most frequent colors first. Similar colors are grouped into steps of one sixteenth for red,
// green and blue, and each group is represented by its darkest color. Returns fewer than `number` if the
// picture has fewer groups.
QList<RgbColor> mostUsedColorsForImage(const QImage &picture, int number);
RgbColor primaryColorInImage(const QImage &picture); // the average color, calculated from squared values
}

bool colorsAreSimilar(const RgbColor &one, const RgbColor &other);
