#pragma once

#include "catalog/items/itemref.h"
#include "core/preferences/pref.h"

// Lists of catalogs in preferences, stored as UUIDs in the same order. A catalog folder is replaced by all
// catalogs in it. Catalogs that no longer exist are left out.
void saveCatalogList(const ItemList &items, const Pref<QStringList> &pref);
ItemList loadCatalogListFromKey(const Pref<QStringList> &pref);

QStringList uuidsOfCatalogs(const ItemList &items);
ItemList catalogsWithUUIDs(const QStringList &uuids);
