#pragma once

#include "metadata/tags/exivlibrary.h"

#include <QSize>

// The areas around faces in XMP refer to the pixels as they are stored in the file. Call this when an
// exported picture has upright pixels instead. `orientation` is that of the original file, 1 to 8.
void turnAreas(Exiv2::XmpData &xmp, int orientation, QSize newSize);
