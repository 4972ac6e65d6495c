#pragma once

#include "catalog/items/asseen.h"

#include <QMimeData>
#include <optional>

// Items that are being dragged. Within the program they arrive as they are; other programs get their names,
// and their files as far as those are at hand.
class ItemMimeData : public QMimeData {
public:
    static const QString itemsType;

    explicit ItemMimeData(const ItemList &items);
    static const ItemMimeData *of(const QMimeData &data); // null for another program's

    const ItemList &items() const { return m_items; }
    const ItemsAsSeen &asSeen() const { return m_seen; } // when the drag began
    // A file manager that is offered a move takes it, and would carry people's originals off behind the
    // catalogue's back.
    Qt::DropActions actions() const;
    QStringList formats() const override;

    static void removeExportedFiles();

protected:
    QVariant retrieveData(const QString &type, QMetaType wanted) const override;

private:
    ItemList m_items;
    ItemsAsSeen m_seen;
    mutable std::optional<QVariantList> m_urls; // found when somebody asks for them
};

QString namesOfItems(const ItemList &items); // one a line
