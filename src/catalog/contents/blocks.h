#pragma once

#include "core/base/results.h"
#include "platform/files/files.h"

#include <QByteArray>
#include <QSharedDataPointer>
#include <QString>
#include <memory>
#include <vector>

// Large binary values of items, such as thumbnails and audio previews, are stored in the data-block zone of
// the catalog file. They are found by item ID and block type.

// The loaded index of a saved zone. Copying it costs nothing, like the other item data. It remembers which
// file it was read from, and reads nothing if that file has changed.
class BLOBReaderRef {
public:
    BLOBReaderRef();
    BLOBReaderRef(const BLOBReaderRef &);
    BLOBReaderRef &operator=(const BLOBReaderRef &);
    ~BLOBReaderRef();

    quint64 count() const;
    quint32 highestItemID() const; // new items must get higher IDs
    bool dbBlockIndexHasBlock(quint32 item, quint32 type) const;
    quint32 dbBlockIndexGetBlockSize(quint32 item, quint32 type) const;

    struct Entry {
        quint32 item = 0;
        quint32 type = 0;
        quint32 length = 0;
        quint64 offset = 0; // of the block within the file
    };
    Entry entryAt(quint64 index) const; // sorted by item ID
    Entry dbBlockIndexFindEntry(quint32 item, quint32 type) const; // all 0 if there is none

    // The file that contains this zone. Call setFile() after a save that didn't move the blocks.
    const platform::FileId &file() const { return m_file; }
    void setFile(const platform::FileId &file) { m_file = file; }

    struct Data;

private:
    friend struct BlockZone;
    QSharedDataPointer<Data> d;
    platform::FileId m_file;
};

// Collects blocks while a catalog is made or updated. Their data is stored in a temporary file (the spool
// file) beside the catalog until the whole zone is written. Blocks of an earlier zone are only referenced.
// They stay readable even if that catalog's file is replaced.
class BLOBWriterRef {
public:
    static constexpr char spoolPrefix[] = ".tavrolind-blocks-";
    // Returns null if the spool file can't be created.
    static std::unique_ptr<BLOBWriterRef> dbBlockStoreOpen(const QString &spoolFolder, bool allowMoreThan4GB);
    // Creates a writer for another catalog that uses the same spool file, because thousands of catalogs can
    // be in progress at once.
    std::unique_ptr<BLOBWriterRef> anotherInSpool() const;
    ~BLOBWriterRef();
    BLOBWriterRef(const BLOBWriterRef &) = delete;

    int dbBlockStoreAddBlock(quint32 item, quint32 type, QByteArrayView bytes);
    // `old` must come from `blocks`. Returns Result::Failed if `catalogFile` is no longer the file they were
    // read from.
    int takeOver(quint32 item, const BLOBReaderRef::Entry &old, const BLOBReaderRef &blocks,
        const QString &catalogFile);
    // Opens the file before you take over many blocks, so that they stay readable from now on.
    int holdFile(const BLOBReaderRef &blocks, const QString &catalogFile);
    // Copies the referenced blocks to the spool file, so that no other catalog's file has to stay open.
    Result copyTakenOver();
    void renumber(const std::vector<quint32> &newIDs); // by the old ones
    int dbBlockStoreReadBlock(quint32 item, quint32 type, QByteArray *bytes) const; // while cataloging
    quint64 dbBlockStoreGetBlockSize(quint32 item, quint32 type) const;
    quint64 count() const;
    quint64 dbBlockStoreGetZoneSize() const; // 0 if there are no blocks
    // True if it has exactly these blocks, each for the same item as before.
    bool hasOnlyTakenOver(const BLOBReaderRef &blocks) const;
    Result dbBlockStoreWriteZone(int file, quint64 offset) const;

private:
    BLOBWriterRef();
    struct Data;
    std::unique_ptr<Data> d;
};
