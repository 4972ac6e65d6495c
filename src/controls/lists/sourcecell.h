#pragma once

#include "controls/lists/listcells.h"

// A row of the source list: icon, name, and a count in a pill at the right end. The label of
// Qt::BackgroundRole lies behind the name; in a selected row it is a dot at the right end. A group's
// heading has no icon, and a smaller, bold and fainter name.
class KVSourceTableCellView : public VXImageAndTextCell {
public:
    enum Role {
        IsGroupRole = Qt::UserRole, // bool
        BadgeRole, // the count; without a value there is no badge
        BadgeColorRole, // QColor; without one, a colour of the scheme
    };

    using VXImageAndTextCell::VXImageAndTextCell;

    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QRect badgeRect(const QStyleOptionViewItem &option, const QModelIndex &index) const; // null without one
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    QRect labelMarkRect(const QStyleOptionViewItem &option, const QModelIndex &index) const;
    void drawBadge(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index) const;
};
