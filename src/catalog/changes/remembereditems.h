#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/items/itemref.h"

#include <QHash>
#include <QSharedData>
#include <QString>
#include <QVariant>
#include <functional>
#include <vector>

class CatalogSnapshot;
class ItemsByPath;
class MovedItems;
struct ItemRecord;

// Remembers items for Undo, and while people type about them. This follows the files through all updates that
// this program makes or hears of (MovedItems), and when people move them or restore removed ones. After
// any other update, it finds them by their path, unless another file seems to have taken their place. Main
// thread.
class RememberedItems {
public:
    RememberedItems() = default;
    explicit RememberedItems(const ItemList &items);
    void add(const ItemRef &item); // call this before an update can change the IDs

    ItemList find() const; // in the same order; null for items that are gone
    QString name(qsizetype index) const; // the name it had when it was added
    RememberedItems only(const QList<qsizetype> &places) const;
    qsizetype count() const { return m_list->items.size(); }
    qint64 memory() const;
    // For storing items in a file. `looseFileAt` makes the item of a file that is in no catalog, or returns
    // null if it can't be read now.
    QVariantList toStore() const;
    static RememberedItems fromStored(
        const QVariantList &items, const std::function<ItemRef(const QString &path)> &looseFileAt);
    // False if the catalog or file of a stored item can't be read now. The item may still exist.
    bool canBeRead(qsizetype index) const;
    QString nameOfStep(const QString &edit) const; // "Rating", or "Rating of 127 Items"

    // For Undo, which gives removed items new IDs. Call willBeRemoved() before the removal, and areBack()
    // with the number that it returned, so that everyone who remembers the items finds them again.
    static quint32 willBeRemoved(quint32 catalog, const std::vector<quint32> &items);
    static void areBack(quint32 removal, quint32 catalog, const QHash<quint32, quint32> &newIDs);

private:
    struct Item {
        quint32 catalog = 0; // 0 if the item isn't in a catalog; then `other` is used
        quint32 id = 0; // 0 if it's missing, noID if it can't come back
        TMTime created = 0;
        quint32 size = 0; // the lowest bits are enough to tell files apart
        QString folder, name;
        ItemRef other = {};
        quint32 removal = 0, removedID = 0; // its last removal, and the ID it had then

        bool isOnlyNameKnown() const { return created == 0 && size == 0; } // stored by an older version
        bool canBe(const ItemRecord &file) const; // for a file that has its name
        void follow(ItemsByPath &paths, quint32 newID);
    };
    // Copies share this, so that each item follows an update only once.
    struct List : QSharedData {
        List();
        List(const List &other);
        ~List();
        List &operator=(const List &) = delete;

        quint32 idIn(ItemsByPath &paths, const Item &item) const;
        void findIn(quint32 catalog, const CatalogSnapshot &now);
        void follow(const CatalogSnapshot &former, const CatalogSnapshot &now, MovedItems &moved);

        QList<Item> items;
        QHash<quint32, UpdateMark> versions; // of the catalogs; the IDs are valid only in these
        QHash<quint64, QString> folders; // paths by catalog and ID; many items share them
    };
    class Updates;

    QSharedDataPointer<List> m_list{new List};
};
