#pragma once

#include "catalog/contents/childrenindex.h"
#include "catalog/contents/identity.h"
#include "catalog/versions/shot.h"
#include "catalog/versions/thumbnails.h"

#include <QHash>
#include <QMap>
#include <optional>
#include <vector>

class ComparedVersion;

// An item in one of the two versions of a catalog that are compared. A default one means that there is none.
struct ComparedItem {
    ComparedVersion *version = nullptr;
    const ItemRecord *record = nullptr;

    explicit operator bool() const { return record; }
    const ItemRecord *operator->() const { return record; }
    bool operator==(const ComparedItem &) const = default;
    quint32 id() const { return record ? record->id : 0; }

    inline ComparedVersion &otherVersion() const;
    ComparedItem folder() const; // none at the top
    QByteArray name() const; // on the disk, in the same spelling in both versions
    QByteArray comment() const;
    quint64 thumbnail() const; // its size
    bool hasNumberOf(const ComparedItem &other) const { return identity().hasNumberOf(other.identity()); }
    bool isItself(const ComparedItem &other) const { return identity().isItself(other.identity()); }
    Shot shot() const;
    QByteArray picture() const; // the thumbnail itself; empty if it can't be read
    inline Identity identity() const;
};

inline size_t qHash(const ComparedItem &item, size_t seed = 0)
{
    return qHashMulti(seed, item.version, item.record);
}

// The same size and modification date. Songs and PDFs can share those by chance, so their checksums count,
// too.
bool hasSameContent(const ComparedItem &a, const ComparedItem &b);
// Compares what doesn't change when an item is renamed, moved or restored from a backup.
bool hasSameFacts(const ComparedItem &a, const ComparedItem &b);

// Different photos of a burst can have thumbnails of the same size, so these also read them.
bool showTheSame(const ComparedItem &a, const ComparedItem &b);
bool hasSameThumbnail(const ComparedItem &a, const ComparedItem &b);

// One of the two versions. Quickly finds items by their folder and name, or by their size and date.
class ComparedVersion {
public:
    // Sorts items, so that those with the same facts are neighbors.
    struct Facts {
        quint32 size; // its lower half
        TMTime date;
        auto operator<=>(const Facts &) const = default;

        static Facts of(const ItemRecord &item);
    };
    struct Entry {
        Facts facts;
        quint32 item;
        auto operator<=>(const Entry &) const = default;
    };

    ComparedVersion(const ItemData &data, Thumbnails thumbnails);
    void compareWith(ComparedVersion &newer)
    {
        m_other = &newer;
        newer.m_other = this;
        m_isBefore = true;
    }
    ComparedVersion &otherVersion() const { return *m_other; }
    bool isBefore() const { return m_isBefore; }

    ComparedItem item(quint32 id);
    std::span<const quint32> contents(quint32 folder) const { return m_children.children(folder); }
    ComparedItem childNamed(quint32 folder, const QByteArray &name, bool isOneFile);
    // The files in the folder that have this name, or have it before their extension.
    std::vector<ComparedItem> filesCalled(quint32 folder, const QByteArray &name);
    std::vector<ComparedItem> withFactsOf(const ComparedItem &item); // of the other version
    // The same item of the other version, wherever it is now. Empty if the disk doesn't tell.
    ComparedItem withNumberOf(const ComparedItem &item);
    std::span<const Entry> ofSize(quint64 size); // also if only its lower half is the same
    QList<quint32> withComment(const QByteArray &comment);
    const std::vector<Entry> &byFacts();

private:
    friend ComparedItem;
    friend bool hasSameThumbnail(const ComparedItem &a, const ComparedItem &b);
    using Names = QMap<QByteArray, quint32>; // the contents of a folder

    const Names &namesIn(quint32 folder);
    quint32 onlyItem(quint32 number); // 0 if there is none or several, such as those in snapshots

    const ItemData m_data;
    const ChildrenIndex m_children;
    const Thumbnails m_thumbnails;
    ComparedVersion *m_other = nullptr;
    bool m_isBefore = false;
    QHash<quint32, Shot> m_shots;
    QHash<quint32, Names> m_names; // of the folders searched so far
    std::vector<Entry> m_byFacts; // filled when first needed, like the next two
    std::optional<QHash<quint32, quint32>> m_byNumber;
    std::optional<QHash<QByteArray, QList<quint32>>> m_byComment;
};

inline ComparedVersion &ComparedItem::otherVersion() const
{
    return version->otherVersion();
}

inline Identity ComparedItem::identity() const
{
    return Identity::of(version->m_data, record->id);
}
