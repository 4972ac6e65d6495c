#pragma once

#include <QImage>
#include <QVariantMap>

// The picture with the preset's text and this image, either of which may be missing. Any thread.
QImage withWatermark(const QImage &picture, const QVariantMap &preset, const QImage &mark);
