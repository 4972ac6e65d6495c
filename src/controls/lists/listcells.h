#pragma once

#include <QFont>
#include <QStyledItemDelegate>
#include <array>

// What paints one value in a row of a list. The row's own background is the view's; the colour for text comes
// in the option's palette.

// Qt::DisplayRole in one line, cut in the middle, with the whole of it as tool tip, or Qt::ToolTipRole.
// Qt::BackgroundRole is a label's colour, shown as a plate behind the text.
class QSRPlainTextCell : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static int rowHeight(const QFont &font); // of one line of text
    // The same for all cells of a list.
    virtual int heightOfRow(const QFont &font) const { return rowHeight(font); }
    static constexpr int margin = 6; // left and right of a text

    // Where the text stands, and so where it is edited.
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

// The same behind the icon of Qt::DecorationRole.
class VXImageAndTextCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

protected:
    static void drawIcon(QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index);
};

// A QDateTime, in as much detail as the column has room for on any day of the year; "-" for anything else.
class KVDateTableCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    static constexpr int levelCount = 3; // 0 says the most
    int widthOfLevel(int level, const QFont &font) const; // of the cell
    QString textToDraw(const QVariant &value, const QFont &font, int cellWidth) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for paper

protected:
    QString wholeText(const QVariant &value) const override;

private:
    mutable QFont m_measuredFont;
    mutable std::array<int, levelCount> m_widths = {};
};

// A number of bytes: exact in a wide column, rounded to a unit in a narrow one.
class KVSizeTableCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    QString textToDraw(const QVariant &value, const QFont &font, int cellWidth) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for paper

protected:
    QString wholeText(const QVariant &value) const override;
};

// A number from 0 to 5 as stars; nothing for an item that has no rating.
class RatingCell : public QSRPlainTextCell {
public:
    using QSRPlainTextCell::QSRPlainTextCell;

    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QString displayText(const QVariant &value, const QLocale &) const override; // for paper

protected:
    QString textToDraw(const QVariant &, const QFont &, int) const override { return {}; }
    QString wholeText(const QVariant &) const override { return {}; }
};
