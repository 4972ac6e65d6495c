#pragma once

#include <QImage>
#include <QString>

// Two letters of a font file, or signs when it has no letters; a square. Null when it cannot be read.
QImage fontPicture(const QString &path, int side);
