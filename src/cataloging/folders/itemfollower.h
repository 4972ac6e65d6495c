#pragma once

#include "cataloging/folders/folderchanges.h"
#include "cataloging/update/valueditems.h"

class MovedItems;

// Finds out which file each item is now, when people update one folder. It compares the catalog with the
// version that an update of the whole catalog would make, by the same rules (MovedItems). In that version,
// everything that wasn't examined is as before.
class ItemFollower {
public:
    // `names` are the differences found by compareNames().
    ItemFollower(const ScanSource &source, const CatalogSnapshot &catalog, const CatalogedFolder &folder,
        const ValuedItems &valued, FolderDifferences &&names);
    ~ItemFollower();

    // Whether a new file may be an item, or an item that is gone may have replaced another one that people
    // would miss. If not, just call read().
    bool mayHaveMoved() const;
    int read(Progress &progress); // reads the new files; returns Result::Cancelled if people press Stop

    // Besides the new files, this only reads those that an item may have become. `version` must exist until
    // the end of describe().
    int follow(FolderDifferences &&differences, const PreviousVersion &version, Progress &progress);
    // Whether people would miss something that may be in another folder, or a new file may come from there.
    // Call follow() again then, with the differences of the whole catalog.
    bool mustSearchElsewhere(const Progress &progress) const;

    void describe(FolderChanges &changes); // call this last

private:
    const ItemRecord &record(quint32 item) const { return *m_catalog.data().record(item); }
    QByteArray nameBefore(quint32 item) const;
    quint32 idOf(size_t found) const { return m_firstNew + quint32(found); }
    const FoundItem *found(quint32 id) const { return id < m_firstNew ? nullptr : &all()[id - m_firstNew]; }
    const std::vector<FoundItem> &all() const { return m_differences.found; }
    bool isOutside(const QByteArray &path) const;
    bool isValued(quint32 item) const { return m_valued.contain(record(item)); }
    bool isLost(quint32 item) const;
    bool isMissed(quint32 item) const;

    void examine(FolderDifferences &&differences);
    int makeNewVersion();
    int add(const FoundItem &file, quint32 id);
    void match();
    std::vector<quint32> soughtItems() const;
    bool isAnotherFile(const FoundItem &file, quint32 id) const;
    std::vector<size_t> filesToRead() const;
    bool readAll(const std::vector<size_t> &files, Progress &progress);
    bool hasNewFile(const FoundItem &file) const;
    bool mayComeFromElsewhere(const Progress &progress) const;
    bool wasInside(quint32 item) const;
    QSet<quint32> takeUncertain(FolderChanges &changes);
    void describeGone(FolderChanges &changes, const QSet<quint32> &staying) const;
    void describeFound(FolderChanges &changes, const QSet<quint32> &staying) const;
    QByteArray noteOfLeftSidecars(size_t i) const;
    void annotateCopy(size_t i, AddedItem &copy) const;
    void noteEdited(quint32 item, const FoundItem &file, FolderChanges &changes) const;

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    const CatalogedFolder m_folder;
    const ValuedItems &m_valued;
    const Thumbnails m_thumbnails;
    const quint32 m_firstNew; // in `m_now`, the found items have IDs from here on, in their order
    const PreviousVersion *m_version = nullptr; // from follow() on
    FolderDifferences m_differences;
    QSet<quint32> m_missing; // with everything in them
    // Whether other programs are moving files right now, so that missing ones may still be somewhere.
    bool m_areMoving = false;

    ItemData m_now;
    std::unique_ptr<MovedItems> m_moved;
    QHash<quint32, quint32> m_heirs; // what items are in `m_now`
    QHash<quint32, quint32> m_owners; // the other way round
    QHash<quint32, quint32> m_originals; // of copies and backups in `m_now`
};
