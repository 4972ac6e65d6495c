#pragma once

#include "catalog/contents/childrenindex.h"
#include "catalog/storage/catalog.h"

#include <QHash>
#include <QSet>

struct FoundEntry;

QByteArrayView diskName(const ItemData &data, const ItemRecord &item); // as the catalog stores it

// Finds the items of a catalog that is being updated by what the disk says about them. Any thread.
class PreviousItems {
public:
    explicit PreviousItems(const CatalogContents &contents);

    const ItemData &data() const { return m_data; }
    std::span<const quint32> children(quint32 folder) const { return m_children.children(folder); }
    std::vector<quint32> allBelow(quint32 folder) const; // sorted by ID
    quint32 parent(const ItemRecord &item) const { return m_children.parent(item.id, item.parent); }
    QByteArray text(quint32 item, quint32 field) const; // in UTF-8
    // Whether any item has this comment or these tags.
    bool haveText(quint32 field, const QByteArray &text) const { return m_texts.contains({field, text}); }
    QByteArrayView diskName(const ItemRecord &item) const { return ::diskName(m_data, item); }
    QByteArray nameKey(const ItemRecord &item) const;
    QByteArray pathOf(const ItemRecord &item) const; // on disk, relative to the top folder; begins with "/"
    FoundEntry asItWas(const ItemRecord &item) const; // for one that can't be read now

    // Files with this name, size and date in any folder, but not in archives. Files of the same size are
    // sorted by ID. Returns at most a thousand. With `anyName`, finds something only if people have labeled,
    // commented or renamed items of this catalog.
    static inline const QByteArray anyName;
    std::vector<const ItemRecord *> files(
        const QByteArray &nameKey, std::optional<quint64> size, TMTime modified) const;
    std::vector<const ItemRecord *> folders(const QByteArray &nameKey, TMTime created) const;
    // The only one with this number (folderNumber() or FoundEntry::fileNumber). Null for 0.
    const ItemRecord *folder(quint32 number) const
    {
        return number ? m_data.record(m_folders.value(number)) : nullptr;
    }
    const ItemRecord *file(quint32 number) const
    {
        return number && !m_files.isEmpty() ? m_data.record(m_files.value(number)) : nullptr;
    }

    bool hasSidecars(quint32 folder) const { return m_withSidecars.contains(folder); }
    const ItemRecord *sidecar(quint32 folder, const QByteArray &sidecarKey) const;

private:
    QByteArray utf8(QByteArrayView stored) const;

    struct Indexed {
        quint32 hash; // of its name and date
        quint32 size; // its lower 32 bits; 0 for a folder
        quint32 item;
        auto operator<=>(const Indexed &) const = default;
    };
    std::vector<const ItemRecord *> find(
        bool isFolder, const QByteArray &key, std::optional<quint64> size, TMTime date) const;
    void buildIndex() const;

    const ItemData m_data;
    const bool m_isUtf8;
    const ChildrenIndex m_children;
    QHash<std::pair<quint32, QByteArray>, const ItemRecord *> m_sidecars;
    QSet<quint32> m_withSidecars;
    QHash<quint32, quint32> m_folders, m_files; // by number; 0 if several have it
    QSet<std::pair<quint32, QByteArray>> m_texts; // see haveText()
    mutable std::once_flag m_isIndexed; // the index is made when the first item isn't in its old place
    mutable std::vector<Indexed> m_index;
};

// Returns the same key for composed and decomposed spellings of a cataloged name.
QByteArray nameKey(QByteArrayView utf8);
QByteArray keyOfDiskName(QByteArrayView name);
// The same, and also ignores upper and lower case.
QByteArray sidecarKey(QByteArrayView utf8);
