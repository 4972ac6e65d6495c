#pragma once

#include <QByteArray>

// Wraps a JPEG in a one-page PDF document without encoding it again. Returns null if `jpeg` isn't a JPEG.
QByteArray pdfPageOfJpeg(const QByteArray &jpeg, const QByteArray &iccProfile, const QByteArray &xmp);
