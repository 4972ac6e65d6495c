#pragma once

#include "core/base/results.h"
#include "platform/files.h"

#include <QByteArray>
#include <QSharedDataPointer>
#include <QString>
#include <memory>

// The larger binary values of items (thumbnails, audio previews) lie in the data-block zone of the
// catalog file, found by item ID and block type.

// The loaded index of a saved zone: a value, copied as cheaply as the other item data. It remembers which
// file it was read from, and reads nothing when the file has changed since.
class BLOBReaderRef {
public:
    BLOBReaderRef();
    BLOBReaderRef(const BLOBReaderRef &);
    BLOBReaderRef &operator=(const BLOBReaderRef &);
    ~BLOBReaderRef();

    bool isLoaded() const;
    quint64 count() const;
    quint32 highestItemID() const; // new items get IDs above it
    bool dbBlockIndexHasBlock(quint32 item, quint32 type) const;
    quint32 dbBlockIndexGetBlockSize(quint32 item, quint32 type) const;

    struct Entry {
        quint32 item = 0;
        quint32 type = 0;
        quint32 length = 0;
        quint64 offset = 0; // of the block in the file
    };
    Entry entryAt(quint64 index) const; // in the order of item IDs
    Entry dbBlockIndexFindEntry(quint32 item, quint32 type) const; // all 0 when there is none

    // The file whose zone this is. Set anew after a save that left the blocks where they are.
    const platform::FileId &file() const { return m_file; }
    void setFile(const platform::FileId &file) { m_file = file; }

    struct Data;

private:
    friend struct BlockZone;
    QSharedDataPointer<Data> d;
    platform::FileId m_file;
};

// Collects blocks while a catalog is made or updated. Their bytes lie in a spool file beside the
// catalog until the finished zone is written. Blocks of an earlier zone are taken over by reference: they
// stay readable however that catalog's file is replaced.
class BLOBWriterRef {
public:
    static constexpr char spoolPrefix[] = ".tavrolind-blocks-";
    // Null when the spool file cannot be made.
    static std::unique_ptr<BLOBWriterRef> dbBlockStoreOpen(const QString &spoolFolder, bool allowMoreThan4GB);
    // For one more catalog, in the same spool file: thousands can be in the making at once.
    std::unique_ptr<BLOBWriterRef> anotherInSpool() const;
    ~BLOBWriterRef();
    BLOBWriterRef(const BLOBWriterRef &) = delete;

    int dbBlockStoreAddBlock(quint32 item, quint32 type, QByteArrayView bytes);
    // `old` comes from `blocks`; Result::Failed when `catalogFile` is no longer the file they were read from.
    int takeOver(quint32 item, const BLOBReaderRef::Entry &old, const BLOBReaderRef &blocks,
        const QString &catalogFile);
    // Before many are taken over, later on: they stay readable from this moment.
    int holdFile(const BLOBReaderRef &blocks, const QString &catalogFile);
    // Copies what was taken over into the spool file, for later: then no catalog's file is kept open.
    Result copyTakenOver();
    int dbBlockStoreReadBlock(quint32 item, quint32 type, QByteArray *bytes) const; // while cataloging
    quint64 dbBlockStoreGetBlockSize(quint32 item, quint32 type) const;
    quint64 count() const;
    quint64 dbBlockStoreGetZoneSize() const; // 0 without blocks
    bool hasOnlyTakenOver(const BLOBReaderRef &blocks) const; // all of them, each for the item that had it
    Result dbBlockStoreWriteZone(int file, quint64 offset) const;

private:
    BLOBWriterRef();
    struct Data;
    std::unique_ptr<Data> d;
};
