#pragma once

#include "metadata/pictures/pictureorder.h"

// Encodes a picture in the format that the order asks for, with the metadata that the order keeps from the
// file at `path`. Null if the picture cannot be written in that format.
QByteArray encodedPicture(const QImage &picture, const PictureOrder &order, const QString &path);

// Quality is from 0 to 100. `exif` and `xmp` are as KeptMetadata returns them.
QByteArray heicData(const QImage &picture, int quality, const QByteArray &exif, const QByteArray &xmp);
