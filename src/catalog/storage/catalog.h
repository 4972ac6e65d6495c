#pragma once

#include "catalog/contents/blocks.h"
#include "catalog/records/fieldcodes.h"
#include "catalog/records/itemrecord.h"
#include "core/stores/dynarray.h"
#include "core/stores/flexstore.h"
#include "platform/files.h"

#include <QMap>
#include <functional>
#include <memory>
#include <mutex>

class ChildrenIndex;

// Bits of dbmemCatBlock::mMoreFlags.
namespace CatalogFlag {
enum : quint32 {
    Utf8 = 1u << 12, // texts are UTF-8, else MacRoman
    LoadAtStart = 1u << 14,
    FolderCatalog = 1u << 15, // of a folder, not of a whole volume
    NotLoadable = 0xFu << 24,
    BigEndianExtras = 1u << 28, // of the older format, as the two below
    BigEndianFields = 1u << 30,
    BigEndianItems = 1u << 31,
    ByteOrder = BigEndianExtras | BigEndianFields | BigEndianItems, // of the file, not of what people edit
};
}

enum class CatalogStatus : qint16 { Locked = 2, NewerVersion = 3, Writable = 4 };

// What is known of a catalogue without loading its items: the facts of its file header. Dates are classic
// seconds.
struct dbmemCatBlock {
    quint32 mCatID = 0; // handed out anew in every run; the UUID lasts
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

// A catalogue's own fields (CatalogField).
using CatalogFields = QMap<quint32, QByteArray>;

// Everything a loaded catalogue holds of its items. A value: whoever reads it on another thread holds a
// copy, which costs nothing and never changes.
struct ItemData {
    dynArray items; // ItemRecord in ascending order of IDs
    flexDynArray fields; // ItemField by item ID
    BLOBReaderRef blocks;

    const ItemRecord *record(quint32 item) const; // null when there is none
    const ItemRecord *recordAt(quint64 index) const;
    quint64 count() const { return memGetItemCount(items); }
    quint32 nextItemID() const; // above every item and every block, so no new item finds an old thumbnail
};

// A catalogue at one moment, a value as well.
struct CatalogContents {
    dbmemCatBlock block;
    CatalogFields fields;
    ItemData data; // only with itemsLoaded
    bool itemsLoaded = false;
};

// One catalogue of the database. Its mutex is held while a copy is taken and while an edit is made, never
// longer: no reader sees half an edit, and nobody waits for a save.
class Catalog {
public:
    explicit Catalog(const dbmemCatBlock &block, const CatalogFields &fields);
    ~Catalog();
    Catalog(const Catalog &) = delete;

    quint32 id() const { return m_id; }
    dbmemCatBlock block() const;
    CatalogFields fields() const;
    QByteArray field(quint32 code) const; // null when absent
    QString name() const;
    bool usesUtf8() const;
    CatalogContents contents() const; // loads nothing

    // The items as they are now, loaded from the file when they are not in memory. Any thread.
    int load(ItemData *data);
    bool isLoaded() const;
    // The children of every folder, built from the top at the first question after a load or an edit that
    // moved items. What a damaged file leaves unreachable stands at the top. Never null.
    std::shared_ptr<const ChildrenIndex> children();
    std::shared_ptr<const ChildrenIndex> children(const ItemData &data); // of a copy taken earlier
    // All of one moment, loaded as by load(). The index is null while nobody has asked for it.
    int load(CatalogContents *contents, std::shared_ptr<const ChildrenIndex> *children);

    // An edit: runs under the mutex with the data loaded. It must not ask the catalogue or the list anything.
    // What it changed is unsaved from now on; a result other than 0 takes all of it back. A locked or newer
    // catalogue refuses (Result::WritePermission).
    struct Edit {
        dbmemCatBlock &block;
        CatalogFields &fields;
        ItemData &data;
        bool treeChanged = false; // items came, went or moved
    };
    int edit(const std::function<int(Edit &)> &change);
    // The same for the catalogue's own values; loads nothing.
    int editFields(const std::function<int(dbmemCatBlock &, CatalogFields &)> &change);

    bool needsSave() const;

    // The file as it was last read or saved; empty while there is none.
    platform::FileId file() const;
    QString path() const; // null when its folder is unknown
    // After the file was renamed or moved: no edit, so a locked catalogue takes it too. `fullPath` is given
    // for a file that was reached through an alias called `fileName`.
    void setPlace(quint32 folder, const QString &fileName, const QString &fullPath = {});

    struct Private;

private:
    friend class CatalogStorage; // loading, saving, unloading
    int ensureLoaded();

    const quint32 m_id;
    std::unique_ptr<Private> d;
};
using CatalogRef = std::shared_ptr<Catalog>;
