#pragma once

#include <QImage>
#include <QVariantMap>

// Draws the preset's text and the image `mark` on the picture. Either may be missing. Can be used on any
// thread.
QImage withWatermark(const QImage &picture, const QVariantMap &preset, const QImage &mark);
