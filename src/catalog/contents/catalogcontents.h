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
    Utf8 = 1u << 12, // texts are UTF-8, else MacRoman
    LoadAtStart = 1u << 14,
    FolderCatalog = 1u << 15, // of a folder, not of a whole volume
    NotLoadable = 0xFu << 24,
    BigEndianExtras = 1u << 28, // of the older format, as all of ByteOrder
    BigEndianFields = 1u << 30,
    BigEndianItems = 1u << 31,
    ByteOrder = BigEndianExtras | BigEndianFields | BigEndianItems, // of the file, not of what people edit
};
}

enum class CatalogStatus : qint16 { Locked = 2, NewerVersion = 3, Writable = 4 };

// What is known of a catalog without loading its items: the facts of its file header. Dates are classic
// seconds.
struct dbmemCatBlock {
    quint32 mCatID = 0; // renumbered in every run; the UUID lasts
    quint32 mCatFolderID = 0; // 0 = the database folder itself
    CatalogStatus mCatalogStatus = CatalogStatus::Writable;
    bool mCatalogIs64 = true; // current format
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
    quint64 mRealContentSize = 0; // kept up to date by edits; CatalogField::ContentSize

    quint64 mNumberOfItems() const { return mNumberOfFiles + mNumberOfFolders; }
    bool operator==(const dbmemCatBlock &) const = default;
};
constexpr quint32 thisVersionInfo = 0x4D090300; // "M", 9.3.0

// A catalog's own fields (CatalogField).
using CatalogFields = QMap<quint32, QByteArray>;

// Everything a loaded catalog holds of its items. A value: whoever reads it on another thread holds a
// copy, which costs nothing and never changes.
struct ItemData {
    dynArray items; // ItemRecord in ascending order of IDs
    flexDynArray fields; // ItemField by item ID
    BLOBReaderRef blocks;

    const ItemRecord *record(quint32 item) const; // null when there is none
    const ItemRecord *recordAt(quint64 index) const;
    quint64 count() const { return memGetItemCount(items); }
    quint32 nextItemID() const; // above every item and every block, so no new item finds an old thumbnail
    bool isCopyOf(const ItemData &other) const; // no item was edited in between
};

// A catalog at one moment, a value as well.
struct CatalogContents {
    dbmemCatBlock block;
    CatalogFields fields;
    ItemData data; // only with itemsLoaded
    bool itemsLoaded = false;
};
