/*
 * Reads and replaces single blocks of items directly in the catalog's file, by the offset and
 * length that the loaded items give for them. Such an offset is good only for the file state from
 * which it was read, so a read compares the states first and reloads the catalog if they differ.
 * Replacing a block keeps its offset and length. It goes through the side file's journal together
 * with the save mark, and afterwards the new file state is noted in memory, so the loaded entries
 * stay usable.
 */
#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/storage/awaitedfiles.h"
#include "catalog/storage/cataloglist.h"
#include "core/files/fileengine.h"

#include <cerrno>

namespace {
// Returns ESTALE if the file isn't in the state `from`, because `entry` could then point to other
// data. The caller reloads and looks up the entry again. A block cut off by the file's end gives
// EndOfFile.
int readEntry(const QString &path, const BLOBReaderRef::Entry &entry, const platform::FileId &from,
    bool changing, QByteArray *bytes)
{
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    platform::FileId now;
    int error = platform::fileId(file, &now);
    // One of our own saves may be changing the file, but it doesn't move the blocks.
    if (!error && !isSameState(now, from) && !(changing && now.sameFile(from)))
        error = ESTALE;
    quint64 done = 0;
    bytes->resize(entry.length);
    if (!error)
        error = feReadFromFile(file, entry.offset, entry.length, bytes->data(), &done);
    feCloseFile(file);
    return error || done == entry.length ? error : int(Result::EndOfFile);
}
}

int CatalogStorage::dbBlockIndexReadBlock(
    const CatalogRef &catalog, quint32 item, quint32 type, QByteArray *bytes)
{
    constexpr int mostTries = 5;
    Catalog::Private &d = of(*catalog);
    for (int i = 0; i < mostTries; ++i) {
        // Read this before the items: if a change in place ends in between, `data` may still have
        // the old file state, and the flag lets the read pass nevertheless.
        const bool changing = d.changesInPlace;
        ItemData data;
        if (const int error = catalog->load(&data))
            return error;
        if (const std::shared_ptr<BLOBWriterRef> unsaved = newBlocks(*catalog))
            return unsaved->dbBlockStoreReadBlock(
                unsaved->dbBlockStoreGetBlockSize(item, type) ? item : blocksOfItem(data, item), type, bytes);
        const BLOBReaderRef::Entry entry = findBlock(data, item, type);
        if (entry.item == 0)
            return Result::Failed;
        int error = readEntry(catalog->path(), entry, data.blocks.file(), changing, bytes);
        // After a successful reload, the next round looks up the block in the new items. All other
        // errors end the loop.
        if (error == ESTALE)
            error = reload(*catalog);
        else if (!error)
            return error;
        if (error) {
            awaitFile(catalog, error);
            return error;
        }
    }
    return Result::Busy;
}

std::shared_ptr<BLOBWriterRef> CatalogStorage::newBlocks(const Catalog &catalog)
{
    const std::lock_guard lock(of(catalog).mutex);
    return of(catalog).newBlocks;
}

Result CatalogStorage::dbBlockIndexReplaceBlockData(
    const CatalogRef &catalog, quint32 item, quint32 type, QByteArray bytes)
{
    Catalog::Private &d = of(*catalog);
    const FileLock work = lockFile(*catalog);
    if (!work)
        return ETIMEDOUT;
    const QString path = catalog->path();
    if (path.isNull() || catalog->block().mCatalogStatus != CatalogStatus::Writable)
        return Result::WritePermission;
    SideFile side;
    int error = side.take(path);
    if (!error)
        error = catchUp(*catalog, path);
    // After an untold update, the caller's item ID may belong to a different item, so nothing is
    // written.
    if (!error && d.untoldUpdates > 0)
        error = Result::UpdateOvertaken;
    ItemData data;
    if (!error)
        error = catalog->load(&data);
    if (error)
        return error;
    const BLOBReaderRef::Entry entry = findBlock(data, item, type);
    if (entry.item == 0)
        return Result::NoStorage;
    if (bytes.size() > entry.length)
        return Result::Failed;
    // A block of 1000 bytes that gets 900 new ones is filled up with 100 zeros, so its entry stays
    // valid and no other block has to move.
    bytes.resize(entry.length, '\0');
    return changeBlock(*catalog, side, {entry.offset, bytes});
}

// Catalogs made by older versions may not have one.
static QByteArray renewedSaveMark(const StoredCatalog &stored)
{
    const QByteArray fresh = newSaveMark(!stored.header.block.mCatalogIs64);
    constexpr qsizetype numberSize = 8;
    // Compares all but the last 8 bytes, which differ from mark to mark. Without a match, the old
    // bytes are written back unchanged.
    const bool hasOne = stored.saveMark.startsWith(fresh.chopped(numberSize));
    return hasOne ? fresh : stored.saveMark;
}

int CatalogStorage::changeBlock(Catalog &catalog, SideFile &side, const SaveJournal::Piece &piece)
{
    Catalog::Private &d = of(catalog);
    int file;
    if (const int error = openStoredCatalog(catalog.path(), d.stored, &file))
        return error;
    SaveJournal journal = {d.stored.headerBytes, d.stored.headerBytes, {piece}, d.stored.file.size};
    const QByteArray saveMark = renewedSaveMark(d.stored);
    // The mark is the last thing in the catalog: with a file size of 5000 and a mark of 20 bytes,
    // it's written at 4980.
    journal.pieces.push_back({d.stored.header.fileSize() - quint64(saveMark.size()), saveMark});
    d.changesInPlace = true;
    platform::FileId id;
    const int error = side.changeCatalog(journal, file, &id);
    feCloseFile(file);
    if (!error) {
        const std::lock_guard lock(d.mutex);
        d.stored.file = id;
        d.stored.saveMark = saveMark;
        d.stored.contents.data.blocks.setFile(id);
        d.now.data.blocks.setFile(id);
    }
    // Reset this only after the new state is stored, or readers would take our own change for a
    // foreign one and reload.
    d.changesInPlace = false;
    return savingResult(error);
}
