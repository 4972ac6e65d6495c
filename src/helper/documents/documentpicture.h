#pragma once

#include <QImage>
#include <QString>

// Returns a picture of a document on white, whose longer side is at most `longestSide`: a drawing, a sample
// of a font, the first page, or the preview stored in the document. Null for other files.
QImage documentPicture(const QString &path, int longestSide);
