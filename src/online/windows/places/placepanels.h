#pragma once

#include "catalog/records/exifrecord.h"

// Asks how far from the position, and has the main window find the photos that were taken there.
void placesOpenGPSSearchPanel(const ExifPosition &position);
