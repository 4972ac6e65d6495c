#pragma once

#include <QImage>

// Decode CMYK pictures with their color profile. Qt would treat the inks as inverted RGB, which makes the
// colors glaring. The picture may come scaled down, but its longer side is then still at least `longestSide`.
// Null for all other pictures and for those without a CMYK profile.
QImage decodeCmykJpeg(QIODevice &file, int longestSide);
QImage decodeCmykTiff(QIODevice &file, int longestSide);
