#pragma once

#include "core/values/rgbcolor.h"

#include <QImage>
#include <QList>
#include <functional>
#include <optional>

struct PictureColors {
    static constexpr int mostColors = 10;

    RgbColor primary;
    QList<RgbColor> mostUsed; // the commonest first
};

// The colours of an encoded picture. People try one search for colours after the other, so they are
// remembered as long as the program runs, and `decode` is only called for a picture that is new. Any thread.
// None: it cannot be decoded.
std::optional<PictureColors> colorsOfPicture(
    const QByteArray &encoded, const std::function<QImage()> &decode);
