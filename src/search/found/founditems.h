#pragma once

#include "catalog/storage/token.h"
#include "search/found/foundpart.h"

// The list of what the last search found: items of catalogues, catalogues, and files on the disks. A hit is
// known by an ID that no other hit ever gets; founditem.h makes items of them. Any thread may call, unless it
// says otherwise.

// Once, on the main thread and before any window: from then on the list follows the database. A hit whose
// item or catalogue is deleted leaves with a Notify::ItemDeleted of its own; hits that go with a folder or
// catalogue around them leave a moment later, with one Notify::BulkChangeDone.
void initFoundItemsEngine();
void disposeFoundItemsEngine();

// Around a search, on the main thread. In between, Notify::NewFounds tells of new hits: soon of the first,
// then each second.
void dbFoundItemsSearchStarted();
void dbFoundItemsSearchDone();

constexpr quint64 mostFoundItems = 3'000'000;
int dbFoundItemsAdd(FoundPart &&hits); // in one step
// One hit. A repetition of the last one is left out.
int fdNewFound(quint32 catalog, quint32 item, float similarity = 0);
int fdAddOneCatalog(quint32 catalog);
int fdAddFinderItem(const QString &path);

quint64 dbFoundItemsGetAmount();
std::vector<quint32> dbGetAllFoundItems(); // in the order of the list
pmrToken dbFoundItemsGetItemRealToken(quint32 hit); // the catalogue or item behind it

int dbFoundItemsRemoveItem(quint32 hit); // Result::NotFound
void dbFoundItemsDeleteAll();
