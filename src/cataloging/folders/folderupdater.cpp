#include "cataloging/folders/folderupdater.h"

#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/folders/candidates.h"
#include "cataloging/folders/emptiedfolders.h"
#include "cataloging/folders/firstnames.h"
#include "cataloging/folders/folderchanges.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/folders/formeritems.h"
#include "cataloging/folders/missingitems.h"
#include "cataloging/folders/valueditems.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/volumes/watchedvolume.h"
#include "core/base/bulkchange.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/text/textformats.h"

#include <QFileInfo>
#include <QSet>

namespace {
quint64 captureDate(const CatalogSnapshot &catalog, quint32 item) // with seconds; 0 if unknown
{
    return ItemReader(catalog, item).details().number(ItemDetail::CaptureDate);
}

// Compares a folder of a catalog with the disk. Nobody else can change the catalog until this is done.
class FolderUpdate {
public:
    FolderUpdate(quint32 catalog, const CatalogedFolder &folder, const catSettingsBlock &settings)
        : m_catalog(catalog)
        , m_folder(folder)
        , m_source(std::make_shared<const ScanSource>(settings))
        , m_volume(settings)
        , m_beingUpdated(std::in_place, CatalogList::singleton().find(catalog), CatalogUse::Update)
        , m_before(catalog)
        , m_mark(UpdateMark::of(m_before.catalog()->contents()))
        , m_missing(catalog, m_before.data())
    {
    }

    bool isOpen() const;
    Result run(const QString &name);

private:
    Result findChanges(const QString &name);
    bool mayRemoveAll(const QString &name) const;
    void keepItemsOfEmptyFolders(
        std::vector<quint32> &missing, const std::function<bool(quint32 item)> &isFound);
    void compareDoubtfulFiles();
    std::vector<ChangedFile> changedToCompare() const;
    Result addChangedFiles();
    Result store();
    Result followFiles();
    void readNewFiles();
    std::vector<quint32> photosThatLeft() const;
    Result settle(const QString &name);
    Result apply(const QString &name);
    void tellWhatWasNotRead(const QString &name) const;

    const quint32 m_catalog;
    const CatalogedFolder m_folder;
    const std::shared_ptr<const ScanSource> m_source;
    const WatchedVolume m_volume;
    std::optional<CatalogInUse> m_beingUpdated;
    const CatalogSnapshot m_before;
    const UpdateMark m_mark;
    FolderChanges m_changes;
    std::vector<quint32> m_unread; // files that may hold what the catalog doesn't know yet
    MissingItems m_missing;
    bool m_wasStopped = false; // before all new files were read
    QObject m_observer;
};

// The catalog's settings exclude some folders. If they were updated here, an update of the whole catalog
// would empty them again.
bool FolderUpdate::isOpen() const
{
    if (m_folder.id == 0)
        return true;
    const ItemReader folder(m_before, m_folder.id);
    return m_source->opensFoldersAt(m_folder.level - 1)
        && !(folder.hasFlag(ItemFlag::Package) && m_source->settings.ignorePackageContents);
}

Result FolderUpdate::findChanges(const QString &name)
{
    const int result = runJob({.title = name, .caption = Text::UpdatingFolder}, [this](Progress &progress) {
        progress.setIndeterminate(true);
        const auto found = std::make_shared<FolderChanges>();
        const auto inAlbums = [catalog = m_catalog] {
            QSet<quint32> items;
            RunLoop::onMain(
                [&] {
                    const QList<quint32> keys = ask<Albums>()->albumsByItem(catalog).keys();
                    items = {keys.begin(), keys.end()};
                },
                true);
            return items;
        };
        const auto find = [=, source = m_source, before = m_before, folder = m_folder](Progress &seen) {
            *found = findFolderChanges(*source, before, folder, inAlbums, seen);
            return found->result;
        };
        const int error = runAbandonable(progress, find);
        if (!error)
            m_changes = std::move(*found);
        return error;
    });
    if (result == ENOENT)
        return VXFolderUpdater::FolderIsNotOnDisk;
    return result || m_volume.isStillThere() ? result : int(Result::NoSuchVolume);
}

// A mount point without its disk looks the same as a folder that people emptied.
bool FolderUpdate::mayRemoveAll(const QString &name) const
{
    const std::span<const quint32> items = m_before.children(m_folder.id);
    if (items.empty() || m_changes.added.size() > m_changes.elsewhere.size()
        || !std::ranges::equal(m_changes.gone, items))
        return true;
    const QString found = Text::FolderIsEmpty(fileNameText(m_folder.path),
        PMRStringMakeGroupedNumberString(m_before.descendants(m_folder.id).size()));
    return confirm(Text::EmptyFolderQuestion(name), found + "\n\n" + Text::RemovedItemsLoseAnnotations(),
        Text::RemoveItems, Stakes::High);
}

// Takes the items that people want to keep out of `missing`.
void FolderUpdate::keepItemsOfEmptyFolders(
    std::vector<quint32> &missing, const std::function<bool(quint32 item)> &isFound)
{
    const CatalogSnapshot catalog(m_catalog);
    const auto isLost = [&](quint32 item) {
        return isAnnotated(*catalog.data().record(item)) && !isFound(item);
    };
    std::vector<quint32> emptied;
    for (const quint32 former : m_changes.emptied) {
        const quint32 folder = m_missing.newIDs.value(former, former);
        if (std::ranges::any_of(catalog.descendants(folder), isLost))
            emptied.push_back(folder);
    }
    if (emptied.empty() || mayRemoveItemsIn(catalog, emptied))
        return;
    QSet<quint32> kept;
    for (const quint32 folder : emptied) {
        for (const quint32 inside : catalog.descendants(folder))
            kept.insert(inside);
    }
    std::erase_if(missing, [&](quint32 item) { return kept.contains(item) && !isFound(item); });
}

// Adds files once more whose former items are doubtful.
void FolderUpdate::compareDoubtfulFiles()
{
    std::erase_if(m_changes.moved, [&](const FollowedItem &moved) {
        if (!moved.isDoubtful)
            return false;
        AddedItem &file = m_changes.added.emplace_back();
        file.record = *m_before.data().record(moved.id);
        file.record.flags = 0;
        file.record.parent = moved.folder;
        file.newFolder = moved.newFolder;
        file.values.insert(ItemField::Name, moved.name);
        m_changes.gone.push_back(moved.id);
        return true;
    });
}

// Returns the changed files that may be missing ones. If nothing is missing, a changed file matters only if a
// new one is what it was.
std::vector<ChangedFile> FolderUpdate::changedToCompare() const
{
    std::vector<ChangedFile> files = m_changes.changed;
    if (m_changes.isMissingSome && files.size() <= mostCompared)
        return files;
    using Content = std::pair<quint64, TMTime>;
    const auto contentOf = [](const ItemRecord &item) { return Content(item.size(), item.modified); };
    const CatalogSnapshot catalog(m_catalog);
    QSet<Content> missing, added;
    QSet<quint64> dates;
    for (const quint32 item : m_changes.gone)
        missing.insert(contentOf(*catalog.data().record(item)));
    for (const quint32 item : m_missing.added) {
        added.insert(contentOf(*catalog.data().record(item)));
        dates.insert(captureDate(catalog, item));
    }
    dates.remove(0);
    std::erase_if(files, [&](const ChangedFile &file) {
        const quint32 item = m_missing.newIDs.value(file.item, file.item);
        return !missing.contains(contentOf(file.now)) && !dates.contains(captureDate(catalog, item))
            && !added.contains(contentOf(*catalog.data().record(item)));
    });
    return files;
}

// Adds changed files once more. They count as new until settle() has compared them all.
Result FolderUpdate::addChangedFiles()
{
    std::vector<AddedItem> added;
    std::vector<quint32> items;
    for (const ChangedFile &changed : changedToCompare()) {
        AddedItem &file = added.emplace_back();
        file.record = changed.now;
        file.record.parent = m_missing.newIDs.value(changed.now.parent, changed.now.parent);
        const QString name = ItemReader(m_before, changed.item).nameOnDisk();
        file.values.insert(ItemField::Name, m_before.storedName(name).toUtf8());
        items.push_back(m_missing.newIDs.value(changed.item, changed.item));
    }
    m_unread.clear();
    if (const Result error = added.empty() ? Result() : dbCatItemAddItems(m_catalog, added))
        return error;
    for (size_t i = 0; i < added.size(); ++i) {
        m_unread.push_back(added[i].record.id);
        m_missing.changed.insert(items[i], added[i].record.id);
        m_changes.gone.push_back(items[i]);
    }
    std::ranges::copy(m_unread, std::back_inserter(m_missing.added));
    return Result::Ok;
}

// Renamed and moved files keep their items, with everything that is known about them.
Result FolderUpdate::followFiles()
{
    std::vector<std::pair<quint32, QByteArray>> names;
    QMap<quint32, quint32> folders;
    for (const FollowedItem &moved : m_changes.moved) {
        const ItemReader item(m_before, moved.id);
        const QString before = item.nameOnDisk(), now = m_before.shownName(QString::fromUtf8(moved.name));
        if (now != before)
            names.emplace_back(moved.id, moved.name);
        if (QFileInfo(now).suffix().compare(QFileInfo(before).suffix(), Qt::CaseInsensitive) != 0)
            m_unread.push_back(moved.id); // may have been "photo.jpg.part"
        const quint32 folder =
            moved.newFolder < 0 ? moved.folder : m_changes.added[size_t(moved.newFolder)].record.id;
        if (folder != item.parent())
            folders.insert(moved.id, folder);
    }
    if (const Result error = names.empty() ? Result() : dbCatItemFilesWereRenamed(m_catalog, names))
        return error;
    QHash<quint32, quint32> newIDs;
    if (const Result error =
            folders.isEmpty() ? Result() : dbCatItemFilesWereMoved(m_catalog, folders, &newIDs))
        return error;
    for (std::vector<quint32> *items : {&m_changes.gone, &m_unread, &m_missing.added, &m_missing.elsewhere}) {
        for (quint32 &item : *items)
            item = newIDs.value(item, item);
    }
    m_missing.newIDs = newIDs;
    return Result::Ok;
}

Result FolderUpdate::store()
{
    if (!m_changes.added.empty()) {
        if (const Result error = dbCatItemAddItems(m_catalog, m_changes.added))
            return error;
    }
    for (const AddedItem &added : m_changes.added)
        m_missing.added.push_back(added.record.id);
    for (const qsizetype added : m_changes.elsewhere)
        m_missing.elsewhere.push_back(m_missing.added[size_t(added)]);
    m_unread = m_missing.added;
    if (const Result error = followFiles())
        return error;
    if (m_changes.isUnclear || m_changes.gone.empty())
        return Result::Ok;
    return dbCatItemFilesAreGone(m_catalog, m_changes.gone);
}

// Files that can't be read now, or that are skipped because people stopped this, are read in the next update
// of the whole catalog.
void FolderUpdate::readNewFiles()
{
    ItemList files;
    {
        const ManyItemReads reads;
        for (const quint32 id : m_unread) {
            const ItemRef item = VextalItem::itemWithCatItem(m_catalog, id);
            if (VXMetadataUpdater::canReadAgain(*item)
                && !m_source->database.dbSettingsIgnoreMetadataFileName(item->name()))
                files << item;
        }
    }
    runOnFiles(files,
        {.title = Text::UpdatingFolder,
            .operation = Text::ToReadNewFile,
            .notification = Notify::MetadataChanged,
            .stopped = [this] { m_wasStopped = true; }},
        [this](VextalItem &item, const QString &path) {
            struct Reading {
                quint64 thumbnailSize = 0;
                std::function<Result()> store;
            };
            const auto reading = std::make_shared<Reading>();
            const quint32 id = RealItem(item).catItemID;
            return FileWork{.change =
                                [=, this] {
                                    reading->store = VXMetadataUpdater::readAgain(
                                        m_catalog, id, path, true, &reading->thumbnailSize);
                                },
                .finish =
                    [=, this] {
                        const Result error = reading->store();
                        error.logFailure("reading a new file");
                        if (!error)
                            m_missing.thumbnailSizes.insert(id, reading->thumbnailSize);
                        return int(Result::Ok);
                    }};
        });
}

// People may have edited photos of other folders and moved them here. Then the new photo has the same capture
// date, and the old file is no longer there.
std::vector<quint32> FolderUpdate::photosThatLeft() const
{
    const CatalogSnapshot catalog(m_catalog);
    QSet<quint64> dates;
    for (const quint32 item : m_missing.added) {
        if (!isAnnotated(*catalog.data().record(item)))
            dates.insert(captureDate(catalog, item));
    }
    dates.remove(0);
    if (dates.isEmpty())
        return {};
    QSet<quint32> inAlbums, others(m_missing.added.begin(), m_missing.added.end());
    for (const quint32 item : m_changes.inAlbums)
        inAlbums.insert(m_missing.newIDs.value(item, item));
    for (const quint32 item : m_missing.missing)
        others.insert(item);
    std::vector<quint32> left;
    memWalkDynArray(catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (!item.isFolder() && (isAnnotated(item) || inAlbums.contains(item.id)) && !others.contains(item.id)
            && dates.contains(captureDate(catalog, item.id)) && hasLeft(*m_source, catalog, item.id))
            left.push_back(item.id);
        return true;
    });
    return left;
}

// If some files could not be read, nobody knows yet which of them are missing ones. So these stay until the
// next update.
Result FolderUpdate::settle(const QString &name)
{
    if (UpdateMark::of(m_before.catalog()->contents()) != m_mark)
        return Result::Cancelled; // the IDs belong to other items now
    const bool isUnclear = m_changes.isUnclear, wasAllRead = !m_wasStopped && m_volume.isStillThere();
    if (isUnclear && !wasAllRead) {
        const Result error = m_missing.takeBack();
        return error ? error : Result(m_wasStopped ? Result::Cancelled : Result::NoSuchVolume);
    }
    if (!wasAllRead || (!isUnclear && m_missing.thumbnailSizes.isEmpty()))
        return Result::Ok;
    if (isUnclear)
        m_missing.missing = m_changes.gone;
    const int error = runJob({.title = name, .caption = Text::UpdatingFolder}, [&](Progress &progress) {
        progress.setIndeterminate(true);
        m_missing.left = photosThatLeft();
        if (!m_missing.missing.empty() || !m_missing.left.empty())
            m_missing.findHeirs();
        return int(Result::Ok);
    });
    if (error)
        return error;
    if (isUnclear)
        keepItemsOfEmptyFolders(m_missing.missing, [this](quint32 item) { return m_missing.hasHeir(item); });
    return m_missing.settle();
}

void FolderUpdate::tellWhatWasNotRead(const QString &name) const
{
    if (m_changes.unread.empty())
        return;
    QStringList paths;
    for (const FolderChanges::Unread &unread : m_changes.unread) {
        paths << fileNameText(unread.path);
        TavForceLog(formatText("Error %i while trying to read %@", {unread.error, paths.last()}));
    }
    displayMessageAndInformation(
        Text::PartsUnread(name, PMRStringMakeGroupedNumberString(quint64(paths.size()))),
        Text::UnreadPartsStay(firstNames(paths), tavLogFilePath()));
}

Result FolderUpdate::apply(const QString &name)
{
    constexpr size_t mostOneByOne = 5;
    if (m_changes.isUnclear) {
        compareDoubtfulFiles();
        // The catalog is saved next. With the new files in it, a later update could not tell what they were.
        Notifications::center().observe(Notify::Quitting, &m_observer, [this] {
            m_wasStopped = true;
            m_missing.takeBack().logFailure("undoing an unfinished update of a folder");
        });
    }
    {
        const size_t count = m_changes.added.size() + m_changes.moved.size() + m_changes.gone.size();
        const BulkChange bulk(count > mostOneByOne);
        if (const Result error = store())
            return error;
    }
    readNewFiles();
    if (m_changes.isUnclear && !m_wasStopped) {
        if (const Result error = addChangedFiles())
            return error;
        readNewFiles();
    }
    return settle(name);
}

Result FolderUpdate::run(const QString &name)
{
    if (!isOpen())
        return VXFolderUpdater::FolderStaysClosed;
    if (const Result error = findChanges(name))
        return error;
    if (!mayRemoveAll(name))
        return Result::Cancelled;
    if (!m_changes.isUnclear) {
        QSet<quint32> moved;
        for (const FollowedItem &item : m_changes.moved)
            moved.insert(item.id);
        keepItemsOfEmptyFolders(m_changes.gone, [&](quint32 item) { return moved.contains(item); });
    }
    if (!sameItems(CatalogSnapshot(m_catalog).data(), m_before.data())) {
        tellCatalogHasChanged(dbGetCatalogString(m_catalog, CatalogString::Name));
        return Result::Cancelled;
    }
    m_beingUpdated.reset();
    if (const Result error = apply(name))
        return error;
    tellWhatWasNotRead(name);
    return Result::Ok;
}

catSettingsBlock settingsOf(quint32 catalog, const QString &top)
{
    catSettingsBlock settings;
    settings.sourcePath = top;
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
    if (!volume.isNull() && folderForUpdate(real.catID, volume).isNull())
        return FolderIsNotOnDisk;
    if (!askAbout({folder}, [&] { return ask<Volumes>()->volumeIsCertain(real.catID, true); }))
        return Result::Cancelled;

    const QString top = folderForUpdate(real.catID, ask<Volumes>()->mountedPath(real.catID));
    CatalogedFolder found{.path = fileSystemPath(top)};
    if (real.isItem()) {
        found.id = real.catItemID;
        found.path = fileSystemPath(dbGetCatalogItemPath(real.catID, real.catItemID));
        found.level = quint32(CatalogSnapshot(real.catID).ancestors(real.catItemID).size()) + 2;
    }
    if (top.isNull() || !isReachedWithoutLinks(found.path, fileSystemPath(top)))
        return FolderIsNotOnDisk;
    return FolderUpdate(real.catID, found, settingsOf(real.catID, top)).run(folder->name());
}
