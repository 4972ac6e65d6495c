/*
 * Puts the result of an update in place of a catalog's items without losing what happened to the
 * catalog meanwhile. lsDoAnUpdate packs the rules into the callback keep, which gets the present
 * contents and the fresh ones: it carries over own values, merges edits, notes former names and
 * arrivals, or refuses. Around it, replaceWhereverItIs retries while the file is busy, follows it
 * when it has moved and creates it again when it was deleted. As keep may run once per attempt, it
 * must not build on an earlier run.
 */
#include "catalog/database/catalogupdate.h"

#include "catalog/contents/arrivals.h"
#include "catalog/contents/formernames.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/contents/textencoding.h"
#include "catalog/contents/updatemark.h"
#include "catalog/database/catalogidentity.h"
#include "catalog/hooks/albums.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/versions/itemmerge.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"

#include <QDeadlineTimer>
#include <QThread>
#include <optional>

// An empty fresh value leaves the present one alone, so an update that found nothing for a field
// doesn't erase it.
static void takeField(CatalogFields &fields, quint32 field, const CatalogFields &fresh)
{
    if (!fresh.value(field).isEmpty())
        fields.insert(field, fresh.value(field));
}

// Keeps what people have written about the catalog, and takes what describes the disk from the update.
static void keepOwnValues(const CatalogContents &old, CatalogContents &fresh)
{
    const dbmemCatBlock &before = old.block;
    dbmemCatBlock &block = fresh.block;
    block.mCatID = before.mCatID;
    block.mCatFolderID = before.mCatFolderID;
    block.mCreationVersionInfo = before.mCreationVersionInfo;
    block.mCatalogCreated = before.mCatalogCreated;
    block.mTheLabel = before.mTheLabel;
    block.mLoadCatDataAtStartup = before.mLoadCatDataAtStartup;
    block.mVolumeType = before.mVolumeType;
    block.mCatalogIs64 = before.mCatalogIs64;

    CatalogFields fields = old.fields;
    // The XOR is nonzero only if one side is in UTF-8 and the other isn't. The old texts then take
    // on the encoding of the fresh block, before fresh fields join them.
    if ((before.mMoreFlags ^ block.mMoreFlags) & CatalogFlag::Utf8)
        convertTexts(fields, block.mMoreFlags & CatalogFlag::Utf8);
    if (!fields.contains(CatalogField::Icon))
        takeField(fields, CatalogField::Icon, fresh.fields);
    // A catalog from a list has this. If a whole disk then updates it, the disk's own space counts instead.
    fields.remove(CatalogField::ContentSize);
    for (quint32 field : {CatalogField::ContentSize, CatalogField::Settings, CatalogField::Statistics,
             CatalogField::VolumeUuid, CatalogField::IndexGeneration})
        takeField(fields, field, fresh.fields);
    if (fields.value(CatalogField::Uuid).isEmpty())
        fields.insert(CatalogField::Uuid, newCatalogUuid());
    if (fields.value(CatalogField::Name).isEmpty()) {
        TavLog(formatText("updating catalog %i: item has no name! Default is set", {before.mCatID}));
        fields.insert(CatalogField::Name, "no name");
    }
    fresh.fields = fields;
}

static bool hasOtherFilesUnderItsIDs(const ItemData &before, const ItemData &now)
{
    for (quint64 i = 0; i < before.count(); ++i) {
        const quint32 id = before.recordAt(i)->id;
        // An ID that is missing now proves nothing, as the item may just be gone. But if ID 7 was
        // a.txt and is b.txt now, the IDs were given out again.
        if (now.record(id) && itemNameOnDisk(now, id) != itemNameOnDisk(before, id))
            return true;
    }
    return false;
}

// Pairs each set of items with its thumbnails: the old ones from the catalog file, the fresh ones
// from the update's blocks if it brought some, otherwise from where `fresh` has them stored.
MovedItems itemsAfter(const NewCatalog &update, const ItemData &before, MacSeconds updated,
    const QString &catalogFile, const ItemData &fresh)
{
    return {before, storedThumbnails(before, catalogFile), fresh,
        update.blocks ? thumbnailsIn(fresh, *update.blocks) : storedThumbnails(fresh), updated,
        update.firstNewID};
}

static Result keepEditsSince(const CatalogContents &before, const QString &catalogFile,
    const CatalogContents &now, ItemData &fresh, const NewCatalog &update, LostEdits *lost)
{
    if (!before.itemsLoaded)
        return Result::Ok;
    // Different marks mean that another update came in between, so the two states can't be
    // compared item by item.
    if (UpdateMark::of(now) != UpdateMark::of(before))
        return Result::UpdateOvertaken;
    if (!now.itemsLoaded || now.data.isCopyOf(before.data))
        return Result::Ok;
    // If another version has updated a catalog in the older format, only the names behind the IDs show it.
    if (!now.block.mCatalogIs64 && hasOtherFilesUnderItsIDs(before.data, now.data))
        return Result::UpdateOvertaken;
    const ItemData base = withTextsInUtf8(before).data;
    const auto moved = std::make_shared<MovedItems>(
        itemsAfter(update, base, before.block.mCatalogUpdated, catalogFile, fresh));
    // A three-way merge: what differs between `base` and `now` is an edit and goes to the matching
    // item in `fresh`. Both are in UTF-8 by then, so a mere change of encoding doesn't look like
    // an edit.
    fresh = ItemMerge(base, withTextsInUtf8(now).data, fresh, moved, lost).run();
    return Result::Ok;
}

// Albums look for their items by these names and the creation date, first under the old ID.
static std::pair<QByteArray, QByteArray> namesOfItemAndFolder(const ItemData &data, quint32 item)
{
    return {itemNameOnDisk(data, item), itemNameOnDisk(data, data.record(item)->parent)};
}

static void noteFormerNames(const QList<quint32> &itemsInAlbums, const CatalogContents &before,
    const QString &catalogFile, CatalogContents &fresh, const NewCatalog &update)
{
    FormerNames formerNames;
    const bool isKnown = !itemsInAlbums.isEmpty() && before.itemsLoaded;
    const ItemData base = isKnown ? withTextsInUtf8(before).data : ItemData();
    MovedItems moved = itemsAfter(update, base, before.block.mCatalogUpdated, catalogFile, fresh.data);
    for (const quint32 item : itemsInAlbums) {
        const ItemRecord *old = base.record(item), *underOldID = fresh.data.record(item);
        if (!old)
            continue;
        const auto names = namesOfItemAndFolder(base, item);
        if (underOldID && underOldID->created == old->created
            && namesOfItemAndFolder(fresh.data, item) == names)
            continue;
        const quint32 now = moved.find(item);
        // Say item 12 was a.jpg in the folder Trip and is found again as 40. With both names
        // unchanged it needs no entry, because albums search by them. If it is b.jpg now, the
        // entry leads from 12 and a.jpg to 40.
        if (now && namesOfItemAndFolder(fresh.data, now) != names)
            formerNames.add(item, names.first, now);
    }
    formerNames.storeIn(fresh.fields);
}

// Cataloging may have taken hours, so don't give up just because another computer is saving the catalog.
static Result replaceWhenFree(
    const CatalogRef &old, const NewCatalog &catalog, const CatalogStorage::KeepValues &keep)
{
    constexpr int longestWait = 120'000; // milliseconds
    const QDeadlineTimer deadline(longestWait);
    Result result;
    while ((result = CatalogStorage::replace(old, catalog, keep)) == Result::Busy && !deadline.hasExpired())
        QThread::msleep(20);
    return result;
}

static Result putBack(const Catalog &deleted, NewCatalog &catalog, const CatalogStorage::KeepValues &keep,
    const WaitForWriting &waitFor)
{
    CatalogContents fresh = {catalog.block, catalog.fields, catalog.data, true};
    // keep reads the blocks and firstNewID of `catalog`, so it has to run before `catalog` is
    // rebuilt below. A refusal leaves the list untouched.
    if (const Result refusal = keep(deleted.contents(), fresh))
        return refusal;
    UpdateMark::renew(fresh.fields);
    catalog = {fresh.block, fresh.fields, fresh.data, std::move(catalog.blocks)};
    // The old entry has to go first, as the new catalog has taken over its ID in keepOwnValues.
    CatalogList::singleton().remove(deleted.id());
    return listAndSaveCatalog(catalog, waitFor);
}

static Result replaceWhereverItIs(const CatalogRef &old, NewCatalog &catalog,
    const CatalogStorage::KeepValues &keep, const WaitForWriting &waitFor)
{
    constexpr int mostMoves = 20;
    for (int moves = 0; moves < mostMoves; ++moves) {
        // Only the writing goes through waitFor. followCatalogFile needs the main thread and stays
        // outside.
        const Result result = waitFor([&] { return replaceWhenFree(old, catalog, keep); });
        if (result != Result::FileNotFound)
            return result;
        const CatalogFileIs file = followCatalogFile(*old);
        // If another catalog's file lies at the old path, the place is taken: nothing is written
        // there, and the result is FileNotFound.
        if (file == CatalogFileIs::Gone && !feFileExists(old->path()))
            return putBack(*old, catalog, keep, waitFor);
        if (file != CatalogFileIs::There)
            break;
    }
    return Result::FileNotFound;
}

Result lsDoAnUpdate(
    NewCatalog &&catalog, quint32 id, const CatalogContents &startedFrom, const WaitForWriting &waitFor)
{
    const CatalogRef old = CatalogList::singleton().find(id);
    if (!old)
        return Result::FileNotFound;
    LostEdits lost;
    const QList<quint32> itemsInAlbums = ask<Albums>()->albumsByItem(id).uniqueKeys();
    const auto keep = [&](const CatalogContents &now, CatalogContents &fresh) {
        // Otherwise a second attempt would also report the losses of the first.
        lost = {};
        // Has to come first, because it replaces fresh.fields as a whole and would wipe out former
        // names and arrivals. The merge comes before these two, since they look at the final
        // items.
        keepOwnValues(now, fresh);
        const Result refusal = keepEditsSince(startedFrom, old->path(), now, fresh.data, catalog, &lost);
        if (refusal)
            return refusal;
        noteFormerNames(itemsInAlbums, now.itemsLoaded ? now : startedFrom, old->path(), fresh, catalog);
        noteArrivals(fresh.fields, catalog.firstNewID, fresh.data);
        return Result(Result::Ok);
    };
    const Result result = replaceWhereverItIs(old, catalog, keep, waitFor);
    if (result == Result::UpdateOvertaken)
        TavForceLog(
            formatText("updated by somebody else meanwhile, this update is dropped: %@", {old->name()}));
    if (result)
        return result;
    CatalogStorage::reportLostEdits(*old, lost);
    lsMemoryQuotaCatalogLoaded(id);
    return Result::Ok;
}
