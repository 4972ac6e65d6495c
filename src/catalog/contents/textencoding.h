#pragma once

#include "catalog/contents/catalogcontents.h"

// The texts of catalogs in the older format are MacRoman, until an update or an edit needs letters that it
// lacks. One flag tells how those of the catalog and of its items are written.
void convertTexts(CatalogFields &fields, bool toUtf8); // the catalog's own
void convertTextsToUtf8(dbmemCatBlock &block, CatalogFields &fields, ItemData &items); // all of them
CatalogContents withTextsInUtf8(CatalogContents catalog);
