#pragma once

#include "cataloging/request/settings.h"
#include "core/base/notification.h"
#include "core/base/results.h"

// Turns a volume or folder into a catalog in the database. Call all of these functions on the main thread.
// They check the request there, and then it runs on its own thread, while other catalogs are being made and
// people keep working.

// Starts cataloging with a copy of the request, and returns 0. From then on, catalogingProcessCount() counts
// it, and Notify::CatalogingDone is posted when it ends. With these results, nothing was started and there
// will be no notification:
//   Result::OutOfMemory    the target folder in the database is unknown
//   Result::AccessDenied   the target folder, or the catalog to update, can't be written to
//   Result::NoSuchVolume   there is no such folder, or the path is not absolute
//   Result::Cancelled      there already is such a catalog, or one is being made, and the request allows no
//                          second one, or people decided against it
//   Result::Update...      the existing catalog can't be updated, or may be of a different volume
//   a positive number      the thread could not be started
// The result is also 0 if people chose to eject the volume instead; nothing was started then either. Alerts
// are shown only for interactive requests.
Result caPBCatalog(catSettingsBlock &request);

// The same with the settings from the preferences, and with alerts and questions. Pass `people` if they
// started something earlier that led to this.
Result doCatalog(const QString &path, quint32 targetFolder, bool eject = false, quint16 label = 0,
    const QString &comment = {}, const QString &location = {}, const WaitingPeople &people = {});

// For windows, at Notify::CatalogUpdated. False if another computer has made the update, or if people have
// gone on to other items since they started it. Then a window stays in the folder that people see.
bool isUpdateAwaited(quint32 catalog);

// Updates a catalog from its volume or folder. Only reads what has changed. Returns one of Result::Update...,
// without an alert, or the result of caPBCatalog(). If `unattended`, nobody is asked to connect the volume.
Result caDoUpdate(quint32 catalog, bool unattended, bool ejectAfterwards);

// The value of Notify::CatalogingDone. It is posted on the main thread, when the catalog is saved and
// catalogingProcessCount() no longer counts this run. If an unattended update finds nothing but the catalog
// has items, or only other files or a possible older copy of the disk although people would miss some of
// these items, it changes nothing and ends with Result::UpdateFolderMissing.
struct CatalogingOutcome {
    QString sourcePath;
    int result = 0; // Result::Cancelled: people stopped it, and nothing was kept
    quint32 catalog = 0; // 0: no catalog was made
    bool isUpdate = false;
    int thumbnailError = 0; // why a new catalog lacks thumbnails; its next update will make them
    quint64 leftOut = 0; // files and folders that couldn't be read; the log names them
    quint64 unreadArchives = 0; // includes disk images and those read in part; the log names them
};

// For quitting while the server with the database hangs. Runs that only wait for it end, and their new
// catalogs count as unsaved.
void caListFinishedCatalogs();

// For quitting. Stops all other cataloging without asking, and returns when the helper processes and
// temporary files are gone. Catalogs that aren't complete by then are lost. Handles no events.
void caCancelAllRuns();

bool catalogingIsSuitableVolume(const QString &path); // whether it has a size and isn't hidden from people
