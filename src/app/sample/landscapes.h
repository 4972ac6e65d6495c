#pragma once

#include <QString>

// Paints a few landscapes into folders inside this one, as JPEG files with a caption, keywords and a rating.
// Returns how many, or 0 if one couldn't be written.
int writeLandscapes(const QString &folder);
