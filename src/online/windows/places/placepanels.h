#pragma once

#include "online/places/oneplace.h"

// Asks how far from the position, and has the main window find the photos that were taken there.
void placesOpenGPSSearchPanel(const ExifPosition &position);
// Asks how far from the place, and gives its names to all photos that were taken there.
void nameNearbyPhotos(const TavOnePlace &place);

// A name as it stands in menus and panels, which must fit the screen.
QString onOneLine(const QString &name);
