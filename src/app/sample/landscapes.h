#pragma once

#include <QString>

// Paints a few landscapes into folders below this one: JPEG files with a caption, keywords and a rating.
// Answers how many, 0 when one could not be written.
int writeLandscapes(const QString &folder);
