#pragma once

#include "controls/displays/fillbar.h"
#include "controls/lists/listcells.h"

class DetailsModel;
class ItemPictures;
class VextalItem;

// A whole row of the details view: the picture of the item, beside it in four lines its name, marks and
// stars, its size and dates, media information and comment, and on the right what people have chosen to see.
// A catalogue has a bar of what fills it in place of the last two lines.
class DetailsCell : public QSRPlainTextCell {
public:
    // Without pictures they are decoded while painting, for paper.
    DetailsCell(const DetailsModel &model, ItemPictures *pictures, QObject *parent = nullptr);

    int heightOfRow(const QFont &font) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

    // The option's rectangle is that of the row; to titleRect() of a field beside the name, of that field.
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
