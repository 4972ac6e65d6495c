#pragma once

#include "catalog/contents/catalogcontents.h"

// Catalogs in the older format store texts as MacRoman. When an update or edit needs other characters, all
// texts are converted to UTF-8. One flag shows the encoding for the catalog and its items.
void convertTexts(CatalogFields &fields, bool toUtf8); // only the catalog's own texts
// Also converts the texts of its items.
void convertTextsToUtf8(dbmemCatBlock &block, CatalogFields &fields, ItemData &items);
CatalogContents withTextsInUtf8(CatalogContents catalog);
