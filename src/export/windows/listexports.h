#pragma once

#include "catalog/items/itemref.h"

class QWidget;

// Each of these asks what to include and where to save the list, shows progress while writing it, and reports
// anything that is missing. Call them on the main thread.

// Exports catalogs, including all catalogs in catalog folders. For any other item, exports its catalog.
void expMultiCats(const ItemList &items, QWidget *parent);
void exportAlbum(const ItemRef &album, QWidget *parent);
void exportFoundItems(QWidget *parent);
