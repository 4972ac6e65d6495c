/*
 * Walks the database folder depth first and collects folder records, catalog files and links, then
 * opens the collected files on several threads. Folders and files are remembered by device and
 * inode or by index, and everything stays in the members until fillLists() hands it to the shared
 * lists. Only the IDs are taken from those lists during the scan. Call performScanFolder() first,
 * and fillLists() only if it returned true, because a stop leaves the members partly filled.
 */
#include "catalog/database/databasescan.h"

#include "catalog/database/unlistedcatalogs.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/folderinformation.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"

#include <cerrno>
#include <thread>

static constexpr size_t noRecord = size_t(-1); // for the database folder, which has no record

DatabaseScan::DatabaseScan(const QString &databaseFolder)
    : m_databaseFolder(databaseFolder)
    , m_unread(databaseFolder)
{
}

bool DatabaseScan::performScanFolder(const std::atomic<bool> &stop)
{
    m_stop = &stop;
    platform::FileId database;
    platform::fileId(fileSystemPath(m_databaseFolder), &database, true);
    // Marks the database folder itself as visited, so that a link back to it isn't listed as one
    // of its own subfolders.
    isNew(database);
    lsScanOneCatalogFolder(m_databaseFolder, 0, noRecord);
    followLinks();
    readCatalogs();
    return !stop;
}

void DatabaseScan::fillLists() const
{
    // A folder's record is added to m_folders before anything inside it is scanned, so each parent
    // reaches the list before its children and before the catalogs.
    for (const dbCatFolderRecord &folder : m_folders)
        CatalogFolders::singleton().add(folder);
    for (const CatalogRef &catalog : m_catalogs)
        CatalogList::singleton().add(catalog);
    for (const File &file : m_files) {
        if (file.isBeingSaved)
            awaitUnlistedCatalog(file.path, file.folder);
    }
}

// `record` is an index into m_folders and not a reference, because the recursion appends to that
// vector and may move its elements.
void DatabaseScan::lsScanOneCatalogFolder(const QString &path, quint32 id, size_t record)
{
    std::vector<platform::FolderItem> items;
    if (*m_stop)
        return;
    if (const int error = platform::listFolder(fileSystemPath(path), &items)) {
        // Many disks have a folder that only root can open.
        if (error != ENOENT && !(error == EACCES && path.endsWith("/lost+found")))
            m_unread.add(path, fileResult(error));
        return;
    }
    // Subfolders are entered only after the whole listing has been handled. With subfolders A and
    // B, both get their records and IDs before anything inside A does.
    std::vector<size_t> inside;
    for (const platform::FolderItem &item : items) {
        const QString name = entryName(item);
        const QString itemPath = path + '/' + name;
        if (name.isNull() || isDatabaseInformation(name))
            continue;
        if (item.file.isFolder() && item.isLink) {
            m_links.push_back({itemPath, id});
        } else if (item.file.isFolder()) {
            if (isNew(item.file))
                inside.push_back(add(describeFolder(itemPath, id, item.file)));
        } else if (FolderInformation::isFileName(name)) {
            if (record != noRecord)
                takeFolderInformation(path, name, &m_folders[record]);
        } else if (isIconFile(name)) {
            if (record != noRecord)
                m_folders[record].icon = readFolderIcon(path);
        } else if (item.isLink && item.file.isRegular()) {
            // Keeps the real path for reading and the link's name for showing; readCatalog() puts
            // both into the catalog's place.
            m_files.push_back({feRealPath(itemPath), id, item.file, name});
        } else if (item.file.isRegular()) {
            m_files.push_back({itemPath, id, item.file, {}});
        }
    }
    for (size_t folder : inside)
        lsScanOneCatalogFolder(path + '/' + m_folders[folder].name, m_folders[folder].id, folder);
}

// Links come last, so that a folder that can also be reached without a link is listed at its real place.
// Links to a parent folder are ignored, because they would never end.
void DatabaseScan::followLinks()
{
    for (size_t i = 0; i < m_links.size() && !*m_stop; ++i) { // this may add more links
        const std::optional<dbCatFolderRecord> folder =
            describeLinkedFolder(m_links[i].path, m_links[i].folder);
        if (!folder || !isNew(folder->file))
            continue;
        const size_t added = add(*folder);
        // Scans at the link's target, so the paths of everything inside begin with the target and
        // not with the link.
        lsScanOneCatalogFolder(folder->aliasTarget, m_folders[added].id, added);
    }
}

size_t DatabaseScan::add(dbCatFolderRecord folder)
{
    folder.id = CatalogFolders::singleton().takeNextID();
    m_folders.push_back(std::move(folder));
    return m_folders.size() - 1;
}

// Asking also marks the folder, so a second call for the same one returns false. The device is
// part of the key because inode numbers are unique only within one file system.
bool DatabaseScan::isNew(const platform::FileId &folder)
{
    return m_visited.insert({folder.device, folder.inode}).second;
}

void DatabaseScan::readCatalogs()
{
    // IDs are given out before the threads start, so they don't depend on which thread finishes
    // first.
    for (File &file : m_files)
        file.catalogID = CatalogList::singleton().takeNextID(); // sorted by name
    std::vector<CatalogRef> catalogs(m_files.size());
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        // The counter hands out each index once, so no two threads work on the same File or write
        // to the same slot.
        for (size_t i = next++; i < m_files.size() && !*m_stop; i = next++)
            catalogs[i] = readCatalog(m_files[i]);
    };
    // Servers can answer many requests at the same time.
    const unsigned count = std::clamp(std::thread::hardware_concurrency(), 4u, 16u);
    std::vector<std::jthread> threads;
    // Starts at 1 because this thread works too: with 3 files, at most two more threads are
    // started.
    for (unsigned i = 1; i < count && i < m_files.size(); ++i)
        threads.emplace_back(work);
    work();
    // Destroying the threads waits for them to end, so this must happen before the results are
    // read. Slots are still null where a file failed or the scan was stopped.
    threads.clear();
    std::copy_if(catalogs.begin(), catalogs.end(), std::back_inserter(m_catalogs),
        [](const CatalogRef &catalog) { return catalog != nullptr; });
}

CatalogRef DatabaseScan::readCatalog(File &file)
{
    CatalogRef catalog;
    const int error = CatalogStorage::openPossible(file.path, file.id, file.folder, &catalog, file.catalogID);
    if (error) {
        if (error == Result::Failed)
            explainMacAlias(file.path);
        file.isBeingSaved = error == Result::Busy;
        // A busy file isn't reported as unread, because fillLists() passes it on to be awaited. A
        // file that is too short is reported in the same way as a damaged one.
        if (!file.isBeingSaved && CatalogStorage::isUnreadCatalog(file.path, error))
            m_unread.add(file.path,
                error == Result::FileTooShort || isDamage(error) ? int(Result::DamagedChain) : error);
        return nullptr;
    }
    if (!file.linkName.isNull())
        catalog->setPlace(file.folder, file.linkName, file.path);
    return catalog;
}
