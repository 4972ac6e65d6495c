#pragma once

#include "catalog/contents/childrenindex.h"
#include "catalog/storage/catalog.h"

#include <QHash>
#include <QSet>

// The items of a catalogue that is being updated, found by what the disk tells of them. Any thread may ask.
class PreviousItems {
public:
    explicit PreviousItems(const CatalogContents &contents);

    const ItemData &data() const { return m_data; }
    std::span<const quint32> children(quint32 folder) const { return m_children.children(folder); }
    std::vector<quint32> allBelow(quint32 folder) const; // in the order of their IDs
    QByteArray text(quint32 item, quint32 field) const; // in UTF-8
    QByteArrayView diskName(const ItemRecord &item) const; // as it is stored
    QByteArray nameKey(const ItemRecord &item) const;
    QByteArray pathOf(const ItemRecord &item) const; // on disk, below the top, beginning with "/"

    // Wherever they lay, those of one size in the order of their IDs, and a thousand at most. What was in
    // archives is not found.
    std::vector<const ItemRecord *> files(
        const QByteArray &nameKey, std::optional<quint64> size, TMTime modified) const;
    std::vector<const ItemRecord *> folders(const QByteArray &nameKey, TMTime created) const;

    bool hasSidecars(quint32 folder) const { return m_withSidecars.contains(folder); }
    const ItemRecord *sidecar(quint32 folder, const QByteArray &sidecarKey) const;

private:
    struct Indexed {
        quint32 hash; // of its name and date
        quint32 size; // the low half; 0 for a folder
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
    mutable std::once_flag m_isIndexed; // when something is not where it was
    mutable std::vector<Indexed> m_index;
};

// Equal for the composed and the decomposed spelling of a name in a catalogue.
QByteArray nameKey(QByteArrayView utf8);
QByteArray keyOfDiskName(QByteArrayView name);
// The same, and whatever the case.
QByteArray sidecarKey(QByteArrayView utf8);
