#pragma once

#include "metadata/client/helperprotocol.h"
#include "metadata/images/imagesource.h"

// JPEG quality of stored thumbnails from the preferences; 0.2 by default.
double thumbnailQuality();
QByteArray pmrThumbMakeJPGData(const QImage &image);
// Made from the full picture, in that quality.
QByteArray thumbnailData(ImageSource &source, quint32 longestSide);

tmMediaInfo mediaInfoOf(const ImageFacts &facts); // the type isn't set

// Reads everything that a catalog stores about a photo. Returns 0, or -1 if the photo's size is unknown.
int miCGImageReadThumbnailAndMetadata(
    ImageSource &source, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// Reads only the XMP sidecar of a file, not the file. Returns 0, or the error if there is nothing to read.
int readSidecarRecords(const QString &path, cgSimpleResult *result);

// Makes a thumbnail whose longer side is at most `longestSide` and that has at most `mostBytes` bytes. To
// save bytes, it lowers the quality first, then the size.
QByteArray caThumbnailFromFileMaxSize(
    ImageSource &source, int longestSide, quint32 mostBytes, double quality);
