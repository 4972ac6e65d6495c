#pragma once

#include "metadata/client/helperprotocol.h"
#include "metadata/images/imagesource.h"

// Quality of stored thumbnails, as people set it; 0.2 when they did not.
double thumbnailQuality();
QByteArray pmrThumbMakeJPGData(const QImage &image);
QByteArray thumbnailData(ImageSource &source, quint32 longestSide); // of the picture itself, in that quality

tmMediaInfo mediaInfoOf(const ImageFacts &facts); // without a type

// Everything that is kept of a photo. 0; -1 when it has no size.
int miCGImageReadThumbnailAndMetadata(
    ImageSource &source, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// What the XMP sidecar says of a file that is itself not read. 0, or why there is nothing.
int readSidecarRecords(const QString &path, cgSimpleResult *result);

// With the longer side at most that long and as many bytes; quality goes first, then size.
QByteArray caThumbnailFromFileMaxSize(
    ImageSource &source, int longestSide, quint32 mostBytes, double quality);
