#pragma once

#include <QImage>
#include <QString>

// Draws two letters of a font, or a symbol if it has no letters, as a square picture. Null if the font cannot
// be read.
QImage fontPicture(const QString &path, int side);
