#pragma once

#include "catalog/items/itemref.h"
#include "export/sheets/moviesheet.h"

enum class SheetFormat { Jpeg, Tiff, Png };
const char *extensionOf(SheetFormat format);

struct MovieSheets {
    MovieSheetLook look;
    SheetFormat format = SheetFormat::Jpeg;
    QString folder; // null: beside each film
    QString file; // of the one sheet, where people have chosen its name; it is replaced
};

bool canMakeContactSheetForItem(const VextalItem &item);
bool canMakeContactSheetForFilenameSuffix(const QString &suffix);

// One picture for each film. Those that cannot be read people hear of at the end. True when all were made.
// Main thread.
bool makeMovieSheets(const ItemList &movies, const MovieSheets &settings);
