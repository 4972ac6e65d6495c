#pragma once

#include "catalog/storage/token.h"
#include "search/found/foundpart.h"

#include <functional>

// The results of the last search: items in catalogs, catalogs, and files on disks. Each result has an ID that
// is never used again. founditem.h makes items of them. Any thread, unless noted otherwise.

// Call this once, on the main thread and before there are windows. From then on, the list follows the
// database. If an item or catalog is deleted, its result is removed and Notify::ItemDeleted is posted.
// Results inside a deleted folder or catalog are removed a moment later, with a single
// Notify::BulkChangeDone.
void initFoundItemsEngine();
void disposeFoundItemsEngine();

// Call these before and after a search, on the main thread. In between, Notify::NewFounds is posted: soon
// after the first results, and then every second.
void dbFoundItemsSearchStarted();
void dbFoundItemsSearchDone();

constexpr quint64 mostFoundItems = 3'000'000;
int dbFoundItemsAdd(FoundPart &&hits); // adds all of them in one step
bool dbFoundItemsLacksSome(); // whether more were found than the list can hold
// Adds one result, unless it is the same as the last one.
int fdNewFound(quint32 catalog, quint32 item, float similarity = 0);
int fdAddOneCatalog(quint32 catalog);
int fdAddFinderItem(const QString &path);

quint64 dbFoundItemsGetAmount();
std::vector<quint32> dbGetAllFoundItems(); // in the order of the list
pmrToken dbFoundItemsGetItemRealToken(quint32 hit); // the catalog or item it stands for

// Call this before items are deleted, on the main thread. If the items are restored later, call the returned
// function to add those that were in the list. It does nothing if there was another search.
std::function<void()> fdPlacesOf(quint32 catalog, const std::vector<quint32> &items);

int dbFoundItemsRemoveItem(quint32 hit); // Result::NotFound
void dbFoundItemsDeleteAll();
