#pragma once

#include "controls/displays/fillbar.h"
#include "controls/lists/listcells.h"

class DetailsModel;
class ItemPictures;
class VextalItem;

// Paints a whole row of the details view. Next to the item's picture, four lines show its name, badges and
// stars, its size and dates, media information, and the comment. On the right are the values that people have
// chosen. For a catalog, a bar that shows its contents replaces the last two lines.
class DetailsCell : public QSRPlainTextCell {
public:
    // If `pictures` is null, thumbnails are decoded while painting, which is for printing.
    DetailsCell(const DetailsModel &model, ItemPictures *pictures, QObject *parent = nullptr);

    int heightOfRow(const QFont &font) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

    // The rectangle in the option is that of the row. For fields other than the name, pass titleRect() the
    // field's own rectangle.
    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QRect fieldRect(const QStyleOptionViewItem &option, const QModelIndex &index) const;
    int fieldAt(const QStyleOptionViewItem &option, const QModelIndex &row, const QPoint &point) const;
    std::optional<KVFillBarView> fillBar(const QStyleOptionViewItem &option, const QModelIndex &row) const;

    static QRect pictureRect(const QRect &row);
    static QRectF starsRect(const QRect &ratingField);

private:
    class Layout;

    void drawPicture(QPainter &painter, const QRect &room, const VextalItem &item) const;
    void drawName(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &row,
        const Layout &layout) const;
    void drawValue(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &field,
        const QRect &rect) const;

    const DetailsModel &m_model;
    ItemPictures *const m_pictures;
};
