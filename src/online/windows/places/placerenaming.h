#pragma once

#include "online/places/oneplace.h"

// Asks for another name of the place's location, city, state or country, and whether that is for the list
// only, or also for all items that have it.
void renamePlace(const TavOnePlace &place, PlaceName name);
