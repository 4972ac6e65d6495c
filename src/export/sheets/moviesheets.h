#pragma once

#include "catalog/items/itemref.h"
#include "export/sheets/moviesheet.h"

enum class SheetFormat { Jpeg, Tiff, Png };
const char *extensionOf(SheetFormat format);

struct MovieSheets {
    MovieSheetLook look;
    SheetFormat format = SheetFormat::Jpeg;
    QString folder; // if null, the folder of each video
    QString file; // if people chose a name for a single sheet; an existing file is replaced
};

bool canMakeContactSheetForItem(const VextalItem &item);
bool canMakeContactSheetForFilenameSuffix(const QString &suffix);

// Makes one contact sheet per video, and reports unreadable videos at the end. Returns true if all sheets
// were made. Call this on the main thread.
bool makeMovieSheets(const ItemList &movies, const MovieSheets &settings);
