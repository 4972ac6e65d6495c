#pragma once

#include <QImage>

// JPEG and TIFF pictures in the four inks of a press, as their colour profile says that they look. Qt would
// take the inks for the opposites of light, which makes them glaring. The picture is no more reduced than to
// this longer side. Null for every other picture, and for one without such a profile.
QImage decodeCmykJpeg(QIODevice &file, int longestSide);
QImage decodeCmykTiff(QIODevice &file, int longestSide);
