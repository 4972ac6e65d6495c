#pragma once

#include "catalog/records/itemdetails.h"
#include "catalog/storage/catalog.h"

#include <optional>
#include <span>
#include <vector>

// A catalog and its items at one moment. Taking a snapshot needs two locks and no memory; reading it needs no
// lock. Don't share a snapshot between threads: give each thread its own copy.
class CatalogSnapshot {
public:
    explicit CatalogSnapshot(quint32 catalog); // loads the items if they aren't in memory
    explicit CatalogSnapshot(const CatalogRef &catalog);
    CatalogSnapshot(const CatalogRef &catalog, const CatalogContents &earlier); // of an earlier moment

    // If not 0, the catalog is unknown or unreadable, and there are no items.
    int result() const { return m_result; }
    const CatalogRef &catalog() const { return m_catalog; }
    const CatalogContents &contents() const { return m_contents; }
    const dbmemCatBlock &block() const { return m_contents.block; }
    const CatalogFields &fields() const { return m_contents.fields; }
    const ItemData &data() const { return m_contents.data; }
    bool usesUtf8() const { return block().mMoreFlags & CatalogFlag::Utf8; }
    bool isAudioCD() const { return block().mVolumeType == VolumeType::AudioCD; }
    // Stored paths have ":" between names, so catalogs store a ":" inside a name as "/". People and scripts
    // see the name as Linux has it. Titles of audio CD tracks aren't file names and stay as they are.
    QString shownName(QString stored) const { return isAudioCD() ? stored : stored.replace('/', ':'); }
    QString storedName(QString shown) const { return isAudioCD() ? shown : shown.replace(':', '/'); }
    QString text(QByteArrayView bytes) const; // decodes a text of the catalog; null if there are no bytes

    // Sorted by ID and valid as long as the snapshot exists. Folder 0 is the top.
    std::span<const quint32> children(quint32 folder) const;
    std::vector<quint32> descendants(quint32 folder) const; // at every depth, sorted by ID
    // The folders around an item, starting with its parent. In a damaged catalog, items that can't be reached
    // from the top count as being at the top, so this always ends.
    std::vector<quint32> ancestors(quint32 item) const;
    quint32 parent(const ItemRecord &record) const;
    // Removes duplicates and items whose folder is in the list, too. Sorted by ID.
    std::vector<quint32> outermost(const std::vector<quint32> &items) const;
    // Call this inside an edit, where you can't call the catalog. The snapshot then builds a missing index
    // for itself instead of asking the catalog for it.
    void detachIndex() { m_sharesIndex = false; }

private:
    const ChildrenIndex &index() const;

    CatalogRef m_catalog;
    CatalogContents m_contents;
    mutable std::shared_ptr<const ChildrenIndex> m_index; // created when first needed
    bool m_sharesIndex = true;
    int m_result = Result::NotFound;
};

// For sorting, filtering and exporting many items. While an object of this class exists, all reads on its
// thread use the same snapshot of each catalog and need no locks. They don't see edits made in the meantime.
class ManyItemReads {
public:
    ManyItemReads();
    ~ManyItemReads();
    ManyItemReads(const ManyItemReads &) = delete;

private:
    friend class ItemReader;
    struct Snapshots;
    static thread_local Snapshots *current;
    std::unique_ptr<Snapshots> m_own; // null if another one exists on this thread
};

// One item of a snapshot, for use inside a function. Its views and references are valid only as long as the
// reader exists. For an unknown item, the record is all zeros and there are no fields.
class ItemReader {
public:
    ItemReader(quint32 catalog, quint32 item);
    ItemReader(const CatalogSnapshot &snapshot, quint32 item);
    ItemReader(CatalogSnapshot &&, quint32) = delete;
    ItemReader(const ItemReader &) = delete;

    explicit operator bool() const { return m_record->id != 0; }
    const CatalogSnapshot &snapshot() const { return *m_snapshot; }
    const ItemRecord &record() const { return *m_record; }
    quint32 id() const { return m_record->id; }
    quint32 parent() const { return m_snapshot->parent(*m_record); }
    bool hasFlag(quint32 flag) const { return m_record->flags & flag; }

    QByteArrayView field(quint32 code) const; // by ItemField; empty if missing
    QString text(quint32 code) const; // decoded as this field requires; null if missing or empty
    QString name() const { return m_snapshot->shownName(text(ItemField::Name)); }
    QString nameOnDisk() const;
    ItemDetails details() const;

private:
    void find(quint32 item);

    std::optional<CatalogSnapshot> m_own;
    const CatalogSnapshot *m_snapshot;
    const ItemRecord *m_record = nullptr;
};
