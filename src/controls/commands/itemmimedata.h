#pragma once

#include "catalog/items/asseen.h"

#include <QMimeData>
#include <optional>

// Items that are being dragged. Our own windows get the items themselves; other programs get their names and
// those files that can be reached.
class ItemMimeData : public QMimeData {
public:
    static const QString itemsType;

    explicit ItemMimeData(const ItemList &items);
    ~ItemMimeData() override;
    static const ItemMimeData *of(const QMimeData &data); // null if the drag comes from another program

    const ItemList &items() const { return m_items; }
    const ItemsAsSeen &asSeen() const { return m_seen; } // how the items looked when the drag began
    // Never offers to move files to other programs. A file manager would accept and move people's originals
    // without the catalog knowing.
    Qt::DropActions actions() const;
    QStringList formats() const override;

    static void removeExportedFiles();

protected:
    QVariant retrieveData(const QString &type, QMetaType wanted) const override;

private:
    ItemList m_items;
    ItemsAsSeen m_seen;
    mutable std::optional<QVariantList> m_urls; // looked up when first needed
};

QString namesOfItems(const ItemList &items); // one per line
