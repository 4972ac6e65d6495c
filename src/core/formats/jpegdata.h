#pragma once

#include <QByteArray>
#include <QImage>

// Pictures as JPEG data. Null when a picture cannot be written or is too small to be worth it.

// Quality runs from 0 to 1; 0.2 is that of thumbnails. Wide colour spaces become sRGB, and what is
// transparent shows white.
QByteArray jpegData(const QImage &image, double quality);
int encoderQuality(double quality); // 0 to 100, as encoders count

// With the longer side at most that long; pictures are never enlarged.
QByteArray scaledJPEGDatafor(const QImage &image, double longestEdge, double quality);
QByteArray scaledAndMirroredJPEGDataFor(const QImage &image, double longestEdge, double quality);

// At most that many bytes: quality goes first, then size.
QByteArray compressedJPGDataWithMaxSize(const QImage &image, quint32 limit);
// The same in larger steps of both together, for a picture that was too large with that longer side and
// quality.
QByteArray dataFromNSImageMaxBytes(const QImage &image, int longestSide, qint64 mostBytes, double quality);

QImage onWhite(const QImage &image);
QImage inRgb(const QImage &image); // for painting, whatever it was: as deep and as transparent as before
QImage inSRgb(const QImage &image);
