#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"

ItemsAsSeen asSeen(const ItemList &items); // passes over what is no file or folder of a catalogue
