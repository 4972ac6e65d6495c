#pragma once

#include <QImage>
#include <QString>

// What a document looks like, on white and with the longer side at most that long: a drawing, a sample of a
// font, the first page, or the preview that the program stored in its document. Null for other files.
QImage documentPicture(const QString &path, int longestSide);
