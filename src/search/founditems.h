#pragma once

#include "catalog/token.h"
#include "search/foundpart.h"

#include <optional>

// The list of what the last search found: items of catalogues, and catalogues. A hit is known by an ID that
// no other hit ever gets. Any thread may call, unless it says otherwise.

void initFoundItemsEngine(); // once, on the main thread: from then on the list follows the database
void disposeFoundItemsEngine();

// Around a search, on the main thread. In between, Notify::NewFounds tells of new hits: soon of the first,
// then each second.
void dbFoundItemsSearchStarted();
void dbFoundItemsSearchDone();

constexpr quint64 mostFoundItems = 3'000'000;
constexpr int foundItemsAreFull = 2012;
int dbFoundItemsAdd(FoundPart &&hits); // in one step
// One hit. A repetition of the last one is left out.
int fdNewFound(quint32 catalog, quint32 item, float similarity = 0);
int fdAddOneCatalog(quint32 catalog);

quint64 dbFoundItemsGetAmount();
std::shared_ptr<const std::vector<quint32>> dbGetAllFoundItems(); // in the order of the list
std::optional<FoundHit> dbFoundItemGetInfo(quint32 hit);
QString dbFoundItemGetName(quint32 hit);
pmrToken dbFoundItemsGetItemRealToken(quint32 hit); // the catalogue or item behind it

void dbChangeFoundItemName(quint32 hit, const QString &name);
int dbFoundItemsRemoveItem(quint32 hit); // Result::NotFound
void dbFoundItemsDeleteAll();
