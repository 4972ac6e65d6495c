#pragma once

#include "catalog/records/itemdetails.h"
#include "catalog/storage/catalog.h"

#include <optional>
#include <span>
#include <vector>

// A catalog with its items as they were at one moment. Taking it costs two locks and no memory, reading it
// costs no lock. One thread reads one snapshot; for another thread, copy it.
class CatalogSnapshot {
public:
    explicit CatalogSnapshot(quint32 catalog); // loads the items when they are not in memory
    explicit CatalogSnapshot(const CatalogRef &catalog);

    int result() const { return m_result; } // not 0: unknown or unreadable, and without items
    const CatalogRef &catalog() const { return m_catalog; }
    const dbmemCatBlock &block() const { return m_contents.block; }
    const CatalogFields &fields() const { return m_contents.fields; }
    const ItemData &data() const { return m_contents.data; }
    bool usesUtf8() const { return block().mMoreFlags & CatalogFlag::Utf8; }
    bool isAudioCD() const { return block().mVolumeType == VolumeType::AudioCD; }
    // A name is stored with "/" for ":", which joins the names of stored paths; people and scripts know it as
    // Linux does. The titles of audio CD tracks are no file names, and stay as they are.
    QString shownName(QString stored) const { return isAudioCD() ? stored : stored.replace('/', ':'); }
    QString storedName(QString shown) const { return isAudioCD() ? shown : shown.replace(':', '/'); }
    QString text(QByteArrayView bytes) const; // in the catalog's encoding; null for no bytes

    // IDs in ascending order; holds while the snapshot lives. Folder 0 is the top.
    std::span<const quint32> children(quint32 folder) const;
    std::vector<quint32> descendants(quint32 folder) const; // at every depth, in ascending order
    // The folders around an item, the nearest first. What a damaged file leaves without a way to the top
    // stands at the top, so this always ends.
    std::vector<quint32> ancestors(quint32 item) const;
    quint32 parent(const ItemRecord &record) const;
    // Each once and in ascending order, without those that lie in a folder among them.
    std::vector<quint32> outermost(const std::vector<quint32> &items) const;
    // For use inside an edit, where the catalog must not be asked: a missing index is built and not shared.
    void detachIndex() { m_sharesIndex = false; }

private:
    const ChildrenIndex &index() const;

    CatalogRef m_catalog;
    CatalogContents m_contents;
    mutable std::shared_ptr<const ChildrenIndex> m_index; // made at the first question
    bool m_sharesIndex = true;
    int m_result = Result::NotFound;
};

// For sorting, filtering and exporting many items: while one of these lives, all reads of items on its thread
// share one snapshot of each catalog and take no lock. They do not see edits made meanwhile.
class ManyItemReads {
public:
    ManyItemReads();
    ~ManyItemReads();
    ManyItemReads(const ManyItemReads &) = delete;

private:
    friend class ItemReader;
    struct Snapshots;
    static thread_local Snapshots *current;
    std::unique_ptr<Snapshots> m_own; // null inside another one
};

// One item of a snapshot, for as long as a function needs it. The views and references it hands out hold
// while it lives. An item that is not there has a record of zeros and no fields.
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

    QByteArrayView field(quint32 code) const; // ItemField; empty when absent
    QString text(quint32 code) const; // in the encoding that this field has; null when absent or empty
    QString name() const { return m_snapshot->shownName(text(ItemField::Name)); }
    QString nameOnDisk() const;
    ItemDetails details() const;

private:
    void find(quint32 item);

    std::optional<CatalogSnapshot> m_own;
    const CatalogSnapshot *m_snapshot;
    const ItemRecord *m_record = nullptr;
};
