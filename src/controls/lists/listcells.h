#pragma once

#include <QFont>
#include <QStyledItemDelegate>
#include <array>

// Cells paint one value in a row of a list. The view paints the row's background. The text color comes from
// the option's palette.

// Shows Qt::DisplayRole in one line and shortens it in the middle. The tool tip has the whole text, or
// Qt::ToolTipRole. Qt::BackgroundRole is a label's color, which is painted behind the text.
class QSRPlainTextCell : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static int rowHeight(const QFont &font); // height of a row with one line of text
    // Must be the same for all cells of a list.
    virtual int heightOfRow(const QFont &font) const { return rowHeight(font); }
    static constexpr int margin = 6; // to the left and right of the text

    // The position of the text, and of the field in which people edit it.
    virtual QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const;

    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
        const QModelIndex &index) override;

protected:
    virtual QString textToDraw(const QVariant &value, const QFont &font, int cellWidth) const;
    virtual QString wholeText(const QVariant &value) const;
    static void drawTitle(QPainter &painter, const QRect &rect, const QString &text, const QFont &font,
        const QColor &color, Qt::Alignment alignment = Qt::AlignLeft);
};

// The same with the icon of Qt::DecorationRole in front of the text.
class VXImageAndTextCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

protected:
    static void drawIcon(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index);
};

// Shows a QDateTime in as much detail as the column has room for on any day of the year, and "-" for anything
// else.
class KVDateTableCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    static constexpr int levelCount = 3; // level 0 has the most detail
    int widthOfLevel(int level, const QFont &font) const; // width that the cell needs
    QString textToDraw(const QVariant &value, const QFont &font, int cellWidth) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for printing

protected:
    QString wholeText(const QVariant &value) const override;

private:
    mutable QFont m_measuredFont;
    mutable std::array<int, levelCount> m_widths = {};
};

// Shows a number of bytes: the exact number in a wide column, a rounded value with its unit in a narrow one.
class KVSizeTableCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    QString textToDraw(const QVariant &value, const QFont &font, int cellWidth) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for printing

protected:
    QString wholeText(const QVariant &value) const override;
};

// Shows a number from 0 to 5 as stars, and nothing for items that can't be rated.
class RatingCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for printing

protected:
    QString textToDraw(const QVariant &, const QFont &, int) const override { return {}; }
    QString wholeText(const QVariant &) const override { return {}; }
};
