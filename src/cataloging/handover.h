#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/cataloging.h"
#include "cataloging/walk/scan.h"
#include "core/base/results.h"

// What a run has found goes into the database, and the rest of the program is told. Main thread; events are
// handled while a long save goes on.

// After a failure the catalogue is in the list all the same, and every save tries anew.
Result catalogAddNewCatalog(ScanResult &scan, Progress &progress, quint32 *id);
// What people changed while the run went on stays.
Result catalogDoAnUpdate(ScanResult &scan, Progress &progress, quint32 id);

int mayUpdate(quint32 catalog); // 0, or one of Result::Update...

int writeBehindPanel(const std::function<int()> &write); // a WaitForWriting

bool askToKeepPartialCatalog(const QString &name);

// Whether an update that found nothing may empty its catalogue: Result::Cancelled when people say no, and
// Result::UpdateFolderMissing when nobody is there.
Result mayEmptyCatalog(const QString &source, const QString &name, quint64 itemsBefore, bool interactive);

// How an unattended update went, for the hook UpdaterLog.
QString updateLogEntry(const CatalogingOutcome &outcome, const QString &name, quint64 startTick);
void tellCatalogIsDone(bool wasUpdated, const QString &name);
