#pragma once

#include <QByteArray>
#include <QImage>

// These encode pictures as JPEG. Null if a picture can't be encoded or is too small to be useful.

// Quality is between 0 and 1; thumbnails use 0.2. Wide color spaces are converted to sRGB, and transparent
// areas become white.
QByteArray jpegData(const QImage &image, double quality);
int encoderQuality(double quality); // 0 to 100, the scale that encoders use

// The longer side is scaled to at most this length. Pictures are never enlarged.
QByteArray scaledJPEGDatafor(const QImage &image, double longestEdge, double quality);
QByteArray scaledAndMirroredJPEGDataFor(const QImage &image, double longestEdge, double quality);

// Stays below this many bytes by reducing the quality first, and then the size.
QByteArray compressedJPGDataWithMaxSize(const QImage &image, quint32 limit);
// The same, but reduces quality and size together in larger steps. For a picture that was too large with this
// longer side and quality.
QByteArray dataFromNSImageMaxBytes(const QImage &image, int longestSide, qint64 mostBytes, double quality);

QImage onWhite(const QImage &image);
QImage inRgb(const QImage &image); // for painting on any picture; keeps its color depth and transparency
QImage inSRgb(const QImage &image);
// Qt can't convert such a picture once its pixels have colors. Call inSRgb() before.
bool hasGrayOrInkProfile(const QImage &image);
// Qt copies all texts of a PNG, including its XMP, into the files that it writes. The result doesn't have
// them. It shares the memory of `image`, which must outlive it.
QImage withoutTexts(const QImage &image);
