#pragma once

#include "inspector/commands/itemdrops.h"

class ItemMimeData;

// Each handler in the table of itemdrops.cpp returns nothing for drops that it doesn't handle.
struct DropRequest {
    const QMimeData &data;
    const ItemMimeData *dragged; // null if the drag comes from another program
    const ItemRef &target; // null means the database folder
    const AddCatalogFile &addCatalogFile;
};

std::optional<Drop> dropOnAlbum(const DropRequest &request); // adds the items to the album
// Moves albums, smart folders and so on, or copies files of them into the library.
std::optional<Drop> dropInFileTree(const DropRequest &request);
