#pragma once

#include "core/values/rgbcolor.h"

#include <QImage>
#include <QList>
#include <functional>
#include <optional>

struct PictureColors {
    static constexpr int mostColors = 10;

    RgbColor primary;
    QList<RgbColor> mostUsed; // most frequent first
};

// Returns the colors of an encoded picture, or nothing if it can't be decoded. Remembers them until the
// program quits, because people often search for colors several times. Calls `decode` only for new pictures.
// Can be used on any thread.
std::optional<PictureColors> colorsOfPicture(
    const QByteArray &encoded, const std::function<QImage()> &decode);
