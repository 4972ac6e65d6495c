/*
 * Answers questions about catalog folders from the lists in memory and changes their label, name,
 * comment and icon. Statistics are gathered in two steps: each catalog is added while the folders
 * are walked, and the volumes follow at the end, when the whole set is known and repeated ones can
 * be skipped. The setters wait for a hanging server before they touch the disk. Those for label
 * and comment then read the information file again, edit the record and let lsSaveCatFolderInfos
 * write it, while a new name goes to lsRenameCatFolder.
 */
#include "catalog/library/folderdata.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/folderinformation.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/memorybudget.h"
#include "core/base/results.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "platform/files/hangingservers.h"

#include <QBuffer>
#include <cerrno>
#include <set>

namespace {

// An unknown folder gives a record with default values, so the getters built on this need no error
// path.
dbCatFolderRecord recordOf(quint32 folder)
{
    return CatalogFolders::singleton().find(folder).value_or(dbCatFolderRecord());
}

// For a whole volume, only the sizes of the volume and its free space are stored.
quint64 sizeOfContents(const Catalog &catalog)
{
    // Without a stored content size, the free space is taken off: a size of 1000 with 300 free
    // gives 700. The minimum keeps the unsigned result from wrapping, so 200 with 300 free gives
    // 0.
    const quint64 size = dbGetCatalogIntegerData(catalog.id(), CatalogNumber::UsedSize);
    const bool isStored = !catalog.field(CatalogField::ContentSize).isEmpty();
    return isStored ? size : size - std::min(size, catalog.block().mFreeSpaceOnVolume);
}

// Adds what counts once per catalog. Volume size and free space are left to addVolumes, because
// several catalogs may share a volume.
void addCatalog(const Catalog &catalog, CatFolderStatistics *sum)
{
    const dbmemCatBlock block = catalog.block();
    ++sum->catalogs;
    sum->files += block.mNumberOfFiles;
    sum->foldersInCatalogs += block.mNumberOfFolders;
    sum->catalogFileSizes += catalog.file().size;
    sum->loadedCatalogs += catalog.isLoaded();
    sum->loadedBytes += MemoryBudget::memoryOf(catalog);
    sum->usedSizes += sizeOfContents(catalog);
}

// Catalogs with the same key belong to the same volume. Memory cards of the same make have the same name and
// size, so a whole volume without disk ID and date counts on its own.
QByteArray volumeKey(const Catalog &catalog)
{
    const dbmemCatBlock block = catalog.block();
    const QByteArray diskID = catalog.field(CatalogField::DiskId);
    if (diskID.isEmpty() && block.mVolumeCreated == 0 && !(block.mMoreFlags & CatalogFlag::FolderCatalog))
        return QByteArray::number(catalog.id());
    const QByteArray nameAndDate =
        catalog.field(CatalogField::VolumeName) + '/' + QByteArray::number(block.mVolumeCreated);
    // With a disk ID the name plays no part, so a renamed volume keeps its key. Without one, the
    // name "Photos", the date 100 and the size 5000 give "Photos/100/5000".
    return (diskID.isEmpty() ? nameAndDate : diskID) + '/' + QByteArray::number(block.mSizeOfVolume);
}

// Counts each volume only once, with the values of its latest catalog.
void addVolumes(std::vector<CatalogRef> catalogs, CatFolderStatistics *sum)
{
    // Puts the latest catalog first, by the later of its two dates, because the loop below uses
    // the first one it meets for each key. If a volume had 50 free in a catalog of date 100 and 20
    // in one of date 200, 20 is counted.
    std::ranges::stable_sort(catalogs, std::greater(), [](const CatalogRef &catalog) {
        const dbmemCatBlock block = catalog->block();
        return std::max(block.mCatalogCreated, block.mCatalogUpdated);
    });
    std::set<QByteArray> counted;
    for (const CatalogRef &catalog : catalogs) {
        // The insertion fails for a key that is already in the set, which means that a newer
        // catalog of this volume was counted.
        if (!counted.insert(volumeKey(*catalog)).second)
            continue;
        sum->sizeOfVolumes += catalog->block().mSizeOfVolume;
        sum->freeSpace += catalog->block().mFreeSpaceOnVolume;
    }
}

// Calls `visit` for all subfolders at any depth.
template <typename Visitor>
void visitFoldersBelow(quint32 folder, Visitor visit)
{
    for (quint32 inside : CatalogFolders::singleton().inFolder(folder)) {
        visit(inside);
        visitFoldersBelow(inside, visit);
    }
}

// Returns the first match in the order of the list, so with equal names the earlier folder wins.
template <typename Test>
quint32 firstFolder(Test test)
{
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all()) {
        if (test(folder))
            return folder.id;
    }
    return noID;
}

// A missing file counts as removed. The first failure ends the loop and is returned. "Icon\r" is
// the file in which the Mac keeps a folder's own icon, and the carriage return is part of its
// name.
int removeIconFiles(const QString &folder)
{
    for (const char *name : {"Icon\r", "folder.png"}) {
        const QString path = folder + '/' + name;
        const int error = feFileExists(path) ? feDeleteFileAtPath(path) : Result::Ok;
        if (error)
            return error;
    }
    return Result::Ok;
}

// Only changes the list and tells the listeners, so the files must be written or removed before. A
// null image means that the folder has no icon.
void showIcon(quint32 folder, const QImage &icon)
{
    CatalogFolders::singleton().edit(folder, [&](dbCatFolderRecord &record) { record.icon = icon; });
    announce(Notify::CatalogDataChanged, dbGetCatFolderToken(folder));
}
}

int dbGetCatFolderStatistics(quint32 folder, CatFolderStatistics *statistics)
{
    std::vector<CatalogRef> catalogs;
    // Collects the catalogs as well as adding them, because the volumes can be compared only when
    // all are known.
    const auto addFolder = [&](quint32 id) {
        for (const CatalogRef &catalog : CatalogList::singleton().inFolder(id)) {
            addCatalog(*catalog, statistics);
            catalogs.push_back(catalog);
        }
    };
    addFolder(folder);
    // Only subfolders raise the number of folders. The folder that was asked about isn't counted.
    visitFoldersBelow(folder, [&](quint32 id) {
        ++statistics->folders;
        addFolder(id);
    });
    // One call for the whole tree, so a volume with catalogs in two subfolders counts once.
    // Nothing is remembered between calls: a second folder added to the same statistics counts a
    // shared volume again.
    addVolumes(std::move(catalogs), statistics);
    return Result::Ok;
}

// IDs without a catalog are skipped. If an ID is given twice, its files are added twice but its
// volume only once. The number of folders stays 0.
CatFolderStatistics statisticsOfCatalogs(const std::vector<quint32> &ids)
{
    CatFolderStatistics sums;
    std::vector<CatalogRef> catalogs;
    for (quint32 id : ids) {
        if (const CatalogRef catalog = CatalogList::singleton().find(id)) {
            addCatalog(*catalog, &sums);
            catalogs.push_back(catalog);
        }
    }
    addVolumes(std::move(catalogs), &sums);
    return sums;
}

QString dbGetCatalogFolderString(quint32 folder, FolderString::Code selector)
{
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    if (!record)
        return {};
    switch (selector) {
    case FolderString::Name:
        return record->name;
    case FolderString::LabelName:
        return prefGetLabelName(record->label);
    case FolderString::Comment:
        return unpackedFolderComment(record->comment);
    case FolderString::Catalogs:
        return QString::number(dbCountCatsInFolder(folder));
    case FolderString::Created:
        return PMRStringMakeDateTimeString(record->created, true, false);
    case FolderString::Modified:
        return PMRStringMakeDateTimeString(record->modified, true, false);
    default:
        return {};
    }
}

quint64 dbGetCatFolderIntegerData(quint32 folder, FolderNumber::Code selector)
{
    CatFolderStatistics statistics;
    // Walking the whole tree is costly, so it is done only for the two values that need it. For
    // the database folder the sums aren't gathered, and both values are 0.
    if (folder != 0 && (selector == FolderNumber::Items || selector == FolderNumber::FreeSpace))
        dbGetCatFolderStatistics(folder, &statistics);
    switch (selector) {
    case FolderNumber::Created:
        return recordOf(folder).created;
    case FolderNumber::Modified:
        return recordOf(folder).modified;
    case FolderNumber::Items:
        return statistics.files + statistics.foldersInCatalogs;
    case FolderNumber::FreeSpace:
        return statistics.freeSpace;
    default:
        return 0;
    }
}

int dbGetCatFolderLabel(quint32 folder)
{
    return recordOf(folder).label;
}

bool dbGetCatFolderLocked(quint32 folder)
{
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    // An unknown folder counts as locked, so that nobody tries to change it. The database folder
    // is never locked.
    return folder != 0 && (!record || record->locked);
}

QImage dbGetCatFolderIcon(quint32 folder)
{
    return recordOf(folder).icon;
}

std::vector<quint32> dbGetAllCatFoldersInFolder(quint32 folder)
{
    return CatalogFolders::singleton().inFolder(folder);
}

// Looks only at folders directly inside `parent`, while dbFindCatFolderByName takes a match at any
// depth.
quint32 dbGetCatFolderIDFromName(quint32 parent, const QString &name)
{
    return firstFolder(
        [&](const dbCatFolderRecord &folder) { return folder.parent == parent && folder.name == name; });
}

quint32 dbFindCatFolderByName(const QString &name)
{
    return firstFolder([&](const dbCatFolderRecord &folder) { return folder.name == name; });
}

// Compares the text of the paths exactly, so another spelling of the same place isn't found.
quint32 dbFindCatFolderFromFullPath(const QString &path)
{
    return firstFolder(
        [&](const dbCatFolderRecord &folder) { return lsGetCatFolderPath(folder.id) == path; });
}

quint32 dbCountCatsInFolder(quint32 folder)
{
    size_t count = CatalogList::singleton().inFolder(folder).size();
    visitFoldersBelow(folder, [&](quint32 id) { count += CatalogList::singleton().inFolder(id).size(); });
    return quint32(count);
}

quint32 dbCountFoldersInFolder(quint32 folder)
{
    quint32 count = 0;
    visitFoldersBelow(folder, [&](quint32) { ++count; });
    return count;
}

int dbGetCatFolderAmount(quint32 folder, quint32 *count, int mode)
{
    constexpr int withOpenFolders = 13;
    const std::vector<quint32> inside = CatalogFolders::singleton().inFolder(folder);
    *count = quint32(CatalogList::singleton().inFolder(folder).size() + inside.size());
    // With 2 catalogs and 3 subfolders, the count is 5. If one subfolder is expanded and has 4
    // catalogs, mode 13 gives 9. An `infoExtraByte` of 0 stands for expanded, and a closed
    // subfolder ends the descent.
    for (quint32 id : inside) {
        quint32 more = 0;
        if (mode == withOpenFolders && recordOf(id).infoExtraByte == 0)
            dbGetCatFolderAmount(id, &more, mode);
        *count += more;
    }
    return Result::Ok;
}

quint32 dbCreateCatFolder(quint32 parent, const QString &name)
{
    const quint32 id = lsCreateNewCatalogFolder(parent, name);
    // 0 would mean the database folder here, so a failure is turned into the value that the
    // searches use for nothing found.
    return id ? id : noID;
}

// Call this before reading the information. If the server began to hang before it is saved, the old label
// would return.
static bool mayChangeInformation(quint32 folder)
{
    const QString path = lsGetCatFolderPath(folder);
    return awaitHangingServer(path) && platform::mayChange(fileSystemPath(path));
}

Result dbSetCatFolderLabel(quint32 folder, int label)
{
    if (!mayChangeInformation(folder))
        return ETIMEDOUT;
    // Must come before the record is read. Others may have changed the label in the file, and the
    // comparison below needs the current one.
    syncCheckFolderInfoFile(folder);
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    if (!record)
        return Result::NotFound;
    // A locked folder is passed over without an error here, whereas the setters for name and
    // comment return Failed.
    if (record->locked || record->label == label)
        return Result::Ok;
    CatalogFolders::singleton().edit(folder, [label](dbCatFolderRecord &record) {
        record.label = qint16(label);
        // Without this, lsSaveCatFolderInfos would return at once and write nothing.
        record.infoSaved = false;
    });
    // A failure is only logged and the caller still gets Ok. If writing was refused, the record
    // has its old label again. After other errors lsSaveFolderInfos tries later.
    lsSaveCatFolderInfos(folder).logFailure("saving the label of a catalog folder");
    return Result::Ok;
}

Result dbSetCatalogFolderName(quint32 folder, const QString &name)
{
    if (!awaitCatFolder(folder))
        return ETIMEDOUT;
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    if (!record)
        return Result::UnknownFolder;
    if (record->locked)
        return Result::Failed;
    return record->name == name ? Result::Ok : lsRenameCatFolder(folder, name);
}

Result dbSetCatalogFolderComment(quint32 folder, const QString &comment)
{
    if (!mayChangeInformation(folder))
        return ETIMEDOUT;
    syncCheckFolderInfoFile(folder);
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    if (!record)
        return Result::UnknownFolder;
    if (record->locked)
        return Result::Failed;
    // Unlike the label, the comment isn't compared with the old one, so even an equal comment is
    // written again.
    CatalogFolders::singleton().edit(folder, [&](dbCatFolderRecord &record) {
        record.comment = packedFolderComment(comment);
        record.infoSaved = false;
    });
    // Here the caller learns whether the file was written.
    return lsSaveCatFolderInfos(folder);
}

Result dbSetCatalogFolderIcon(quint32 folder, const QImage &icon)
{
    if (!awaitCatFolder(folder))
        return ETIMEDOUT;
    const QString path = lsGetCatFolderPath(folder);
    if (path.isEmpty())
        return Result::FileNotFound;
    // The picture is encoded in memory first, so if that fails, the old icon files are still
    // untouched.
    QBuffer png;
    png.open(QBuffer::WriteOnly);
    if (!icon.save(&png, "PNG"))
        return Result::Failed;
    // Remove the old icon only after the new one was written.
    int error = feSaveFileItself(path + "/folder.png", png.data(), true);
    if (!error && feFileExists(path + "/Icon\r"))
        error = feDeleteFileAtPath(path + "/Icon\r");
    if (!error)
        showIcon(folder, icon);
    return error;
}

Result dbDeleteCatalogFolderIcon(quint32 folder)
{
    if (!awaitCatFolder(folder))
        return ETIMEDOUT;
    // Trusts the list: if it has no icon for the folder, the disk isn't searched for icon files.
    if (recordOf(folder).icon.isNull())
        return Result::Ok;
    const QString path = lsGetCatFolderPath(folder);
    if (path.isEmpty())
        return Result::FileNotFound;
    const int error = removeIconFiles(path);
    if (!error)
        showIcon(folder, {});
    return error;
}
