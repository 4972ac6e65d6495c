#pragma once

#include "metadata/pictures/pictureorder.h"

// The bytes of a picture file, as the order has them, with what it keeps of the metadata of the file at `path`.
// Null when it cannot be written in that format.
QByteArray encodedPicture(const QImage &picture, const PictureOrder &order, const QString &path);

// Quality as encoders count; the metadata as KeptMetadata has them.
QByteArray heicData(const QImage &picture, int quality, const QByteArray &exif, const QByteArray &xmp);
