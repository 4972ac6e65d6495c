#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QString>
#include <QVariant>
#include <functional>

// Remembers items for the UndoManager. An update gives the items of a catalog new IDs, so this finds them by
// their catalog and their path in it. Main thread.
class RememberedItems {
public:
    RememberedItems() = default;
    explicit RememberedItems(const ItemList &items);
    void add(const ItemRef &item); // call this before an update can change the IDs

    ItemList find() const; // in the same order; null for items that are gone
    QString name(qsizetype index) const; // the name it had when it was added
    RememberedItems only(const QList<qsizetype> &places) const;
    qsizetype count() const { return m_items.size(); }
    qint64 memory() const;
    // For storing items in a file. `looseFileAt` makes the item of a file that is in no catalog.
    QVariantList toStore() const;
    static RememberedItems fromStored(
        const QVariantList &items, const std::function<ItemRef(const QString &path)> &looseFileAt);
    // Removes the stored items whose catalog can't be read now, and returns them. They may still exist.
    static QVariantList takeUnreadable(QVariantList &items);
    bool removeFrom(QVariantList &stored) const; // false if it contained none of these items
    QString nameOfStep(const QString &edit) const; // "Rating", or "Rating of 127 Items"

private:
    struct Item {
        quint32 catalog = 0; // 0 if the item isn't in a catalog; then `other` is used
        quint32 id = 0; // valid until the next update
        QString folder, name;
        ItemRef other = {};
    };
    QList<Item> m_items;
    QHash<quint64, QString> m_folders; // paths by catalog and ID; many items share them
};
