#include "catalog/database/foldersync.h"

#include "catalog/database/catalogidentity.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/folderinformation.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"

#include <QDateTime>
#include <cerrno>
#include <map>
#include <set>

static CatalogFolders &folders()
{
    return CatalogFolders::singleton();
}

static QString entryNameOf(const dbCatFolderRecord &folder)
{
    return folder.isAlias ? folder.aliasFileName : folder.name;
}

// File dates can be as coarse as 2 seconds, so two changes within that time can have the same date.
static constexpr qint64 longestTick = 2'000'000'000;

static qint64 nowInNanoseconds()
{
    return QDateTime::currentMSecsSinceEpoch() * 1'000'000;
}

static bool mayHaveChangedSince(qint64 moment, const platform::FileId &file)
{
    return file.modified >= moment - longestTick && file.modified <= nowInNanoseconds() + longestTick;
}

// Folders are read one after the other, so we can miss a file that is being moved between them. A catalog
// with unsaved edits or a running update counts as deleted only if no folder has changed while we looked.
// `dates` are the folders' dates at that time, because the server's clock may differ from ours.
static bool unsavedMayBeOnItsWay(const std::map<quint32, qint64> &dates, qint64 began)
{
    const auto isMissed = [](const CatalogRef &catalog) {
        return (catalog->needsSave() || lsCatalogIsBusy(catalog->id(), CatalogUse::Update))
            && isCatalogFileGone(*catalog);
    };
    const auto hasStirred = [began](const auto &folder) {
        platform::FileId file;
        return platform::fileId(fileSystemPath(lsGetCatFolderPath(folder.first)), &file, true) == 0
            && (file.modified != folder.second || mayHaveChangedSince(began, file));
    };
    return std::ranges::any_of(CatalogList::singleton().all(), isMissed)
        && std::ranges::any_of(dates, hasStirred);
}

size_t FolderSync::run(quint32 folder, UnreadCatalogs *damaged)
{
    if (placeOf(0) == FolderPlace::Away || (folder != 0 && !folders().find(folder)))
        return 0;
    FolderPlace place = placeOf(folder);
    if (place == FolderPlace::Gone) {
        const bool sure = followMoves();
        place = placeOf(folder);
        if (sure && place == FolderPlace::Gone)
            lsRemoveCatFolderData(folder);
    }
    FolderSync sync(folder);
    sync.m_damaged = damaged;
    if (place != FolderPlace::There || !sync.hasChanged() || !sync.list())
        return 0;
    sync.takeIn();
    // A file that is missing here may have moved to a folder that we haven't checked yet.
    if (!sync.m_catalogs.isEmpty() || !sync.m_folders.isEmpty()) {
        if (followMoves())
            sync.removeMissing();
        else
            sync.m_lookAgain = true;
    }
    sync.rememberVisit();
    SideFile::removeAbandoned(sync.m_path, sync.m_items);
    return sync.m_items.size();
}

bool FolderSync::hasNews(quint32 folder)
{
    const FolderPlace place = placeOf(0) == FolderPlace::Away ? FolderPlace::Away : placeOf(folder);
    const bool isNews =
        place == FolderPlace::Gone || (place == FolderPlace::There && FolderSync(folder).hasChanged());
    // This may come from the share's cache. Make sure that the server responds, because the main thread would
    // wait for it.
    if (isNews)
        platform::awaitAnswerOf(fileSystemPath(CatalogFolders::singleton().databasePath()));
    return isNews;
}

bool FolderSync::followMoves()
{
    const qint64 began = nowInNanoseconds();
    std::vector<quint32> left = {0};
    for (const dbCatFolderRecord &folder : folders().all())
        left.push_back(folder.id);
    std::map<quint32, qint64> dates;
    bool sure = true;
    const auto look = [&](quint32 id) {
        if (placeOf(id) != FolderPlace::There)
            return false;
        FolderSync sync(id);
        dates[id] = sync.m_file.modified;
        if (sync.hasChanged() && sync.list())
            sync.takeIn();
        sure = sure && !sync.m_lookAgain;
        return true;
    };
    // A moved folder can be read only after it was found, so repeat this for the rest.
    while (std::erase_if(left, look) > 0) { }
    return sure && !unsavedMayBeOnItsWay(dates, began);
}

FolderSync::FolderSync(quint32 folder)
    : m_folder(folder)
    , m_path(lsGetCatFolderPath(folder))
{
    platform::fileId(fileSystemPath(m_path), &m_file, true);
}

// Every save changes the folder's date, because it creates a file beside the catalog.
bool FolderSync::hasChanged() const
{
    const std::optional<dbCatFolderRecord> known = folders().find(m_folder);
    return !known || known->file.modified != m_file.modified || known->needsSync
        || known->locked == feCanWrite(m_path)
        || known->infoFileDate != feGetFileModificationDate(m_path + '/' + FolderInformation::fileName());
}

bool FolderSync::list()
{
    // Do this before reading the folder, so that files added to the lists in the meantime aren't missed in
    // it.
    for (const CatalogRef &catalog : CatalogList::singleton().inFolder(m_folder)) {
        if (catalog->file().inode != 0) // otherwise, it hasn't been saved yet
            m_catalogs.insert(lsGetCatFileNameCFString(catalog->id()), catalog);
    }
    for (quint32 id : folders().inFolder(m_folder)) {
        if (const std::optional<dbCatFolderRecord> folder = folders().find(id))
            m_folders.insert(entryNameOf(*folder), id);
    }
    return platform::listFolder(fileSystemPath(m_path), &m_items) == 0;
}

// After a folder has changed, shares may show its old contents for a while.
static bool mayShowOldFiles(const platform::FileId &folder)
{
    constexpr qint64 longestMemory = 60'000'000'000;
    const bool isOnDisk = folder.device >> 32;
    return !isOnDisk && std::abs(nowInNanoseconds() - folder.modified) < longestMemory;
}

void FolderSync::rememberVisit() const
{
    const bool sawEverything = platform::mayAskFor(fileSystemPath(m_path));
    folders().edit(m_folder, [&](dbCatFolderRecord &folder) {
        if (!sawEverything) {
            folder.needsSync = true;
            return;
        }
        folder.file = m_file;
        folder.locked = !feCanWrite(m_path);
        folder.modified = feGetFileModificationDate(m_path);
        folder.needsSync = m_lookAgain || m_sawHalfAFile || mayShowOldFiles(m_file)
            || mayHaveChangedSince(nowInNanoseconds(), m_file);
    });
}

static QString withoutSpelling(const QString &name)
{
    return name.normalized(QString::NormalizationForm_C).toCaseFolded();
}

// On many shares, case doesn't matter, so the old name still leads to a file whose spelling somebody has
// changed. We would take it for a second catalog, and people would delete one of the two.
void FolderSync::followSpellings()
{
    std::set<QString> unknown, listed;
    for (const platform::FolderItem &item : m_items) {
        const QString name = entryName(item);
        listed.insert(name);
        if (!m_catalogs.contains(name) && !m_folders.contains(name))
            unknown.insert(name);
    }
    for (const QString &known : m_catalogs.uniqueKeys() + m_folders.keys()) {
        platform::FileId file;
        if (listed.contains(known) || platform::fileId(fileSystemPath(m_path + '/' + known), &file) != 0)
            continue;
        const auto isThis = [&](const QString &name) {
            return withoutSpelling(name) == withoutSpelling(known);
        };
        if (const auto name = std::ranges::find_if(unknown, isThis); name != unknown.end())
            respell(known, *name);
    }
}

void FolderSync::respell(const QString &oldName, const QString &name)
{
    for (const CatalogRef &catalog : m_catalogs.values(oldName)) {
        catalog->setPlace(m_folder, name, QString::fromUtf8(catalog->field(CatalogField::FullPath)));
        m_catalogs.insert(name, catalog);
    }
    m_catalogs.remove(oldName);
    if (const quint32 id = m_folders.take(oldName)) {
        folders().edit(id,
            [&](dbCatFolderRecord &folder) { (folder.isAlias ? folder.aliasFileName : folder.name) = name; });
        m_folders.insert(name, id);
        announce(Notify::ItemRenamed, dbGetCatFolderToken(id));
    }
}

void FolderSync::takeIn()
{
    followSpellings();
    for (const platform::FolderItem &item : m_items) {
        const QString name = entryName(item);
        if (name.isNull())
            explainUnreadableName(m_path, item);
        if (name.isNull() || isDatabaseInformation(name))
            continue;
        if (item.file.isFolder())
            item.isLink ? takeInLinkedFolder(name) : takeInFolder(name, item.file);
        else if (!item.file.isRegular())
            keep(name); // a link whose target is away, or something we can't read
        else if (FolderInformation::isFileName(name))
            syncCheckFolderInfoFile(m_folder, name);
        else if (isIconFile(name))
            takeInIcon();
        else
            takeInFile(name, item);
    }
}

void FolderSync::keep(const QString &name)
{
    m_catalogs.remove(name);
    m_folders.remove(name);
}

// Returns the known folder that was moved here: it's the same directory, and its old place is empty.
static std::optional<dbCatFolderRecord> syncFindCatalogFolder(const platform::FileId &file)
{
    for (const dbCatFolderRecord &folder : folders().all()) {
        if (!folder.isAlias && isSameFolder(folder.file, file) && placeOf(folder.id) == FolderPlace::Gone)
            return folder;
    }
    return {};
}

void FolderSync::takeInNewFolder(quint32 id)
{
    announce(Notify::ItemAdded, dbGetCatFolderToken(id));
    FolderSync sync(id);
    if (sync.list())
        sync.takeIn();
    m_lookAgain = m_lookAgain || sync.m_lookAgain;
}

void FolderSync::takeInFolder(const QString &name, const platform::FileId &file)
{
    if (m_folders.remove(name))
        return;
    if (const std::optional<dbCatFolderRecord> moved = syncFindCatalogFolder(file)) {
        if (moved->parent == m_folder)
            m_folders.remove(moved->name);
        folders().edit(moved->id, [&](dbCatFolderRecord &folder) {
            folder.name = name;
            folder.parent = m_folder;
        });
        announce(moved->parent == m_folder ? Notify::ItemRenamed : Notify::ItemMoved,
            dbGetCatFolderToken(moved->id));
        return;
    }
    const quint32 id = folders().add(describeFolder(m_path + '/' + name, m_folder, file));
    takeInNewFolder(id);
}

void FolderSync::takeInLinkedFolder(const QString &name)
{
    const std::optional<dbCatFolderRecord> found = describeLinkedFolder(m_path + '/' + name, m_folder);
    if (const quint32 known = m_folders.take(name)) {
        if (!found || lsGetCatFolderPath(known) == found->aliasTarget)
            return;
        const std::optional<dbCatFolderRecord> before = folders().find(known);
        // The folder was moved, and the link was changed to follow it.
        if (before && isSameFolder(before->file, found->file)) {
            folders().edit(known, [&](dbCatFolderRecord &folder) {
                folder.name = found->name;
                folder.aliasTarget = found->aliasTarget;
            });
            announce(Notify::ItemRenamed, dbGetCatFolderToken(known));
            return;
        }
        lsRemoveCatFolderData(known); // somebody has changed the link to another folder
    }
    // Don't list a folder twice: a link to one of its parent folders would never end.
    const auto isShown = [&](const dbCatFolderRecord &folder) { return folder.file.sameFile(found->file); };
    const std::vector<dbCatFolderRecord> all = folders().all();
    if (!found || folders().databaseFile().sameFile(found->file)
        || std::any_of(all.begin(), all.end(), isShown))
        return;
    const quint32 id = folders().add(*found);
    takeInNewFolder(id);
}

void FolderSync::takeInIcon() const
{
    const std::optional<dbCatFolderRecord> folder = folders().find(m_folder);
    const QImage icon = folder && folder->icon.isNull() ? readFolderIcon(m_path) : QImage();
    if (icon.isNull())
        return;
    folders().edit(m_folder, [&](dbCatFolderRecord &record) { record.icon = icon; });
    announce(Notify::CatalogDataChanged, dbGetCatFolderToken(m_folder));
}

// If somebody removes a link, the catalog behind it stays on disk but no longer belongs to the database.
static bool hasLostItsLink(const Catalog &catalog)
{
    platform::FileId link;
    const QString path = lsGetCatalogPathMayReturnAliasFile(catalog.id());
    return !catalog.field(CatalogField::FullPath).isEmpty() && !path.isNull()
        && platform::fileId(fileSystemPath(path), &link) == ENOENT
        && placeOf(catalog.block().mCatFolderID) == FolderPlace::There;
}

void FolderSync::removeMissing()
{
    for (const auto &[name, catalog] : m_catalogs.asKeyValueRange()) {
        // It may have been found in another folder a moment ago and then moved again.
        const bool wasFound =
            catalog->block().mCatFolderID != m_folder || lsGetCatFileNameCFString(catalog->id()) != name;
        if (wasFound)
            continue;
        bool isGone = isCatalogFileGone(*catalog);
        if (!isGone && hasLostItsLink(*catalog)) {
            const Result saved = CatalogStorage::save(*catalog);
            saved.logFailure("saving a catalog whose link was removed");
            isGone = saved == Result::Ok;
            m_lookAgain = m_lookAgain || !isGone; // keep it until its edits are saved
        }
        if (isGone && killCatalog(catalog->id(), false))
            CatalogStorage::reportUnsavedEdits(*catalog);
    }
    for (quint32 id : m_folders) {
        const std::optional<dbCatFolderRecord> folder = folders().find(id);
        platform::FileId entry;
        const bool isGone = folder && folder->parent == m_folder
            && platform::fileId(fileSystemPath(m_path + '/' + entryNameOf(*folder)), &entry) == ENOENT;
        if (isGone && placeOf(m_folder) == FolderPlace::There)
            lsRemoveCatFolderData(id);
    }
}
