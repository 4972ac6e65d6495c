/*
 * Hands the result of a scan to the library, as a new catalog or as an update of an old one.
 * Saving comes first, and then the volume is remembered, album groups and keywords are passed on,
 * and the change is announced. Before an update is saved, keepMissing() puts aside what people
 * wrote about items that would be lost, and if that fails the update stops. If a new catalog can't
 * be saved, its album names wait in a field of the catalog until passOnWhatWaits() gets to them.
 * The rest checks and asks whether an update may go ahead, and reports how it went.
 */
#include "cataloging/handover.h"

#include "catalog/contents/textencoding.h"
#include "catalog/contents/updatemark.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/database/serialnumbers.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/items.texts.h"
#include "catalog/library/catalogadding.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/request/keywordlists.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/update/leftsidecars.h"
#include "cataloging/update/valueditems.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/sounds.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "platform/desktop/desktop.h"

#include <QDir>
#include <QScopedValueRollback>

// A catalog's own field, far away from all others: the names of albums that nobody has been told about yet.
static constexpr quint32 notPassedOn = 0x4E50414F;

int writeBehindPanel(const std::function<int()> &write)
{
    return runBehindPanel(Text::SavingCatalog, write);
}

// While a catalog is being saved, keys and clicks wait. Then they work in the same order, and with the items
// that people saw when they pressed them.
class SavingPanel {
public:
    SavingPanel()
    {
        m_panel.setIndeterminate(true);
        m_panel.holdInput(true);
    }
    void noteLatestInput() { m_panel.setDone(0); } // for WaitingPeople

private:
    PanelProgress m_panel{{.title = Text::SavingCatalog(), .caption = Text::SavingCatalog, .stopButton = {}}};
};

static void passOnMetadata(const flexDynArray &catalogSets, quint32 id)
{
    // Each record has a group's lines as UTF-8 text. Records without any are skipped, but keywords
    // are passed on in any case.
    for (const flexRecord &sets : catalogSets) {
        const QStringList groups = componentLines(QString::fromUtf8(sets.data));
        if (!groups.isEmpty())
            ask<Albums>()->addToAlbumGroups(id, sets.id, groups);
    }
    ask<KeywordLists>()->addKeywordsFromCatalog(id);
}

void passOnLater(CatalogFields &fields, const flexDynArray &catalogSets)
{
    // The plus sign shows that something waits even if there are no album names, because the
    // keywords and the serial number do too. passOnWhatWaits() cuts it off again.
    fields.insert(notPassedOn, '+' + memFlexChain(catalogSets)); // never empty
}

void passOnWhatWaits(const CatalogRef &catalog)
{
    const QByteArray waiting = catalog->field(notPassedOn);
    if (waiting.isEmpty() || placeOf(0) != FolderPlace::There)
        return;
    // The field is removed before anything is passed on. If that fails, all of it waits for the
    // next time, and if it works, nothing is passed on twice.
    const Result error = catalog->editFields([](dbmemCatBlock &, CatalogFields &fields) {
        fields.remove(notPassedOn);
        return int(Result::Ok);
    });
    flexDynArray catalogSets;
    if (error || memNewFlexFromChain(catalogSets, waiting.sliced(1)) != 0)
        return;
    soMountCacheRemoveCatalog(catalog->id());
    passOnMetadata(catalogSets, catalog->id());
    keepSerialNumberUnique(catalog->id(), true);
}

// Even if a clone of the disk is connected, it's clear for now which of the two the catalog was made from.
static void rememberVolume(quint32 catalog, const ScanResult &scan)
{
    // The old entry goes in any case. Without a path, there is no new one.
    soMountCacheRemoveCatalog(catalog); // its volume may have a disk ID now
    if (!scan.volumePath.isNull())
        soMountCacheAddCatalog(catalog, scan.volumePath);
}

Result catalogAddNewCatalog(ScanResult &scan, Progress &progress, const WaitingPeople &people, quint32 *id)
{
    // Declared first, so it is destroyed last, after everything below is done.
    SavingPanel panel;
    if (const int error = lsAddNewCatalog(std::move(scan.catalog), id, writeBehindPanel)) {
        // Even after an error, the catalog can be in the list, not yet saved. Then its album names
        // are noted in it, since passOnMetadata() isn't reached. isSavedLater() recognizes the
        // same case.
        if (const CatalogRef unsaved = CatalogList::singleton().find(*id))
            unsaved
                ->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
                    passOnLater(fields, scan.catalogSets);
                    return int(Result::Ok);
                })
                .logFailure("remembering the albums of a new catalog");
        return error;
    }
    rememberVolume(*id, scan);
    progress.setItemName(Text::ProcessKeywordsAndPersons());
    passOnMetadata(scan.catalogSets, *id);
    // Must come right before stillWait(), which goes by the latest input.
    panel.noteLatestInput();
    if (people.stillWait())
        announce(Notify::CatalogCreated, dbGetCatalogToken(*id));
    return 0;
}

// Set only while catalogDoAnUpdate() announces an update and null otherwise, so that those who are
// told can ask isUpdateAwaited().
static const WaitingPeople *peopleOfUpdate = nullptr;

bool isUpdateAwaited(quint32 catalog)
{
    // Outside of such an announcement there is nobody to ask, and the update counts as awaited
    // unless the catalog has an untold one.
    return !CatalogStorage::hasUntoldUpdate(catalog) && (!peopleOfUpdate || peopleOfUpdate->stillWait());
}

// Saves what people wrote about items that an update misses, before the catalog loses them. If that fails,
// the update mustn't remove them.
static Result keepMissing(const ScanResult &scan, quint32 id)
{
    const ItemData &now = scan.catalog.data;
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // Without the previous items there is nothing to compare, and if they are the same nothing can
    // be missing.
    if (!catalog || !scan.previous.itemsLoaded || sameItems(scan.previous.data, now))
        return Result::Ok;
    const QSet<quint32> inAlbums = itemsInAlbums(id);
    std::vector<quint32> missing;
    QHash<quint32, quint32> replaced;
    QHash<quint32, QString> movedFolders;
    const QString top = catalogStartPath(id);
    writeBehindPanel([&] {
        const ItemData before = withTextsInUtf8(scan.previous).data;
        MovedItems after =
            itemsAfter(scan.catalog, before, scan.previous.block.mCatalogUpdated, catalog->path(), now);
        const auto find = [&](quint32 item) { // comparing both versions again would take long
            // If the scan knows all former items, an ID that is gone is looked up in changedIDs,
            // where 0 means that the item is missing. With changedIDs = {12: 40}, item 12 is found
            // as 40, and item 13 is missing if it has no record now. In all other cases the
            // versions are compared.
            return scan.knowsAllFormer && !now.record(item) ? scan.changedIDs.value(item) : after.find(item);
        };
        const auto isThere = [&](quint32 sidecar) { // find() takes long if it's gone
            return now.record(sidecar) || scan.changedIDs.contains(sidecar);
        };
        // The last function picks files that had metadata and are now gone or changed.
        const QSet<quint32> withSidecars = mayHaveLeftSidecars(before, isThere, [&](const ItemRecord &file) {
            const ItemRecord *found = now.record(file.id);
            return file.flags & ItemFlag::HasMetadata
                && !(found && Identity::of(file).isUnchanged(Identity::of(*found)));
        });
        // These items are passed along with those in albums, so they count as valued even without
        // a label or comment.
        const ValuedItems valued(before, inAlbums + withSidecars);
        missing = valued.missingIn(now, find);
        replaced = valued.replacedIn(now, find);
        // Several items can share a folder, so a folder that was found isn't looked up again.
        // Items at the top have no parent and are skipped, and a folder that is gone gets no
        // entry.
        const auto findFolderOf = [&](quint32 item) {
            const quint32 old = before.record(item)->parent;
            if (const quint32 folder = old && !movedFolders.contains(old) ? find(old) : 0)
                movedFolders.insert(old, QDir::cleanPath(top + fileNameText(itemPath(now, folder))));
        };
        std::ranges::for_each(missing, findFolderOf);
        std::ranges::for_each(replaced.keys(), findFolderOf);
        return int(Result::Ok);
    });
    // If somebody else has updated the catalog, this update is refused, and the IDs belong to other items
    // now.
    const bool isOvertaken = UpdateMark::of(catalog->contents()) != UpdateMark::of(scan.previous);
    const Result error =
        isOvertaken ? Result() : LostAndFound::singleton().keep(id, missing, replaced, movedFolders);
    // An error stops the update only if items would be lost. If files were just replaced, it is
    // logged and the update goes on.
    if (!missing.empty())
        return error;
    error.logFailure("remembering replaced files"); // they keep their texts
    return Result::Ok;
}

Result catalogDoAnUpdate(ScanResult &scan, Progress &progress, const WaitingPeople &people, quint32 id)
{
    SavingPanel panel;
    if (const CatalogRef catalog = CatalogList::singleton().find(id))
        passOnWhatWaits(catalog); // while its items still have their IDs
    // Each of these announcements is followed by CatalogUpdateFailed or CatalogUpdated, so both
    // ways out must keep announcing one.
    announce(Notify::CatalogWillUpdate, dbGetCatalogToken(id));
    // Must run before saving, since it reads scan.catalog, which is moved away in the next step.
    Result error = keepMissing(scan, id);
    if (!error)
        error = lsDoAnUpdate(std::move(scan.catalog), id, scan.previous, writeBehindPanel);
    if (error) {
        announce(Notify::CatalogUpdateFailed, dbGetCatalogToken(id));
        // giveBack() is called on both ways out, here without an item ID, and after success with
        // the next ID of the previous catalog.
        LostAndFound::singleton().giveBack(id);
        return error;
    }
    rememberVolume(id, scan);
    progress.setItemName(Text::ProcessKeywordsAndPersons());
    passOnMetadata(scan.catalogSets, id);
    panel.noteLatestInput();
    // Puts the old pointer back when the function returns, so it doesn't outlive `people`. It
    // still holds during giveBack() below.
    const QScopedValueRollback announcing(peopleOfUpdate, &people);
    announce(Notify::CatalogUpdated, dbGetCatalogToken(id));
    LostAndFound::singleton().giveBack(id, scan.previous.data.nextItemID());
    return 0;
}

bool isSavedLater(const CatalogingOutcome &outcome)
{
    // Just for new catalogs: a failed update also finds its catalog in the list, but that is the
    // old one.
    return outcome.result != 0 && !outcome.isUpdate && CatalogList::singleton().find(outcome.catalog);
}

int mayUpdate(quint32 id)
{
    // Returns the first reason against an update, or 0 if there is none. Whether the catalog is
    // busy is checked last.
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return Result::UpdateNoCatalog;
    const dbmemCatBlock block = catalog->block();
    if (block.mCatalogStatus != CatalogStatus::Writable)
        return Result::UpdateLocked;
    if (block.mVolumeType == VolumeType::AudioCD)
        return Result::UpdateAudioDisc;
    return lsCatalogIsBusy(id, CatalogUse::Update) ? Result::UpdateRunning : 0;
}

bool askToKeepPartialCatalog(const QString &name)
{
    return confirm(Text::KeepIncompleteCatalogQuestion(), name, Text::Keep, Stakes::Low);
}

static Result mayLoseItems(
    const QString &question, const QString &found, const QString &advice, TextID action, bool interactive)
{
    // With nobody to ask, the catalog is kept. Both logs get the reason, and the caller gets an
    // error instead of Cancelled.
    if (!interactive) {
        const QString line = found + ' ' + Text::CatalogWasKept();
        TavForceLog(line);
        ask<UpdaterLog>()->addUpdaterLogEntry(line);
        return Result::UpdateFolderMissing;
    }
    const Alert alert{question, found + "\n\n" + advice, {Text::Keep(), action()}, AlertStyle::Critical};
    // Only the second button allows the loss. Every other answer keeps the items.
    return runAlert(alert) == AlertAnswer::SecondButton ? Result::Ok : Result::Cancelled;
}

// A mount point without its disk, or a cloud folder that was reset, looks the same as a folder that people
// emptied.
Result mayEmptyCatalog(const QString &source, const QString &name, quint64 itemsBefore, bool interactive)
{
    return mayLoseItems(Text::EmptyCatalogQuestion(name),
        Text::SourceIsEmpty(source, name, PMRStringMakeGroupedNumberString(itemsBefore)),
        Text::EmptyingLosesEverything(), Text::EmptyCatalog, interactive);
}

Result mayReplaceAllItems(const QString &source, const QString &name, quint64 itemsBefore, bool interactive)
{
    return mayLoseItems(Text::ReplaceItemsQuestion(name),
        Text::SourceHasOtherFiles(source, name, PMRStringMakeGroupedNumberString(itemsBefore)),
        Text::ReplacingLosesEverything(), Text::ReplaceAllItems, interactive);
}

Result mayRemoveMissing(const QString &source, const QString &name, quint64 items, bool interactive)
{
    return mayLoseItems(Text::RemoveMissingItemsQuestion(name),
        Text::SourceIsOlder(source, PMRStringMakeGroupedNumberString(items)),
        Text::RemovingMissingLosesAnnotations(), Text::RemoveItems, interactive);
}

QString updateLogEntry(const CatalogingOutcome &outcome, const QString &name, quint64 startTick)
{
    constexpr quint64 ticksPerSecond = 60;
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    // Checked first, so that a cancelled run isn't reported as failed. A result of 0 without a
    // catalog counts as failed too.
    if (outcome.result == Result::Cancelled)
        return formatText("AutoUpdate canceled for '%@', (result :-128)", {name});
    if (outcome.result != 0 || !catalog)
        return formatText("AutoUpdate failed with error %i for '%@'", {outcome.result, name});
    const dbmemCatBlock block = catalog->block();
    // The ticks are subtracted before they are divided: from 1000 to 8200 makes 7200 ticks, or 120
    // seconds.
    return formatText("AutoUpdate completed for '%@'\n        (%@ files, %@ folders, time needed: %@)",
        {name, PMRStringMakeGroupedNumberString(block.mNumberOfFiles),
            PMRStringMakeGroupedNumberString(block.mNumberOfFolders),
            convSecondsToHourTimeString(quint32((KVTickCount() - startTick) / ticksPerSecond))});
}

void tellCatalogIsDone(bool wasUpdated, const QString &name)
{
    ask<Sounds>()->playShortSound();
    const QString done = wasUpdated ? Text::CatalogWasUpdated() : Text::CatalogWasCreated();
    // The log gets the text only if no notification could be shown.
    if (!platform::notify(done, name))
        TavLog(done + ": " + name);
}
