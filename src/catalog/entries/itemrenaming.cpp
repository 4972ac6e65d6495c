/*
 * Changes the names of items, either only in the catalog or together with the file, its sidecars
 * and its entries in other catalogs. dbSetCatalogItemName() first refuses what can't be changed
 * and then chooses one of these ways, while the other functions record renames that have already
 * happened on the disk. All of them end in storeName(), which stores a separate name on disk only
 * if it differs from the shown one. While a ManyRenames exists, its NamesInFolder is shared
 * through a static pointer.
 */
#include "catalog/entries/itemrenaming.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/announce.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"

#include <QFileInfo>
#include <QHash>

// The names that the items of one folder have in the catalog.
class NamesInFolder {
public:
    // On a disk, only one item of a folder can have a name. In the catalog, it's the same, or else albums and
    // Undo would find the wrong item. Tracks of audio CDs are found by their numbers. `name` must not be the
    // item's own.
    bool isTaken(const ItemReader &item, const QString &name)
    {
        const CatalogSnapshot &now = item.snapshot();
        const quint32 catalog = now.block().mCatID, folder = item.parent();
        if (now.isAudioCD())
            return false;
        if (m_catalog != catalog || m_folder != folder || !sameItems(m_data, now.data())) {
            m_names.clear();
            // Names are counted, because a catalog may already have one twice. If two items are
            // called "a" and one of them is renamed, "a" is still taken.
            for (const quint32 id : now.children(folder))
                ++m_names[ItemReader(now, id).name()];
            m_catalog = catalog;
            m_folder = folder;
            m_data = now.data();
        }
        return m_names.value(now.shownName(name)) > 0;
    }
    void follow(const ItemReader &before) // call this after renaming the item
    {
        // `before` still reads the old snapshot, while this reader gets the current one. Keeping
        // the new data below lets isTaken() use the names again for the next item instead of
        // reading the whole folder.
        const ItemReader item(before.snapshot().block().mCatID, before.id());
        --m_names[before.name()];
        ++m_names[item.name()];
        m_data = item.snapshot().data();
    }

    // Null unless a ManyRenames exists.
    static inline NamesInFolder *current = nullptr;
    QHash<pmrToken, QList<pmrToken>> sameFile;

private:
    quint32 m_catalog = 0, m_folder = 0;
    ItemData m_data; // as long as the catalog still has these items, the names are correct
    QHash<QString, int> m_names;
};

ManyRenames::ManyRenames(const QHash<pmrToken, QList<pmrToken>> &sameFile)
    : m_names(std::make_unique<NamesInFolder>())
{
    m_names->sameFile = sameFile;
    // Use only one such object at a time: a second one would replace the first here, and the end
    // of either resets the pointer.
    NamesInFolder::current = m_names.get();
}

ManyRenames::~ManyRenames()
{
    NamesInFolder::current = nullptr;
}

namespace {

// Null means that the item can be changed. The text is only for the log.
QString refusal(quint32 catalog, const ItemReader &item)
{
    if (!item.snapshot().catalog())
        return "catalog not found?";
    if (dbIsCatalogLockedForUpdate(catalog))
        return "catalog is being updated";
    if (dbGetCatalogLocked(catalog))
        return "catalog file locked";
    if (item.snapshot().result())
        return formatText("catLoad failed %i", {item.snapshot().result()});
    return item ? QString() : formatText("catItem not found %i", {int(Result::NotFound)});
}

// The extension may have changed, and with it the kind of file, so the statistics are no longer correct.
int storeName(ItemEditor &editor, const QByteArray &name, const QByteArray &onDisk)
{
    // If an item was renamed from "a.jpg" to "b.jpg" in the catalog and now gets "a.jpg" back,
    // this empties the field and clears the flag.
    const QByteArray kept = onDisk == name ? QByteArray() : onDisk;
    editor.edit.fields.remove(CatalogField::Statistics);
    editor.setFlag(ItemFlag::RenamedInCatalog, !kept.isEmpty());
    const int error = editor.setField(ItemField::NameOnDisk, kept);
    return error ? error : editor.setField(ItemField::Name, name);
}

int setBothNames(quint32 catalog, quint32 item, const QString &name)
{
    const QByteArray stored = feCopyDisplayName(name).toUtf8();
    // Without a separate name on disk, one that was kept from an earlier rename is removed.
    return editItem(catalog, item, [&](ItemEditor &editor) { return storeName(editor, stored, {}); });
}

int renameInCatalog(quint32 catalog, quint32 item, const QString &name)
{
    return editItem(catalog, item, [&](ItemEditor &editor) {
        const QByteArray bytes = editor.encoded(name);
        // The first rename saves the present name as the one on disk, and later ones keep it: from
        // "a.jpg" to "b.jpg" to "c.jpg", it stays "a.jpg".
        const QByteArray kept = editor.field(ItemField::NameOnDisk);
        // The file of a track is found by its number.
        const bool isTrack = editor.edit.block.mVolumeType == VolumeType::AudioCD;
        return storeName(editor, bytes,
            isTrack              ? bytes
                : kept.isEmpty() ? editor.field(ItemField::Name)
                                 : kept);
    });
}

void renameEntry(quint32 catalog, quint32 item, const QString &name)
{
    // A failure is only logged, because the file already has its new name and the callers go on
    // with other entries.
    const Result error = dbCatItemFileWasRenamed(catalog, item, name);
    error.logFailure("giving an item the new name of its file");
    if (!error)
        announce(Notify::ItemRenamed, dbGetCatItemToken(catalog, item));
}

// Also renames the sidecar's own entry in each catalog that has one. `items` are those of its file.
Result renameSidecar(const QList<pmrToken> &items, const QString &sidecar, const QString &renamed)
{
    // This must be known before the move, because a file of that name exists afterward in any
    // case.
    const bool joinsCopy = feFileExists(renamed); // or else a missing file may still have its entry there
    if (const Result error = moveSidecar(sidecar, renamed))
        return error;
    for (const pmrToken &item : items) {
        const quint32 catalog = item.catID, folder = ItemReader(catalog, item.catItemID).parent();
        const quint32 entry = dbFindItemInFolder(catalog, folder, QFileInfo(sidecar).fileName());
        if (entry == noID)
            continue;
        const QString name = QFileInfo(renamed).fileName();
        const quint32 copy = joinsCopy ? dbFindItemInFolder(catalog, folder, name) : noID;
        // The entry of the replaced file goes first, or else the folder would have two entries
        // with this name. If both searches found the same entry, it has to stay, because it's the
        // one to rename.
        if (copy != noID && entry != copy)
            dbDeleteCatalogItems(catalog, {copy}, false).logFailure("removing the copy of a sidecar");
        renameEntry(catalog, entry, name);
    }
    return Result::Ok;
}

int renameWithFile(quint32 catalog, const ItemReader &item, const QString &name)
{
    // Created before volumeIsCertain() is called, so that stillHold() notices if the item has
    // changed in the meantime.
    const ItemsAsSeen seen(catalog, {item.id()});
    const QString path = dbGetCatalogItemPath(catalog, item.id(), PathOption::All);
    if (path.isNull())
        return Result::MediumMissing;
    if (!ask<Volumes>()->volumeIsCertain(catalog, true) || !seen.stillHold())
        return Result::Cancelled;
    // A path alone doesn't prove that the file there is the one in the catalog.
    if (const Result refused = CatalogedFile(catalog, item.id()).check(path))
        return refused;
    const QString target = QFileInfo(path).path() + '/' + feCopyPathComponentString(name);
    SidecarsToMove sidecars(path, target);
    // Both paths are the same if an item that was renamed only in the catalog gets its file's name
    // back. Then there's nothing to rename on the disk.
    if (const int error = target == path ? Result::Ok : feRenameItem(path, name)) {
        TavLog(formatText("dbSetCatalogItemName failed with %i for %@ and the name %@", {error, path, name}));
        return error;
    }
    // The file has its new name by now. If the catalog can't store it, the file gets the old one
    // back, so that the item still leads to it.
    if (const int error = setBothNames(catalog, item.id(), name)) {
        feMoveItem(target, path).logFailure("restoring the old name of a file");
        return error;
    }
    const pmrToken own = dbGetCatItemToken(catalog, item.id());
    // The item itself is in the list, because renameSidecar() must also find the sidecar's entry
    // in this catalog.
    QList<pmrToken> items = {own};
    if (NamesInFolder::current)
        items = NamesInFolder::current->sameFile.value(own, items);
    // An older catalog may mean another file that had this name.
    items.removeIf([&](const pmrToken &other) {
        // Checks the new path, because the file has already been renamed.
        return other != own && CatalogedFile(other.catID, other.catItemID).check(target) != Result::Ok;
    });
    for (const pmrToken &other : std::as_const(items)) {
        if (other != own)
            renameEntry(other.catID, other.catItemID, name);
    }
    // Sidecars come last. If one can't follow, the file and its items keep their new name, and the
    // result only reports it.
    const QStringList leftBehind = sidecars.follow(
        [&](const QString &from, const QString &to) { return renameSidecar(items, from, to); });
    return leftBehind.isEmpty() ? Result::Ok : Result::SidecarLeftBehind;
}
}

bool canRenameFileOf(const ItemReader &item)
{
    // setBothNames() stores UTF-8, so the catalog has to use it.
    return item.snapshot().usesUtf8() && !itemAttribute(item, ItemAttribute::InsideArchive)
        && !itemAttribute(item, ItemAttribute::MetaItem);
}

Result dbSetCatalogItemName(quint32 catalog, quint32 item, const QString &name, bool renameFile)
{
    if (const Result refused = refusalOfChanges())
        return refused;
    const CatalogSnapshot snapshot(catalog);
    const ItemReader reader(snapshot, item);
    if (const QString why = refusal(catalog, reader); !why.isNull()) {
        TavLog("dbSetCatalogItemName error: " + why);
        const Result refused = refusalOfEdits(catalog);
        // Even if refusalOfEdits() has no objection, the result must not be Ok, because nothing
        // was changed.
        return refused ? refused : Result(Result::Failed);
    }
    if (name.isEmpty())
        return Result::BadParameter;
    // People may have changed the name only in the catalog before. Then the file still has another.
    const bool renamesFile = renameFile && canRenameFileOf(reader);
    const QString shown = snapshot.shownName(name);
    // This also makes sure that isTaken() isn't asked about the item's own name, which would count
    // as taken.
    if (shown == reader.name() && (!renamesFile || shown == reader.nameOnDisk()))
        return Result::Ok;
    if (renamesFile) {
        ask<Albums>()->itemsWillChange(catalog);
        return renameWithFile(catalog, reader, name);
    }
    // Used only without a ManyRenames. It reads the names of the folder for this one call.
    NamesInFolder justNow;
    NamesInFolder &names = NamesInFolder::current ? *NamesInFolder::current : justNow;
    if (names.isTaken(reader, name))
        return Result::FileExistsAlready;
    ask<Albums>()->itemsWillChange(catalog);
    const int error = renameInCatalog(catalog, item, snapshot.storedName(name));
    // `reader` still has the old snapshot and so the old name, which follow() needs.
    if (!error)
        names.follow(reader);
    return error;
}

Result dbCatItemFileWasRenamed(quint32 catalog, quint32 item, const QString &name)
{
    ask<Albums>()->itemsWillChange(catalog);
    return setBothNames(catalog, item, name);
}

Result dbCatItemFilesWereRenamed(quint32 catalog, const std::vector<std::pair<quint32, QByteArray>> &names)
{
    ask<Albums>()->itemsWillChange(catalog);
    // The first failure ends the loop, and notifications are sent only after the whole edit has
    // succeeded.
    const Result error = editTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &) {
        for (const auto &[item, name] : names) {
            const ItemRecord *record = edit.data.record(item);
            if (!record)
                return int(Result::NotFound);
            ItemEditor editor(edit, *record);
            const QByteArray onDisk = editor.encoded(QString::fromUtf8(name));
            const bool hasOwnName = record->flags & ItemFlag::RenamedInCatalog;
            // If an item is shown as "Beach" and its file "1.jpg" becomes "2.jpg", it's still
            // "Beach", with "2.jpg" as its name on disk. If the file becomes "Beach" as well,
            // storeName() clears the flag, and the name follows the file from then on.
            int error = storeName(editor, hasOwnName ? editor.field(ItemField::Name) : onDisk, onDisk);
            if (!error)
                error = storeRecord(edit.data, editor.record);
            if (error)
                return error;
        }
        return int(Result::Ok);
    });
    if (error)
        return error;
    for (const auto &[item, _] : names)
        announce(Notify::ItemRenamed, dbGetCatItemToken(catalog, item));
    return Result::Ok;
}
