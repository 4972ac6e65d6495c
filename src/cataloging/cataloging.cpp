/*
 * Checks requests to make or update catalogs, asks people where needed, and hands the request to a
 * run. All ways in lead to startRun(), which checks the target folder and the volume, settles
 * whether this is an update, and then offers the settings. The request collects what these steps
 * find out, so later steps depend on earlier ones. An update first has to find its source and then
 * takes the same path.
 */
#include "cataloging/cataloging.h"

#include "catalog/database/catalogidentity.h"
#include "catalog/database/database.texts.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/folderplace.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/catalogingtogether.h"
#include "cataloging/handover.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/request/cloudcatalogs.h"
#include "cataloging/request/questions.h"
#include "cataloging/run.h"
#include "cataloging/volumes/existingcatalog.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/volumes/volumefacts.h"
#include "cataloging/volumes/watchedvolume.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "platform/volumes/volumes.h"

static int checkTargetFolder(const catSettingsBlock &request)
{
    const QString folder = lsGetCatFolderPath(request.targetFolderID);
    if (folder.isNull()) {
        // Even the database can lack a folder, for example if the home folder is read-only.
        const Result reason = request.targetFolderID ? Result::FileNotFound : Result::AccessDenied;
        if (request.interactive)
            ioError(Text::ToSaveCatalog, reason);
        // The alert gives a likely cause, but callers get the result that stands for an unknown
        // target folder.
        return Result::OutOfMemory;
    }
    // Only interactive requests wait for a server or a sleeping disk. The others rely on placeOf()
    // alone.
    if ((request.interactive && !awaitServer(folder, patienceForSleepingDisk))
        || placeOf(request.targetFolderID) == FolderPlace::Away) {
        if (request.interactive)
            displayMessage(Text::DatabaseFolderUnavailable(folder));
        return Result::NoSuchVolume;
    }
    if (feCanWrite(folder))
        return 0;
    if (request.interactive) {
        ioError(Text::ToSaveCatalog, Result::AccessDenied);
        platform::revealFiles({folder});
    }
    return Result::AccessDenied;
}

static int readVolume(catSettingsBlock &request)
{
    // The test for "/" comes first, so a relative path is never looked up. Later steps need the
    // `sourceFile` and `volumeInfo` filled in here, for example to notice a second run for the
    // same source.
    const bool isThere = request.sourcePath.startsWith('/')
        && platform::fileId(fileSystemPath(request.sourcePath), &request.sourceFile, true) == 0;
    int error = isThere ? feGetVolumeInfo(request.volumePath, &request.volumeInfo) : Result::NoSuchVolume;
    if (error == 0 && !request.sourceFile.isFolder() && !request.isOfAudioCD()) // its path is the drive
        error = Result::NoSuchVolume;
    if (error) {
        TavForceLog(Text::VolumeUnreadable() + ' ' + request.sourcePath);
        if (request.interactive)
            displayMessageAndInformation(Text::VolumeUnreadable(), request.sourcePath);
    }
    // This has to wait until the volume's facts are known. The wish to eject is dropped if the
    // volume can't be ejected.
    request.ejectAfterwards = request.ejectAfterwards && request.volumeInfo.ejectable;
    return error;
}

static int prepareUpdate(catSettingsBlock &request)
{
    // Comes before the lookup, because the code below uses the catalog without checking that it
    // was found.
    if (const int refusal = mayUpdate(request.catalogID))
        return refusal;
    const CatalogRef catalog = CatalogList::singleton().find(request.catalogID);
    // Someone may have renamed the catalog's file, or replaced it with another catalog.
    if (catalog->file().inode != 0 && followCatalogFile(*catalog) == CatalogFileIs::Gone) {
        if (request.interactive)
            ioErrorNameRef(Text::ToSaveCatalog, Result::FileNotFound, catalog->name());
        return Result::UpdateNoCatalog;
    }
    if (!feCanWrite(catalog->path())) {
        if (request.interactive)
            ioErrorNameRef(Text::ToSaveCatalog, Result::AccessDenied, catalog->name());
        return Result::AccessDenied;
    }
    // Must come before the settings dialog, which shows these values. `extendedFormat` is taken
    // from the existing catalog too, so an update doesn't switch to the format that the request
    // had.
    overlaySettingsOfCatalog(request.catalogID, request);
    request.extendedFormat = catalog->block().mCatalogIs64;
    return 0;
}

// A catalog isn't in the database until it is finished, so searching there isn't enough.
static int mayMakeCatalog(const catSettingsBlock &request)
{
    // Only a plain wish for another new catalog allows a second run for the same source. With
    // `updateExisting`, even MakeNew is refused while a run is going on.
    const bool mayRepeat = request.duplicateMode == DuplicateMode::MakeNew && !request.updateExisting;
    if (mayRepeat || !CatalogingRun::isCataloging(request.sourceFile))
        return 0;
    if (request.interactive)
        displayMessage(Text::IsBeingCataloged(sourceName(request)));
    return request.updateExisting ? Result::UpdateRunning : Result::Cancelled;
}

// The dialog for an update starts with the settings that its catalog stores.
static bool editSettings(catSettingsBlock &request, ChosenOptions *chosen)
{
    if (!chosen || request.isUpdate)
        return ask<CatalogingQuestions>()->editSettings(request);
    if (!chosen->options.isEmpty())
        request.decode(chosen->options);
    // The previous volume's choice can only switch ejecting on, and only if this volume can be
    // ejected.
    request.ejectAfterwards |= chosen->ejectAfterwards && request.volumeInfo.ejectable;
    // If people cancel, `chosen` stays as it was, so the next window starts with the last
    // confirmed choices.
    if (!ask<CatalogingQuestions>()->editSettings(request))
        return false;
    *chosen = {request.encode(), request.ejectAfterwards};
    return true;
}

// Works on a copy, so callers don't see the catalog ID or the update flag that are worked out
// here.
static int startRun(catSettingsBlock request, ChosenOptions *chosen = nullptr)
{
    if (const int error = checkTargetFolder(request))
        return error;
    if (const int error = readVolume(request))
        return error;
    if (request.isOfAudioCD()) // it never changes
        return request.isUpdate ? int(Result::Failed) : CatalogingRun::start(request);
    // Watching starts before the first question, since people can disconnect the volume while a
    // window is open. The name is taken now as well, because the alert needs it when the volume is
    // gone.
    const WatchedVolume volume(request.volumePath);
    const QString name = sourceName(request);
    if (!request.isUpdate) {
        if (const int refusal = mayMakeCatalog(request))
            return refusal;
        // Also fills in the catalog ID, which prepareUpdate() needs if the answer is to update. If
        // the answer is to eject, the result is 0 although no run starts.
        const DuplicateAnswer answer = caCheckDoubles(request, &request.catalogID);
        if (answer == DuplicateAnswer::Cancel || answer == DuplicateAnswer::Eject)
            return answer == DuplicateAnswer::Cancel ? Result::Cancelled : 0;
        if (answer == DuplicateAnswer::NotSure)
            return Result::UpdateNotMounted;
        request.isUpdate = answer == DuplicateAnswer::UpdateExisting;
    }
    if (const int error = request.isUpdate ? prepareUpdate(request) : 0)
        return error;
    if (request.interactive && Prefs::askSettings.get()) {
        if (!editSettings(request, chosen))
            return Result::Cancelled;
        // Repeats the earlier check, since another run for this source or catalog may have started
        // while the dialog was open.
        if (const int refusal =
                request.isUpdate ? mayUpdate(request.catalogID) : mayMakeCatalog(request)) // time has passed
            return refusal;
    }
    if (request.interactive && !volume.isStillThere()) {
        ioErrorNameRef(Text::ToReadVolume, Result::NoSuchVolume, name);
        return Result::NoSuchVolume;
    }
    return CatalogingRun::start(request);
}

Result caPBCatalog(catSettingsBlock &request)
{
    const int result = startRun(request);
    // The request itself only records a cancellation. Other errors are in the return value alone.
    request.result = result == Result::Cancelled ? result : 0;
    return result;
}

static catSettingsBlock requestOfPeople(const QString &path, quint32 targetFolder)
{
    catSettingsBlock request;
    request.sourcePath = path;
    request.targetFolderID = targetFolder;
    // The preferences come first, so that the lines below, and the arguments that doCatalog() sets
    // later, win over them.
    setupCatalogingPrefs(request);
    request.duplicateMode = DuplicateMode::Ask;
    request.interactive = true;
    return request;
}

Result doCatalog(const QString &path, quint32 targetFolder, bool eject, quint16 label, const QString &comment,
    const QString &location, const WaitingPeople &people)
{
    catSettingsBlock request = requestOfPeople(path, targetFolder);
    request.ejectAfterwards = eject;
    request.label = label;
    request.comment = comment;
    request.location = location;
    request.people = people;
    return startRun(request);
}

Result catalogTogether(const QString &path, quint32 targetFolder, ChosenOptions &chosen)
{
    return startRun(requestOfPeople(path, targetFolder), &chosen);
}

// Finds the path to read for an update. The result tells how far it got: no volume, no folder and
// nobody to ask, or still no folder after people were asked to reconnect it.
static int findSource(quint32 catalog, bool mayAsk, QString *path)
{
    const QString volume = volumeForUpdate(catalog, mayAsk);
    if (volume.isNull())
        return Result::UpdateNotMounted;
    *path = folderForUpdate(catalog, volume);
    if (!path->isNull())
        return 0;
    if (!mayAsk)
        return Result::UpdateFolderMissing;
    const WatchedVolume confirmed(volume);
    soAskForReconnect(catalog);
    // This lookup can't ask, so it may miss a volume that was found with people's help before.
    // That volume is then used again, unless it has been disconnected meanwhile.
    const QString reconnected = volumeForUpdate(catalog, false); // the folder may be on another volume now
    *path = folderForUpdate(catalog, reconnected.isNull() && confirmed.isStillThere() ? volume : reconnected);
    return path->isNull() ? Result::UpdateNotReconnected : 0;
}

Result caDoUpdate(quint32 catalog, bool unattended, bool ejectAfterwards)
{
    // prepareUpdate() checks this again, but here it spares people a request to connect a volume
    // for an update that would be refused.
    if (const int refusal = mayUpdate(catalog))
        return refusal;
    // Any value, even 0, means that the update was dealt with as one of a cloud catalog. Only an
    // empty result goes on to look for a volume.
    if (const std::optional<int> result = ask<CloudCatalogs>()->updateCloudCatalog(catalog, unattended))
        return *result;
    catSettingsBlock request;
    if (const int error = findSource(catalog, !unattended, &request.sourcePath))
        return error;
    setupCatalogingPrefs(request);
    request.isUpdate = true;
    request.catalogID = catalog;
    request.ejectAfterwards = ejectAfterwards;
    request.interactive = !unattended;
    return caPBCatalog(request);
}

void caListFinishedCatalogs()
{
    CatalogingRun::listFinished();
}

void caCancelAllRuns()
{
    CatalogingRun::abandonAll();
}

bool catalogingIsSuitableVolume(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    // A size of 0 rules a volume out, unless the size is merely unknown.
    return volume && (volume->totalBytes != 0 || volume->sizeUnknown) && volume->browsable;
}
