#pragma once

#include "catalog/entries/sequenceframes.h"
#include "catalog/storage/snapshot.h"
#include "platform/files/folderreading.h"

#include <vector>

struct FoundFolder;
struct ScanSource;

// If the kinds differ, something else has taken the item's name, unless the catalog just shows it
// differently.
bool isSameKind(const ScanSource &source, const ItemRecord &item, const platform::FolderEntry &entry);

// The items in one folder, found by names on disk.
class KnownItems {
public:
    KnownItems(const CatalogSnapshot &catalog, const FoundFolder &folder, const ScanSource &source);

    const ItemRecord *take(const platform::FolderEntry &entry); // null if it is new
    void giveBack(quint32 item); // it turned out to be another one
    std::vector<quint32> left() const;

private:
    struct Known {
        const ItemRecord *item;
        QByteArrayView name;
        QByteArray key; // see nameKey()
        bool isThere = false;
    };

    bool isElsewhere(const ItemRecord &item, const platform::FolderEntry &entry) const;
    const ItemRecord *takeSequenceWith(const QByteArray &frame);

    const CatalogSnapshot &m_catalog;
    const ScanSource &m_source;
    const FoundFolder &m_folder;
    std::vector<Known> m_items;
    std::vector<std::pair<size_t, size_t>> m_byKey; // hashes of the keys, and places in m_items
    std::vector<std::pair<size_t, SequenceFrames>> m_sequences;
};
