#pragma once

#include "cataloging/folders/folderchanges.h"
#include "cataloging/folders/valueditems.h"

// If there are more files that may be missing ones, only the most likely ones are read.
constexpr qsizetype mostCompared = 200;

// New and changed files that may be missing ones. Edited files keep their suffix, and backups add to it.
class Candidates {
public:
    Candidates(const CatalogSnapshot &catalog, const ValuedItems &valued, const FolderChanges &changes);
    bool contain(const ItemRecord &item, const QByteArray &name) const
    {
        const QByteArray kind = kindOf(item, name);
        return std::ranges::any_of(m_kinds, [&](const QByteArray &one) { return kind.startsWith(one); });
    }
    bool contain(const AddedItem &item) const
    {
        return contain(item.record, item.values.value(ItemField::Name));
    }
    bool containName(const AddedItem &item) const
    {
        return m_names.contains(item.values.value(ItemField::Name));
    }
    bool containFolder() const { return m_kinds.contains(folderKind); }

private:
    static inline const QByteArray folderKind = "/";
    static QByteArray kindOf(const ItemRecord &item, const QByteArray &name)
    {
        return item.isFolder() ? folderKind : name.sliced(name.lastIndexOf('.') + 1).toLower();
    }

    QSet<QByteArray> m_kinds, m_names;
};

// Decides whether a followed item is doubtful.
void findDoubtful(const CatalogSnapshot &catalog, const ValuedItems &valued, FolderChanges &changes);
