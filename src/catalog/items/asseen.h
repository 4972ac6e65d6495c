#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"

#include <functional>

ItemsAsSeen asSeen(const ItemList &items); // passes over what is no file or folder of a catalog

// For whatever waits for people between choosing items and changing them. True when the question answers
// true, and the items are still what they were; when they are not, people are told.
[[nodiscard]] bool askAbout(const ItemList &items, const std::function<bool()> &question);
