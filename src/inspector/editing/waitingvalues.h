#pragma once

#include "catalog/items/itemref.h"
#include "inspector/sections/inspectorrows.h"

// Shows in the rows of these items what people have typed about them and what waits for the end of an update.
void showWaitingValues(InspectorSections &sections, const ItemList &items);
