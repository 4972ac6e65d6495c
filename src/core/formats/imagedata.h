#pragma once

#include <QByteArray>
#include <QImage>

// Qt also takes SVG for a picture, and then draws whatever files it names.
bool isPictureOfPixels(const QByteArray &data);
bool isFormatOfPixels(const QByteArray &format); // as QImageReader tells it

// A thumbnail or icon of the database, which others may have written, as it is. Null for all but pixels.
QImage storedPicture(const QByteArray &data);

// The first picture of pixels in the data, upright, with its longer side at most this long. Null when the
// data is no picture.
QImage imageFromData(const QByteArray &data, int maximumSize);

// The same in another format ("jpg", "png"). Transparent pictures stand on white.
QByteArray resizeJPGDataAs(const QByteArray &data, int maximumSize, const QByteArray &format = "jpg");

// The same as an icon of 128, 256 or 512 pixels in the ICNS format, which catalogues keep; empty for other
// widths and without an image.
QByteArray icnsDataWithWidth(const QImage &image, int width);
