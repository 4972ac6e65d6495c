#pragma once

#include "inspector/commands/itemdrops.h"

class ItemMimeData;

// Each handler of the table in itemdrops.cpp answers nothing for what is not its business.
struct DropRequest {
    const QMimeData &data;
    const ItemMimeData *dragged; // null for another program's
    const ItemRef &target; // null is the database folder
    const AddCatalogFile &addCatalogFile;
};

std::optional<Drop> dropOnAlbum(const DropRequest &request); // joins it
std::optional<Drop> dropInFileTree(
    const DropRequest &request); // moves albums and the like, or copies them in
