#pragma once

#include "catalog/items/itemref.h"
#include "core/preferences/pref.h"

// Catalogs as preferences hold them: by their UUIDs, in the order of the list. A catalog folder stands
// for all catalogs in it, and what is gone by now is left out.
void saveCatalogList(const ItemList &items, const Pref<QStringList> &pref);
ItemList loadCatalogListFromKey(const Pref<QStringList> &pref);

QStringList uuidsOfCatalogs(const ItemList &items);
ItemList catalogsWithUUIDs(const QStringList &uuids);
