#pragma once

#include <QByteArray>
#include <QImage>

// Whether the data is a picture made of pixels. Qt also accepts SVG, and would then load any files that the
// drawing names.
bool isPictureOfPixels(const QByteArray &data);
bool isFormatOfPixels(const QByteArray &format); // takes the format's name from QImageReader

// Decodes a thumbnail or icon from the database without changing it. The file may have been written by
// someone else, so the result is null for anything but pixels.
QImage storedPicture(const QByteArray &data);

// The first picture in the data, rotated upright and scaled so that its longer side is at most `maximumSize`.
// Null if the data isn't a picture made of pixels.
QImage imageFromData(const QByteArray &data, int maximumSize);

// The same, encoded in another format ("jpg", "png"). Transparent pictures get a white background.
QByteArray resizeJPGDataAs(const QByteArray &data, int maximumSize, const QByteArray &format = "jpg");

// An icon of 128, 256 or 512 pixels in the ICNS format, which catalogs store. Empty for other widths or a
// null image.
QByteArray icnsDataWithWidth(const QImage &image, int width);
