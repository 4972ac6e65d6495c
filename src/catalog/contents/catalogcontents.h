#pragma once

#include "catalog/contents/blocks.h"
#include "catalog/records/fieldcodes.h"
#include "catalog/records/itemrecord.h"
#include "core/stores/dynarray.h"
#include "core/stores/flexstore.h"

#include <QMap>

// Bits of dbmemCatBlock::mMoreFlags.
namespace CatalogFlag {
enum : quint32 {
    Utf8 = 1u << 12, // texts are UTF-8, otherwise MacRoman
    LoadAtStart = 1u << 14,
    FolderCatalog = 1u << 15, // the catalog of a folder, not of a whole volume
    NotLoadable = 0xFu << 24,
    BigEndianExtras = 1u << 28, // these three are only for the older format
    BigEndianFields = 1u << 30,
    BigEndianItems = 1u << 31,
    // Describes the file, not the data in memory.
    ByteOrder = BigEndianExtras | BigEndianFields | BigEndianItems,
};
}

enum class CatalogStatus : qint16 { Locked = 2, NewerVersion = 3, Writable = 4 };

// What we know about a catalog without loading its items: the values from its file's header. Dates are in
// classic seconds.
struct dbmemCatBlock {
    quint32 mCatID = 0; // changes every time the program starts; only the UUID stays the same
    quint32 mCatFolderID = 0; // 0 is the database folder itself
    CatalogStatus mCatalogStatus = CatalogStatus::Writable;
    bool mCatalogIs64 = true; // false for the older format
    quint64 mNumberOfFiles = 0;
    quint64 mNumberOfFolders = 0;
    quint64 mSizeOfVolume = 0;
    quint64 mFreeSpaceOnVolume = 0;
    MacSeconds mVolumeCreated = 0;
    MacSeconds mVolumeModified = 0;
    MacSeconds mCatalogCreated = 0;
    MacSeconds mCatalogModified = 0;
    MacSeconds mCatalogUpdated = 0;
    quint16 mTheLabel = 0;
    bool mLoadCatDataAtStartup = false;
    quint32 mVolumeType = 0;
    quint32 mFSType = 0;
    quint32 mMoreFlags = CatalogFlag::Utf8;
    quint32 mCreationVersionInfo = 0;
    quint32 mModificationVersionInfo = 0;
    quint32 mLastUpdatedVersionInfo = 0;
    quint32 mFeatureFlags1 = 0;
    quint32 mFeatureFlags2 = 0;
    quint32 mMajorFileVersion = 0;
    quint32 mReservedWord = 0;
    quint64 mRealContentSize = 0; // updated by edits; see CatalogField::ContentSize

    quint64 mNumberOfItems() const { return mNumberOfFiles + mNumberOfFolders; }
    bool operator==(const dbmemCatBlock &) const = default;
};
constexpr quint32 thisVersionInfo = 0x4D090300; // "M", 9.3.0

// The fields of the catalog itself, by CatalogField.
using CatalogFields = QMap<quint32, QByteArray>;

// Everything a loaded catalog knows about its items. Other threads use a copy, which costs nothing and never
// changes.
struct ItemData {
    dynArray items; // of ItemRecord, sorted by ID
    flexDynArray fields; // of ItemField, sorted by item ID
    BLOBReaderRef blocks;
    quint32 highestUsedID = 0; // if the item was removed; see CatalogField::HighestItemID

    const ItemRecord *record(quint32 item) const; // null if there is none
    const ItemRecord *recordAt(quint64 index) const;
    quint64 count() const { return memGetItemCount(items); }
    // Higher than the ID of any item or block, so that a new item never gets an old thumbnail. Also higher
    // than those of removed items, because albums, scripts, Undo and others may still remember them.
    quint32 nextItemID() const;
    bool isCopyOf(const ItemData &other) const; // true if no item was edited in between
};

// A catalog at one moment. Copying it costs nothing, either.
struct CatalogContents {
    dbmemCatBlock block;
    CatalogFields fields;
    ItemData data; // only if itemsLoaded is true
    bool itemsLoaded = false;

    void storeHighestUsedID(); // in its fields
    void readHighestUsedID();
};
