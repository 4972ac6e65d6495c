#pragma once

#include "controls/lists/listcells.h"

// A row of the source list: an icon, a name, and a count in a badge at the right. A label color from
// Qt::BackgroundRole is painted behind the name, or as a dot at the right if the row is selected. Group
// headings have no icon and a smaller, bold and fainter name.
class KVSourceTableCellView : public VXImageAndTextCell {
public:
    enum Role {
        IsGroupRole = Qt::UserRole, // bool
        BadgeRole, // the count; no badge if there is no value
        BadgeColorRole, // QColor; if there is none, a color of the color scheme
    };

    using VXImageAndTextCell::VXImageAndTextCell;

    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    // Null if there is no badge.
    QRect badgeRect(const QStyleOptionViewItem &option, const QModelIndex &index) const;
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    QRect labelMarkRect(const QStyleOptionViewItem &option, const QModelIndex &index) const;
    void drawBadge(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index) const;
};
