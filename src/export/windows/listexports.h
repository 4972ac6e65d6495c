#pragma once

#include "catalog/items/itemref.h"

class QWidget;

// Each asks what the list is to tell and where it goes, writes it behind a panel, and tells people if
// anything is missing. Main thread.

// Catalogues, and all that lie in catalogue folders. Items stand for their catalogue.
void expMultiCats(const ItemList &items, QWidget *parent);
void exportAlbum(const ItemRef &album, QWidget *parent);
void exportFoundItems(QWidget *parent);
