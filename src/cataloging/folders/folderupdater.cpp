/*
 * Brings one folder of a catalog in line with the disk, and asks before valued items are lost.
 * updateFolder() checks the catalog's locks and finds the folder on its volume, then
 * FolderUpdate::run() has the changes found on a background thread. The questions that follow can
 * stop the update or alter the lists in m_changes. After them, apply() writes these lists to the
 * catalog in a fixed order, and the result is saved before people hear about lost texts and unread
 * parts. Changes are judged against m_before, a snapshot from the start.
 */
#include "cataloging/folders/folderupdater.h"

#include "catalog/changes/removeditems.h"
#include "catalog/contents/readagain.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/entries/knownfile.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "catalog/records/foldernumber.h"
#include "catalog/records/knowntexts.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/folders/emptiedfolders.h"
#include "cataloging/folders/firstnames.h"
#include "cataloging/folders/folderchanges.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/folders/losttexts.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/update/sidecarmoves.h"
#include "cataloging/update/valueditems.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/volumes/watchedvolume.h"
#include "core/base/bulkchange.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/text/textformats.h"

#include <QSet>

namespace {
// Compares a folder of a catalog with the disk. Nobody else can change the catalog until this is done.
class FolderUpdate {
public:
    FolderUpdate(quint32 catalog, const CatalogedFolder &folder, const catSettingsBlock &settings)
        : m_catalog(catalog)
        , m_folder(folder)
        , m_source(std::make_shared<const ScanSource>(settings))
        , m_volume(settings.volumePath)
        , m_beingUpdated(std::in_place, CatalogList::singleton().find(catalog), CatalogUse::Update)
        , m_before(catalog)
    {
    }

    bool isOpen() const;
    Result run(const QString &name);

private:
    Result findChanges(const QString &name);
    bool mayRemoveAll(const QString &name) const;
    quint64 countLost(const std::vector<quint32> &items) const;
    void keepItemsOfEmptyFolders();
    bool mayRemoveMissing(const QString &name) const;
    QHash<quint32, quint32> replacedFiles() const;
    Result apply();
    void save() const;
    Result followFiles(QHash<quint32, quint32> *newIDs) const;
    void tellWhatWasNotRead(const QString &name) const;

    const quint32 m_catalog;
    const CatalogedFolder m_folder;
    const std::shared_ptr<const ScanSource> m_source;
    const WatchedVolume m_volume;
    // Declared before m_before, so that the catalog is reserved before the snapshot is taken. It
    // is optional because run() gives it up before it applies the changes.
    std::optional<CatalogInUse> m_beingUpdated;
    const CatalogSnapshot m_before;
    FolderChanges m_changes;
};

// The catalog's settings exclude some folders. If they were updated here, an update of the whole catalog
// would empty them again.
bool FolderUpdate::isOpen() const
{
    if (m_folder.id == 0)
        return true;
    const ItemReader folder(m_before, m_folder.id);
    // The level in m_folder is that of the folder's contents, so the folder itself is one level
    // higher up.
    return m_source->opensFoldersAt(m_folder.level - 1)
        && !(folder.hasFlag(ItemFlag::Package) && m_source->settings.ignorePackageContents);
}

// People can stop this even if the server hangs. It then ends later, on its own thread, so it must own
// everything it uses.
Result FolderUpdate::findChanges(const QString &name)
{
    const auto changes = std::make_shared<FolderChanges>();
    // Members get names of their own here, because using a member directly would capture `this`,
    // which may be gone when an abandoned thread ends. `changes` is shared for the same reason.
    const auto find = [=, source = m_source, before = m_before, folder = m_folder](Progress &progress) {
        *changes = findFolderChanges(*source, before, folder, progress);
        return changes->result;
    };
    const int result = runJob({.title = name, .caption = Text::UpdatingFolder}, [&](Progress &progress) {
        progress.setIndeterminate(true);
        return runAbandonable(progress, find);
    });
    // ENOENT means that the compared folder itself wasn't found. Subfolders with errors are in
    // `unread` and don't fail the update.
    if (result)
        return result == ENOENT ? Result(VXFolderUpdater::FolderIsNotOnDisk) : Result(result);
    m_changes = std::move(*changes);
    // If the volume went away while its folders were read, the missing items would be an illusion,
    // so the changes aren't used.
    return m_volume.isStillThere() ? Result::Ok : Result::NoSuchVolume;
}

// A mount point without its disk looks the same as a folder that people emptied.
bool FolderUpdate::mayRemoveAll(const QString &name) const
{
    const std::span<const quint32> items = m_before.children(m_folder.id);
    // The binary search needs `gone` to be sorted, as it is when it comes from
    // findFolderChanges().
    const auto isGone = [this](quint32 item) { return std::ranges::binary_search(m_changes.gone, item); };
    // One added file, or one item directly in the folder that isn't gone, is enough to skip the
    // question.
    if (items.empty() || !m_changes.added.empty() || !std::ranges::all_of(items, isGone))
        return true;
    const QString found = Text::FolderIsEmpty(fileNameText(m_folder.path),
        PMRStringMakeGroupedNumberString(m_before.descendants(m_folder.id).size()));
    return confirm(Text::EmptyFolderQuestion(name), found + "\n\n" + Text::RemovedItemsLoseAnnotations(),
        Text::RemoveItems, Stakes::High);
}

// Counts those of the items that people would miss.
quint64 FolderUpdate::countLost(const std::vector<quint32> &items) const
{
    QSet<quint32> moved;
    for (const FollowedItem &item : m_changes.moved)
        moved.insert(item.id);
    const ValuedItems valued(m_before.data(), m_changes.inAlbums);
    const auto hasMoved = [&](quint32 item) { return moved.contains(item); };
    // An item isn't lost if it moved or lies in a folder that moved. Of 3 valued items, one of
    // them in a renamed folder, 2 count. Each ID must be one of m_before, because its record is
    // dereferenced.
    return quint64(std::ranges::count_if(items, [&](quint32 item) {
        return valued.contain(*m_before.data().record(item)) && !hasMoved(item)
            && std::ranges::none_of(m_before.ancestors(item), hasMoved);
    }));
}

void FolderUpdate::keepItemsOfEmptyFolders()
{
    QSet<quint32> kept;
    std::vector<quint32> emptied = m_changes.emptied;
    // Folders without valued items drop out here, so what was in them goes without a question.
    std::erase_if(emptied, [&](quint32 folder) { return countLost(m_before.descendants(folder)) == 0; });
    if (emptied.empty() || mayRemoveItemsIn(m_before, emptied))
        return;
    for (const quint32 folder : emptied) {
        for (const quint32 inside : m_before.descendants(folder))
            kept.insert(inside);
    }
    // Refusing doesn't stop the update. It only takes what was in these folders off the list of
    // items to remove.
    std::erase_if(m_changes.gone, [&](quint32 item) { return kept.contains(item); });
}

// Older copies of the disk lack what was added to this one since.
bool FolderUpdate::mayRemoveMissing(const QString &name) const
{
    std::vector<quint32> missing;
    // Unless the disk is an older copy, the list stays empty, `lost` is 0 and nobody is asked.
    for (const quint32 item : m_changes.areOfOlderDisk ? m_changes.gone : std::vector<quint32>()) {
        missing.push_back(item);
        std::ranges::copy(m_before.descendants(item), std::back_inserter(missing));
    }
    const quint64 lost = countLost(missing);
    const QString found =
        Text::SourceIsOlder(fileNameText(m_folder.path), PMRStringMakeGroupedNumberString(lost));
    return lost == 0
        || confirm(Text::RemoveMissingItemsQuestion(name),
            found + "\n\n" + Text::RemovingMissingLosesAnnotations(), Text::RemoveItems, Stakes::High);
}

// Files that may be in another catalog now, because new ones have taken their names.
QHash<quint32, quint32> FolderUpdate::replacedFiles() const
{
    const ItemData &before = m_before.data();
    QHash<quint32, quint32> replaced;
    for (const auto &[item, file, hasSamePicture] : m_changes.edited) {
        Identity now = Identity::of(file.record);
        // The file number comes with the values and not with the record, so it has to be added
        // before the two identities are compared.
        now.number = storedFileNumber(file.values.value(fileNumberField));
        if (areDifferentFiles(Identity::of(before, item), now))
            replaced.insert(item, item);
    }
    return replaced;
}

// Renamed and moved files keep their items, with everything that is known about them.
Result FolderUpdate::followFiles(QHash<quint32, quint32> *newIDs) const
{
    std::vector<std::pair<quint32, QByteArray>> names;
    QMap<quint32, quint32> folders;
    for (const FollowedItem &moved : m_changes.moved) {
        const ItemReader item(m_before, moved.id);
        // Compares the names as they are shown, so an item that was only moved isn't renamed as
        // well.
        if (m_before.shownName(QString::fromUtf8(moved.name)) != item.nameOnDisk())
            names.emplace_back(moved.id, moved.name);
        // A new folder has its ID only after apply() has added it, so this method must run after
        // that step.
        const quint32 folder =
            moved.newFolder < 0 ? moved.folder : m_changes.added[size_t(moved.newFolder)].record.id;
        // An item that was only renamed keeps its parent and needs no move.
        if (folder != item.parent())
            folders.insert(moved.id, folder);
    }
    // Renaming comes first, because `names` holds the IDs from before and a move may give items
    // new ones.
    if (const Result error = names.empty() ? Result() : dbCatItemFilesWereRenamed(m_catalog, names))
        return error;
    return folders.isEmpty() ? Result() : dbCatItemFilesWereMoved(m_catalog, folders, newIDs);
}

Result FolderUpdate::apply()
{
    constexpr size_t mostOneByOne = 5;
    // Up to 5 changes count as single ones; from 6 on they form a bulk change. Edited items aren't
    // in this sum.
    const BulkChange bulk(
        m_changes.added.size() + m_changes.moved.size() + m_changes.gone.size() > mostOneByOne);
    std::vector<AddedItem> &added = m_changes.added;
    // New items come first, because moved items may go into folders that are created here.
    if (const Result error = added.empty() ? Result() : dbCatItemAddItems(m_catalog, added))
        return error;
    // The steps below look up each item here, since a move may have changed its ID. An item that
    // isn't in the map keeps the one it had.
    QHash<quint32, quint32> newIDs;
    if (const Result error = followFiles(&newIDs))
        return error;
    for (const auto &[item, now, hasSamePicture] : m_changes.edited) {
        if (const Result error =
                VXMetadataUpdater::takeFindings(m_catalog, newIDs.value(item, item), now, hasSamePicture))
            return error;
    }
    for (const FollowedItem &moved : m_changes.moved) {
        if (moved.leftSidecars.isEmpty())
            continue;
        // Stores the new note first. If that fails, the known sidecars stay as they were;
        // otherwise they are emptied.
        const auto store = [&](ItemEditor &editor) {
            const int error = editor.setField(leftSidecarsField, moved.leftSidecars);
            return error
                ? error
                : editor.editDetails([](ItemDetails &details) { return details.setData(knownSidecars, {}); });
        };
        if (const Result error = editItem(m_catalog, newIDs.value(moved.id, moved.id), store))
            return error;
    }
    // These are the files that people chose to keep. If they agreed to the removal, run() has
    // emptied this list and added its items to `gone`.
    for (const quint32 item : m_changes.unclear) {
        if (const Result error = dbChangeCatItemDetailsData(m_catalog, newIDs.value(item, item),
                ItemDetail::Code(mustBeReadAgain), fileIsMissing.toByteArray()))
            return error;
    }
    // Removal comes last, when moved items have already left the folders that go. The new IDs may
    // break the sort order, so the binary search in mayRemoveAll() can't come after this.
    for (quint32 &item : m_changes.gone)
        item = newIDs.value(item, item);
    return m_changes.gone.empty() ? Result() : dbCatItemFilesAreMissing(m_catalog, m_changes.gone, false);
}

// Albums come first, so that a crash in between doesn't take moved files out of them; see Albums::saveNow().
void FolderUpdate::save() const
{
    const CatalogRef catalog = CatalogList::singleton().find(m_catalog);
    if (!catalog || !catalog->needsSave())
        return;
    ask<Albums>()->saveNow();
    saveBehindPanel(*catalog).ignore("the periodic save tries again, and tells people");
}

void FolderUpdate::tellWhatWasNotRead(const QString &name) const
{
    if (m_changes.unread.empty())
        return;
    QStringList paths;
    // The log gets each path with its error, the alert only the first ones: 12 unread paths give
    // 12 log entries, and an alert with the number 12, ten names and an ellipsis.
    for (const UnreadPath &unread : m_changes.unread) {
        paths << fileNameText(unread.path);
        TavForceLog(withReason(formatText("Error %i while trying to read %@", {unread.error, paths.last()}),
            fileResult(unread.error)));
    }
    displayMessageAndInformation(
        Text::PartsUnread(name, PMRStringMakeGroupedNumberString(quint64(paths.size()))),
        Text::UnreadPartsStay(firstNames(paths), tavLogFilePath()));
}

Result FolderUpdate::run(const QString &name)
{
    if (!isOpen())
        return VXFolderUpdater::FolderStaysClosed;
    // Until apply(), leaving early is simple, because the items in the catalog haven't been
    // changed.
    if (const Result error = findChanges(name))
        return error;
    if (!mayRemoveAll(name))
        return Result::Cancelled;
    // Comes before mayRemoveMissing(), so that items people just decided to keep aren't counted as
    // lost again.
    keepItemsOfEmptyFolders();
    if (!mayRemoveMissing(name))
        return Result::Cancelled;
    // Appending breaks the sort order of `gone`, so this must follow mayRemoveAll(). If people
    // refuse, the files stay in `unclear` and apply() marks them.
    if (!m_changes.unclear.empty() && mayRemoveUnclear(m_before, m_changes.unclear))
        std::ranges::copy(std::exchange(m_changes.unclear, {}), std::back_inserter(m_changes.gone));
    QHash<quint32, QString> movedFolders;
    for (const FollowedItem &moved : m_changes.moved)
        movedFolders.insert(moved.id, fileNameText(moved.path));
    // Must happen before apply(), while the catalog still has what it knew about the replaced
    // files. A failure is logged and doesn't stop the update.
    LostAndFound::singleton()
        .keep(m_catalog, {}, replacedFiles(), movedFolders)
        .logFailure("remembering replaced files"); // they keep their texts
    // Compares a fresh snapshot with the one from the start. If the items differ, the IDs in
    // m_changes may no longer fit, so nothing is applied.
    if (!sameItems(CatalogSnapshot(m_catalog).data(), m_before.data())) {
        tellCatalogHasChanged(dbGetCatalogString(m_catalog, CatalogString::Name));
        return Result::Cancelled;
    }
    m_beingUpdated.reset();
    // The names are gathered from the snapshot now, but shown only after the changes have been
    // saved.
    QStringList lostTexts;
    for (const auto &[item, now, hasSamePicture] : m_changes.edited) {
        const ItemReader before(m_before, item);
        if (knownTexts(before).follow(now.values.value(ItemField::Iptc)))
            lostTexts << before.name();
    }
    const Result error = apply();
    // Saving and giving back also happen after an error, because apply() may have finished some of
    // its steps before the one that failed.
    save();
    LostAndFound::singleton().giveBack(m_catalog, m_before.data().nextItemID());
    if (error)
        return error;
    UnseenProgress progress;
    moveLeftSidecars(m_catalog, progress);
    tellLostTexts(lostTexts);
    tellWhatWasNotRead(name);
    return Result::Ok;
}

catSettingsBlock settingsOf(quint32 catalog, const QString &top)
{
    catSettingsBlock settings;
    settings.sourcePath = top;
    // Must come before feGetVolumeInfo(), which needs the volume path that isn't set here
    // otherwise.
    getCatSettingsFromCatalog(catalog, settings);
    feGetVolumeInfo(settings.volumePath, &settings.volumeInfo);
    platform::fileId(fileSystemPath(top), &settings.sourceFile, true);
    return settings;
}

// A path through a link leads to a different folder.
bool isReachedWithoutLinks(QByteArray path, const QByteArray &top)
{
    if (path.isEmpty())
        return false;
    // Goes up from the folder and stops at `top`, which isn't checked itself. With the top
    // /Volumes/A, the path /Volumes/A/x/y is checked, then /Volumes/A/x. Only lengths are
    // compared, so `path` must begin with `top`.
    for (; path.size() > top.size(); path.truncate(path.lastIndexOf('/'))) {
        platform::FileId file;
        if (platform::fileId(path, &file) != 0 || !file.isFolder())
            return false;
    }
    return true;
}
}

Result VXFolderUpdater::updateFolder(const ItemRef &folder)
{
    const RealItem real(*folder);
    if (dbGetCatalogLocked(real.catID))
        return CatalogIsLocked;
    if (dbIsCatalogLockedForUpdate(real.catID))
        return Result::UpdateRunning;
    const QString volume = ask<Volumes>()->mountedPath(real.catID);
    // A volume that isn't mounted is no error yet, because volumeForUpdate() below can still
    // provide it. If it is mounted and lacks the folder, there is nothing to ask.
    if (!volume.isNull() && folderForUpdate(real.catID, volume).isNull())
        return FolderIsNotOnDisk;
    if (!askAbout({folder}, [&] { return !volumeForUpdate(real.catID, true).isNull(); }))
        return Result::Cancelled;

    // Looks up the mounted path again, because `volume` may be null from before the question.
    const QString top = folderForUpdate(real.catID, ask<Volumes>()->mountedPath(real.catID));
    CatalogedFolder found{.path = fileSystemPath(top)};
    if (real.isItem()) {
        found.id = real.catItemID;
        found.path = fileSystemPath(dbGetCatalogItemPath(real.catID, real.catItemID));
        // Level 1 is what lies directly in the top folder. A folder there has no ancestors, so its
        // contents are at level 2, and each ancestor adds one.
        found.level = quint32(CatalogSnapshot(real.catID).ancestors(real.catItemID).size()) + 2;
    }
    if (top.isNull() || !isReachedWithoutLinks(found.path, fileSystemPath(top)))
        return FolderIsNotOnDisk;
    return FolderUpdate(real.catID, found, settingsOf(real.catID, top)).run(folder->name());
}
