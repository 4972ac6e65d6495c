/*
 * Reads a catalog file into a StoredCatalog and later tells whether the file on disk is still that
 * one. The header comes first, and its section sizes locate the catalog's own fields, the items,
 * the names and the data blocks. The fields are read before the items, because a wrong size found
 * there corrects the header that the later steps use. The file's state, its header bytes and its
 * last bytes are kept, and the checks before a save compare them with the disk.
 */
#include "catalog/fileformat/storedcatalog.h"

#include "catalog/contents/blockzone.h"
#include "catalog/fileformat/itemsections.h"
#include "catalog/fileformat/sidefile.h"
#include "core/base/bytes.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"

#include <cerrno>
#include <utility>

namespace {
// Returns fewer bytes than `length` if fewer were read, and none if reading fails. Callers notice
// both only by comparing sizes or contents.
QByteArray readSome(int file, quint64 offset, quint64 length)
{
    QByteArray bytes(qsizetype(length), Qt::Uninitialized);
    quint64 done = 0;
    if (feReadFromFile(file, offset, length, bytes.data(), &done) != 0)
        return {};
    bytes.truncate(qsizetype(done));
    return bytes;
}

QByteArray readSaveMark(int file, const CatalogHeader &header)
{
    return readSome(file, header.fileSize() - saveMarkSize, saveMarkSize);
}

// If the catalog was restored from an earlier run, `stored` has only the file's state, not its bytes.
bool holdsTheSame(int file, const StoredCatalog &stored)
{
    // A failed read gives no bytes, so it counts as a difference from a stored header.
    return readSome(file, 0, quint64(stored.headerBytes.size())) == stored.headerBytes
        && (stored.saveMark.isEmpty() || readSaveMark(file, stored.header) == stored.saveMark);
}

std::optional<CatalogFields> readFieldsAt(int file, quint64 offset, const CatalogHeader &header)
{
    const QByteArray chain = readSome(file, offset, header.mSizeOfCatExtras);
    if (chain.size() != qsizetype(header.mSizeOfCatExtras))
        return {};
    // The flag counts only in catalogs that aren't 64-bit.
    const bool bigEndian =
        !header.block.mCatalogIs64 && (header.block.mMoreFlags & CatalogFlag::BigEndianExtras);
    return decodeCatalogFields(chain, bigEndian);
}

// If a file was cut off, its last bytes can be anything.
bool areWholeFields(const CatalogFields &fields, const CatalogHeader &header)
{
    // Encoding the decoded fields again must give exactly the size in the header. If the header
    // says 120 bytes but only 96 bytes of fields could be decoded, the rest was something else.
    return (fields.contains(CatalogField::Name) || fields.contains(CatalogField::FileName))
        && encodeCatalogFields(fields, false).size() == qsizetype(header.mSizeOfCatExtras);
}

// The catalog's own fields are at the end of the file. If they aren't where the sizes of the sections say,
// one of these sizes is wrong. Then everything between the items and these fields is treated as the
// data-block zone.
int lsReadTamblorCatExtras(int file, const QString &path, StoredCatalog *stored)
{
    CatalogHeader &header = stored->header;
    const quint64 size = stored->file.size;
    // The order matters: the sizes are unsigned, so `size - header.zoneStart()` would wrap around
    // if the zone started behind the end of the file. The last condition limits how much memory
    // readFieldsAt() allocates.
    if (header.zoneStart() > size || header.mSizeOfCatExtras > size - header.zoneStart()
        || header.mSizeOfCatExtras > CatalogHeader::largestFields)
        return Result::DamagedChain;
    std::optional<CatalogFields> fields;
    if (header.extrasStart() <= size && header.mSizeOfCatExtras <= size - header.extrasStart())
        fields = readFieldsAt(file, header.extrasStart(), header);
    if (!fields) {
        TavLog(formatText("lsReadTamblorCatExtras possible damaged catalog file at %@", {path}));
        // Makes the fields end with the file. With 1000 bytes, a zone that starts at 600 and 100
        // bytes of fields, the zone gets 300 bytes. The first check ensures that this can't be
        // negative.
        header.mSizeOfBLOBZone = size - header.mSizeOfCatExtras - header.zoneStart();
        fields = readFieldsAt(file, header.extrasStart(), header);
        // This position is only a guess, so the fields must pass a stricter test than those found
        // where the header said.
        if (!fields || !areWholeFields(*fields, header))
            return Result::DamagedChain;
    }
    stored->contents.fields = *fields;
    stored->contents.fields.remove(saveNumberField);
    stored->saveMark = readSaveMark(file, header);
    return Result::Ok;
}

// Damaged blocks are only logged, so the catalog still opens with its items and names.
int readBlocks(int file, const QString &path, StoredCatalog *stored)
{
    const CatalogHeader &header = stored->header;
    BLOBReaderRef &blocks = stored->contents.data.blocks;
    if (header.mSizeOfBLOBZone > 0
        && BlockZone::dbBlockIndexLoad(file, header.zoneStart(), header.extrasStart(), &blocks) != 0)
        TavLog(formatText("catalog file has damaged data blocks: %@", {path}));
    return Result::Ok;
}

int readItems(int file, const QString &path, StoredCatalog *stored)
{
    CatalogHeader &header = stored->header;
    ItemData &data = stored->contents.data;
    // The sections get a pointer to the header in `stored`, so what they correct there is also
    // seen by readBlocks().
    ItemSections sections(file, &header);
    int error = sections.readItems(&data.items);
    if (!error)
        error = sections.readNames(&data.fields);
    if (error)
        return error;
    stored->itemsAsInMemory = sections.itemsAsInFile;
    stored->namesAsInMemory = sections.namesAsInFile;
    // Keeps the flag if the header has already set it.
    stored->repaired = stored->repaired || sections.repaired;
    stored->contents.itemsLoaded = true;
    stored->contents.readHighestUsedID();
    return readBlocks(file, path, stored);
}

int readOpenFile(int file, const QString &path, bool withItems, StoredCatalog *stored)
{
    if (const int error = platform::fileId(file, &stored->file))
        return error;
    // Whether the header has the older, shorter form is known only after decoding, so the longer
    // size is read first. The surplus is cut off below, so that holdsTheSame() compares nothing
    // but the header.
    stored->headerBytes = readSome(file, 0, CatalogHeader::currentSize);
    const std::optional<CatalogHeader> header = CatalogHeader::decode(stored->headerBytes);
    if (!header)
        return Result::Failed;
    stored->header = *header;
    stored->headerBytes.truncate(
        header->block.mCatalogIs64 ? CatalogHeader::currentSize : CatalogHeader::olderSize);
    stored->repaired = header->zoneSizeMoved;
    int error = lsReadTamblorCatExtras(file, path, stored);
    if (!error && withItems)
        error = readItems(file, path, stored);
    else if (!error)
        error = ItemSections(file, &stored->header).settleByteOrder();
    // Copied last, because the steps above may change the header. It's also copied after an error,
    // because readStoredCatalog() needs the status to recognize a newer version.
    stored->contents.block = stored->header.block;
    stored->contents.block.mRealContentSize =
        ByteReader(stored->contents.fields.value(CatalogField::ContentSize)).u64();
    return error;
}

}

bool isDamage(int result)
{
    return result == Result::Failed || result == Result::DamagedChain || result == Result::BadPosition;
}

bool isWriteProtected(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    return platform::isLocked(bytes) || platform::isLocked(platform::folderOf(bytes));
}

bool isSameCatalog(const CatalogContents &a, const CatalogContents &b)
{
    const QByteArray uuidOfA = a.fields.value(CatalogField::Uuid);
    const QByteArray uuidOfB = b.fields.value(CatalogField::Uuid);
    // If only one of them has a UUID, the creation dates decide.
    if (!uuidOfA.isEmpty() && !uuidOfB.isEmpty())
        return uuidOfA.compare(uuidOfB, Qt::CaseInsensitive) == 0;
    // Old catalogs get a UUID only when it's first needed. Their creation dates are stored in minutes.
    return convMacTime2TamblorTime(a.block.mCatalogCreated)
        == convMacTime2TamblorTime(b.block.mCatalogCreated);
}

// Also false if the file's state can't be read.
bool isUnchanged(const QString &path, const platform::FileId &file)
{
    platform::FileId now;
    return platform::currentFileId(fileSystemPath(path), &now) == 0 && isSameState(now, file);
}

bool isAsStored(const QString &path, const StoredCatalog &stored)
{
    int file;
    platform::FileId now;
    if (platform::openRegularFile(fileSystemPath(path), false, &file) != 0)
        return false;
    // Asks the open file, not the path, so the state and the bytes belong to the same file even if
    // another one takes its place meanwhile. The bytes are read only if the state is equal.
    const bool isSame =
        platform::fileId(file, &now) == 0 && isSameState(now, stored.file) && holdsTheSame(file, stored);
    feCloseFile(file);
    return isSame;
}

bool isSameState(const platform::FileId &a, const platform::FileId &b)
{
    return a.sameFile(b) && a.size == b.size && a.modified == b.modified;
}

// Starts by emptying `stored`, so nothing from an earlier read is left after a failure.
int readStoredCatalog(const QString &path, bool withItems, StoredCatalog *stored)
{
    *stored = StoredCatalog();
    int file;
    int error = feOpenExistingFilePath(path, &file, false);
    if (error) {
        // After a timeout, the file isn't looked for again. Other errors are returned as they are
        // only if the file exists; otherwise, it counts as not found.
        const bool mayExist = error == ETIMEDOUT || (error != ENOENT && feFileExists(path));
        return mayExist ? error : int(Result::FileNotFound);
    }
    error = readOpenFile(file, path, withItems, stored);
    feCloseFile(file);
    // Refers to the copy in `contents`, so the header keeps the status that is in the file.
    CatalogStatus &status = stored->contents.block.mCatalogStatus;
    if (status == CatalogStatus::Writable && isWriteProtected(path))
        status = CatalogStatus::Locked;
    // What looks like damage in a catalog from a newer version may just be unknown to this one.
    return status == CatalogStatus::NewerVersion && isDamage(error) ? int(Result::NewerVersion) : error;
}

Result openStoredCatalog(const QString &path, const StoredCatalog &stored, int *file)
{
    int error = platform::openRegularFile(fileSystemPath(path), true, file, false);
    if (error == EOPNOTSUPP)
        error = platform::openRegularFile(fileSystemPath(path), false, file, false);
    if (error)
        return error == EINVAL || error == ELOOP ? int(Result::FileNotFound) : savingResult(error);
    platform::FileId id;
    // Unlike isAsStored(), this doesn't compare size and date, only the file's identity and its
    // bytes.
    if (platform::fileId(*file, &id) == 0 && id.sameFile(stored.file) && holdsTheSame(*file, stored))
        return Result::Ok;
    // Leaves -1 behind, so that the caller can't use or close the closed file again.
    feCloseFile(std::exchange(*file, -1));
    return Result::Busy;
}

int readSettledCatalog(const QString &path, bool withItems, StoredCatalog *stored)
{
    if (const int error = SideFile::settle(path))
        return error;
    const int error = readStoredCatalog(path, withItems, stored);
    // Somebody may have started or finished a save while the file was being read, so settle and
    // compare once more. If it did change, Result::Busy replaces even a reading error, because
    // damage seen in the middle of a change proves nothing.
    const bool isSettled = !stored->exists() || (SideFile::settle(path) == 0 && isAsStored(path, *stored));
    return isSettled ? error : int(Result::Busy);
}
