#pragma once

#include "online/places/oneplace.h"

// Asks for a distance from the position, and shows the photos taken within it in the main window.
void placesOpenGPSSearchPanel(const ExifPosition &position);
// Asks for a distance from the place, and adds the place's names to all photos taken within it.
void nameNearbyPhotos(const TavOnePlace &place);

// Shortens a name so that menus and panels fit the screen.
QString onOneLine(const QString &name);
