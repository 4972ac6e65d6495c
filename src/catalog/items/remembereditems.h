#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QString>
#include <QVariant>

// Items that a step of the UndoManager finds again. An update gives the items of a catalog other IDs, so they
// are known by their catalog and their path in it. Main thread.
class RememberedItems {
public:
    RememberedItems() = default;
    explicit RememberedItems(const ItemList &items);
    void add(const ItemRef &item); // before an update can come

    ItemList find() const; // in the same order; null for those that are gone
    QString name(qsizetype index) const; // it had then
    RememberedItems only(const QList<qsizetype> &places) const;
    qsizetype count() const { return m_items.size(); }
    qint64 memory() const;
    // For a file that outlives the run. Only items of catalogs have a place there.
    QVariantList toStore() const;
    static RememberedItems fromStored(const QVariantList &items);
    QString nameOfStep(const QString &edit) const; // "Rating", or "Rating of 127 Items"

private:
    struct Item {
        quint32 catalog = 0; // 0: no item of a catalog, and `other` stands for it
        quint32 id = 0; // as long as no update comes
        QString folder, name;
        ItemRef other = {};
    };
    QList<Item> m_items;
    QHash<quint64, QString> m_folders; // the paths by catalog and ID, which the items share
};
