#pragma once

#include "cataloging/request/settings.h"
#include "core/base/notification.h"
#include "core/base/results.h"

// From a volume or folder to a catalogue of the database. A request is checked on the main thread, where all
// of these are called, and then runs on a thread of its own, beside other runs and everything else.

// Starts a run on a copy of the request, and answers 0. From then on it is counted
// (catalogingProcessCount()), and Notify::CatalogingDone tells of its end. There is no run, and no such
// notification, after
//   Result::OutOfMemory    the target folder of the database is unknown
//   Result::AccessDenied   it, or the catalogue to update, cannot be written
//   Result::NoSuchVolume   there is no such folder, or the path is not absolute
//   Result::Cancelled      a catalogue exists or is being made, and the request allows no second, or people
//                          did not want it
//   Result::Update...      the catalogue that exists cannot be updated, or may be that of another volume
//   a positive number      the thread could not be started
// and after 0 when people chose to eject the volume instead. Only interactive requests show alerts.
Result caPBCatalog(catSettingsBlock &request);

// The same for people in front of the screen, with the settings of the preferences.
Result doCatalog(const QString &path, quint32 targetFolder, bool eject = false, quint16 label = 0,
    const QString &comment = {}, const QString &location = {});

// Catalogues the volume or folder of a catalogue again; only what has changed is read. Answers one of
// Result::Update..., without an alert, or what caPBCatalog() does. Unattended, nobody is asked for the
// volume.
Result caDoUpdate(quint32 catalog, bool unattended, bool ejectAfterwards);

struct pmrToken;
namespace Notify {
// Item: a catalogue that takes no changes from now on until CatalogingDone.
inline constexpr Notification<pmrToken> CatalogUpdateBegins{"catUpdateBegins"};
}

// What Notify::CatalogingDone carries. It is posted on the main thread, when the catalogue is saved and the
// run no longer counted. An unattended update that finds nothing where the catalogue has items changes
// nothing and ends with Result::UpdateFolderMissing.
struct CatalogingOutcome {
    QString sourcePath;
    int result = 0; // Result::Cancelled when it was stopped and nothing was kept
    quint32 catalog = 0; // 0: none was made
    bool isUpdate = false;
    int thumbnailError = 0; // why a new catalogue lacks thumbnails, which its next update makes
    quint64 leftOut = 0; // entries that could not be read; the log names them
    quint64 unreadArchives = 0; // and disk images, wholly or in part; the same
};

// For quitting: stops every run, asks nobody, and returns when their helper processes and spool files are
// gone. A run that has not handed its catalogue over by then never will. Handles no events.
void caCancelAllRuns();

bool catalogingIsSuitableVolume(const QString &path); // has a size, and is one that people know
