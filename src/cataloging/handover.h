#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/cataloging.h"
#include "cataloging/walk/scan.h"
#include "core/base/results.h"

// Puts the results of cataloging into the database and notifies the rest of the program. Main thread. During
// a long save, events are handled.

// For a new catalog that isn't in the database yet. Albums and keyword lists hear of it once it's saved
// there, if necessary at the next start. `catalogSets` is that of ScanResult.
void passOnLater(CatalogFields &fields, const flexDynArray &catalogSets);
void passOnWhatWaits(const CatalogRef &catalog); // call this when the catalog or its database is there again

// Even after an error, the new catalog is in the list, and every later save tries again.
Result catalogAddNewCatalog(ScanResult &scan, Progress &progress, const WaitingPeople &people, quint32 *id);
// Keeps what people have changed in the catalog during the update.
Result catalogDoAnUpdate(ScanResult &scan, Progress &progress, const WaitingPeople &people, quint32 id);

// Whether a new catalog is in the list, but not saved yet. The database tells people, and tries again.
bool isSavedLater(const CatalogingOutcome &outcome);
int mayUpdate(quint32 catalog); // 0 or one of Result::Update...

int writeBehindPanel(const std::function<int()> &write); // for use as a WaitForWriting

bool askToKeepPartialCatalog(const QString &name);

// Whether an update that found nothing may remove all items from its catalog. Result::Cancelled: people said
// no. Result::UpdateFolderMissing: nobody was there to ask.
Result mayEmptyCatalog(const QString &source, const QString &name, quint64 itemsBefore, bool interactive);
// The same for an update that found only other files.
Result mayReplaceAllItems(const QString &source, const QString &name, quint64 itemsBefore, bool interactive);
// The same for items that are missing on what may be an older copy of the disk.
Result mayRemoveMissing(const QString &source, const QString &name, quint64 items, bool interactive);

// Describes an unattended update for the UpdaterLog.
QString updateLogEntry(const CatalogingOutcome &outcome, const QString &name, quint64 startTick);
void tellCatalogIsDone(bool wasUpdated, const QString &name);
