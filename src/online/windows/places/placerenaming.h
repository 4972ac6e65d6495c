#pragma once

#include "online/places/oneplace.h"

// Asks for a new name for the place's location, city, state or country, and whether to change only the list
// or also all items in that place.
void renamePlace(const TavOnePlace &place, PlaceName name);
