/*
 * Saves the folder and catalog lists to a single file and restores them from it. To write,
 * ofLists() takes a snapshot and encode() lays it out as a header, the database path, records of
 * fixed size and two chains of fields with variable length. To read, decode() checks and unpacks
 * the bytes, and fillLists() replaces the lists, which stay as they are if decode() fails.
 * encode() and decode() must agree on every byte, so change them together.
 */
#include "catalog/database/quicklaunchcache.h"

#include "catalog/database/cachedrecords.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/desktop/workspace.h"
#include "core/files/fileengine.h"

#include <QDir>
#include <QHash>
#include <QStandardPaths>

namespace {
constexpr quint32 magic = 0x6D36514C;
// decode() rejects any other number, so change it whenever the layout changes. Otherwise, old
// files would be read with the new layout.
constexpr quint32 version = 9200;
// The sum of what encode() writes before the path: four 32-bit numbers (16 bytes) and six 64-bit
// numbers (48 bytes).
constexpr quint64 headerSize = 64;
// ID, length and code, with 4 bytes each.
constexpr quint64 fieldHeadSize = 12;

namespace FolderField {
// These numbers are stored in the file, so they must not be renumbered without a new version.
enum : quint32 { Name = 1, AliasTarget = 2, AliasFileName = 3, Comment = 4 };
}

// The length counts only the value, so a name of 5 bytes takes 12 + 5 = 17 bytes. There is no
// padding between fields.
void writeField(ByteWriter &writer, quint32 id, quint32 code, const QByteArray &value)
{
    writer.u32(id).u32(quint32(value.size())).u32(code).bytes(value);
}

// Fields follow the order of the catalogs, which takeFields() relies on when it matches them with
// the records again.
QByteArray encodeFields(const std::vector<QuickLaunchCache::CachedCatalog> &catalogs)
{
    ByteWriter writer;
    for (const auto &catalog : catalogs) {
        const CatalogFields &fields = catalog.fields;
        for (auto field = fields.begin(); field != fields.end(); ++field)
            writeField(writer, catalog.header.block.mCatID, field.key(), *field);
    }
    return writer.result();
}

QByteArray encodeFields(const std::vector<dbCatFolderRecord> &folders)
{
    ByteWriter writer;
    for (const dbCatFolderRecord &folder : folders) {
        // The name is written for every folder, because decode() rejects a cache that has a folder
        // without one.
        writeField(writer, folder.id, FolderField::Name, folder.name.toUtf8());
        if (folder.isAlias)
            writeField(writer, folder.id, FolderField::AliasFileName, folder.aliasFileName.toUtf8());
        if (!folder.comment.isEmpty())
            writeField(writer, folder.id, FolderField::Comment, folder.comment);
    }
    return writer.result();
}

// Calls `visit` with the ID, code and bytes of every field. Returns false if the chain is damaged.
template <typename Visitor>
bool readFields(QByteArrayView chain, Visitor visit)
{
    ByteReader reader(chain);
    // Stops when no complete head fits any more. If 1 to 11 bytes are left over, atEnd() is false
    // and the chain counts as damaged.
    while (quint64(reader.left()) >= fieldHeadSize) {
        const quint32 id = reader.u32();
        const quint32 length = reader.u32();
        const quint32 code = reader.u32();
        const QByteArrayView value = reader.take(length);
        // A length that goes past the end makes the reader fail, and this is checked first, so
        // `visit` gets only complete values.
        if (!reader.ok() || !visit(id, code, value.toByteArray()))
            return false;
    }
    return reader.atEnd();
}

void takeFolderField(dbCatFolderRecord &folder, quint32 code, const QByteArray &value)
{
    switch (code) {
    case FolderField::Name:
        folder.name = QString::fromUtf8(value);
        break;
    case FolderField::AliasFileName:
        folder.aliasFileName = QString::fromUtf8(value);
        break;
    case FolderField::Comment:
        folder.comment = folder.commentInFile = value;
        break;
    default: // ignore the stored target of a link, which may have moved since then
        break;
    }
}

// Records and fields are both sorted by ID, so the next field belongs to the same record or to a later one.
template <typename Record, typename IdOf, typename Take>
bool takeFields(QByteArrayView chain, std::vector<Record> &records, IdOf idOf, Take take)
{
    // Stays where it is between fields, so a single pass over the records is enough for the whole
    // chain.
    auto record = records.begin();
    return readFields(chain, [&](quint32 id, quint32 code, const QByteArray &value) {
        // Records without fields are skipped. With records 3 and 7, a field for 5 stops at 7 and
        // is refused, and so is a field for 3 that comes after one for 7.
        while (record != records.end() && idOf(*record) < id)
            ++record;
        if (record == records.end() || idOf(*record) != id)
            return false;
        take(*record, code, value);
        return true;
    });
}
}

QString QuickLaunchCache::path()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation)
        + "/de.kestrovel.tavrolind.quicklaunch.cache";
}

QuickLaunchCache QuickLaunchCache::ofLists()
{
    QuickLaunchCache cache;
    // readQuickLaunchCache() converts its path in the same way, because decode() compares the two
    // as plain strings.
    cache.databasePath = VXWorkspace::localPath(CatalogFolders::singleton().databasePath());
    cache.folders = CatalogFolders::singleton().all();
    cache.nextFolderID = CatalogFolders::singleton().nextID();
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        CatalogHeader header = CatalogStorage::header(*catalog);
        header.block = catalog->block();
        cache.catalogs.push_back({header, catalog->fields(), catalog->file()});
    }
    cache.nextCatalogID = CatalogList::singleton().nextID();
    return cache;
}

QByteArray QuickLaunchCache::encode() const
{
    const QByteArray path = databasePath.toUtf8();
    const QByteArray folderFields = encodeFields(folders);
    const QByteArray catalogFields = encodeFields(catalogs);
    // The total goes into the header, so it has to be known before anything is written. With a
    // path of 20 bytes and empty lists, it is 64 + 20 = 84.
    const quint64 size = headerSize + path.size() + folders.size() * CachedRecord::folderSize
        + catalogs.size() * CachedRecord::catalogSize + folderFields.size() + catalogFields.size();
    ByteWriter writer;
    writer.u32(magic).u32(version).u64(catalogs.size()).u64(folders.size());
    // Both IDs are stored one higher, and decode() subtracts it again.
    writer.u32(nextCatalogID + 1).u32(nextFolderID + 1).u64(path.size());
    writer.u64(folderFields.size()).u64(catalogFields.size()).u64(size).bytes(path);
    for (const dbCatFolderRecord &folder : folders)
        CachedRecord::write(writer, folder);
    for (const CachedCatalog &catalog : catalogs)
        CachedRecord::write(writer, catalog);
    // The catalog fields come first here, although the header gives the size of the folder fields
    // first. The records are the other way round: folders come first, but the header starts with
    // the number of catalogs.
    return writer.bytes(catalogFields).bytes(folderFields).result();
}

// Fills `cache` step by step, so its contents may be used only if this returns Ok. Missing means
// that the file belongs to another database, and Failed that it can't be used at all.
int QuickLaunchCache::decode(QByteArrayView bytes, const QString &databasePath, QuickLaunchCache *cache)
{
    ByteReader reader(bytes);
    // If the first number is wrong, the second isn't read and all later values are shifted. That
    // does no harm, because nothing is done with them before `isCache` is checked below.
    const bool isCache = reader.u32() == magic && reader.u32() == version;
    const quint64 catalogCount = reader.u64();
    const quint64 folderCount = reader.u64();
    cache->nextCatalogID = reader.u32() - 1;
    cache->nextFolderID = reader.u32() - 1;
    const quint64 pathSize = reader.u64();
    const quint64 folderFieldsSize = reader.u64();
    const quint64 catalogFieldsSize = reader.u64();
    if (!isCache || reader.u64() != quint64(bytes.size()))
        return Result::Failed;
    cache->databasePath = QString::fromUtf8(reader.take(pathSize));
    // If the path itself couldn't be read, this isn't called a wrong path. The reader stays
    // failed, and the result is Failed at the end.
    if (reader.ok() && cache->databasePath != databasePath) {
        TavLog("wrong database path in QuickLaunch Cache file");
        return Result::Missing;
    }

    // If the file has fewer records than it says, the reader fails and the loop ends.
    for (quint64 i = 0; i < folderCount && reader.ok(); ++i)
        cache->folders.push_back(CachedRecord::readFolder(reader));
    for (quint64 i = 0; i < catalogCount && reader.ok(); ++i)
        cache->catalogs.push_back(CachedRecord::readCatalog(reader));
    const QByteArrayView catalogFields = reader.take(catalogFieldsSize);
    const QByteArrayView folderFields = reader.take(folderFieldsSize);
    // The fields are matched only after all records were read and no bytes are left over, because
    // takeFields() needs the complete records.
    const bool complete = reader.ok() && reader.atEnd()
        && takeFields(
            catalogFields, cache->catalogs, [](const auto &catalog) { return catalog.header.block.mCatID; },
            [](auto &catalog, quint32 code, const auto &value) { catalog.fields.insert(code, value); })
        && takeFields(
            folderFields, cache->folders, [](const auto &folder) { return folder.id; }, takeFolderField);
    const auto hasName = [](const CachedCatalog &catalog) {
        // value() returns an empty array for a field that isn't there, so a missing name is
        // refused like an empty one. A cache without any records passes.
        return !catalog.fields.value(CatalogField::Name).isEmpty();
    };
    const bool named = std::all_of(cache->catalogs.begin(), cache->catalogs.end(), hasName)
        && std::none_of(cache->folders.begin(), cache->folders.end(),
            [](const dbCatFolderRecord &folder) { return folder.name.isEmpty(); });
    return complete && named ? int(Result::Ok) : int(Result::Failed);
}

void QuickLaunchCache::fillLists() const
{
    CatalogFolders &folderList = CatalogFolders::singleton();
    CatalogList &catalogList = CatalogList::singleton();
    folderList.clear();
    catalogList.clear();
    for (const dbCatFolderRecord &folder : folders)
        folderList.add(folder);
    // The next ID is restored on its own, because the records don't tell it if the newest folder
    // has been removed.
    folderList.setNextID(nextFolderID);

    // Device numbers can change with every start, but a folder and its files are on the same device.
    QHash<quint32, quint64> devices;
    // Asks the file system once for each folder and remembers the answer, even if the question
    // fails, so that many catalogs in one folder don't repeat it.
    const auto deviceOf = [&](quint32 folder) {
        const auto known = devices.constFind(folder);
        if (known != devices.constEnd())
            return *known;
        platform::FileId file;
        platform::fileId(fileSystemPath(lsGetCatFolderPath(folder)), &file, true);
        return *devices.insert(folder, file.device);
    };
    // This needs a second loop, because the path of a parent can be found only when the folders
    // are in the list. The device is looked up in the capture, so before edit() is called and not
    // during the edit.
    for (const dbCatFolderRecord &folder : folders) {
        folderList.edit(
            folder.id, [&, device = deviceOf(folder.parent)](auto &record) { record.file.device = device; });
    }
    for (const CachedCatalog &catalog : catalogs) {
        platform::FileId file = catalog.file;
        // isSameState() and similar comparisons are given this record later, so it must have
        // today's device and not the stored one.
        file.device = deviceOf(catalog.header.block.mCatFolderID);
        catalogList.add(CatalogStorage::restore(catalog.header, catalog.fields, file));
    }
    catalogList.setNextID(nextCatalogID);
}

Result writeQuickLaunchCache()
{
    const QString path = QuickLaunchCache::path();
    feMakeFolder(path.first(path.lastIndexOf('/'))).ignore("saving tells why");
    return feSaveFile(path, QuickLaunchCache::ofLists().encode());
}

int readQuickLaunchCache()
{
    // This is 4 GiB. The 1 is converted first, because shifting a 32-bit number by 32 is
    // undefined.
    constexpr quint64 largest = quint64(1) << 32;
    QByteArray bytes;
    if (const int error = feLoadFile(QuickLaunchCache::path(), &bytes, largest))
        return error;
    QuickLaunchCache cache;
    // CatalogFolders must already know the database path at this point, since the cache is
    // accepted only for that database.
    const QString database = VXWorkspace::localPath(CatalogFolders::singleton().databasePath());
    const int error = QuickLaunchCache::decode(bytes, database, &cache);
    if (!error)
        cache.fillLists();
    return error;
}

void removeQuickLaunchCacheFile()
{
    feDeleteFileAtPath(QuickLaunchCache::path()).ignore("usually, there is none");
}
