#include "controls/lists/listcells.h"

#include "controls/look/itempainting.h"
#include "core/text/textformats.h"
#include "core/values/datedetail.h"
#include "core/values/dates.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

static constexpr int iconInset = 3;

int QSRPlainTextCell::rowHeight(const QFont &font)
{
    return std::max({QFontInfo(font).pixelSize() + 10, QFontMetrics(font).height() + 4, 18});
}

QRect QSRPlainTextCell::titleRect(const QStyleOptionViewItem &option, const QModelIndex &) const
{
    return option.rect.adjusted(margin, 0, -margin, 0);
}

QString QSRPlainTextCell::textToDraw(const QVariant &value, const QFont &, int) const
{
    return wholeText(value).replace(u'\r', u' ').replace(u'\n', u' ').replace(u'\t', u' ');
}

QString QSRPlainTextCell::wholeText(const QVariant &value) const
{
    return value.toString().left(longestTextOfCell);
}

void QSRPlainTextCell::drawTitle(QPainter &painter, const QRect &rect, const QString &text, const QFont &font,
    const QColor &color, Qt::Alignment alignment)
{
    if (text.isEmpty())
        return;
    painter.setFont(font);
    painter.setPen(color);
    painter.drawText(rect, int(alignment | Qt::AlignVCenter) | Qt::TextSingleLine,
        QFontMetrics(font).elidedText(text, Qt::ElideMiddle, rect.width()));
}

void QSRPlainTextCell::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QRect title = titleRect(option, index);
    QColor color = option.palette.color(QPalette::Text);
    if (const auto label = index.data(Qt::BackgroundRole).value<QColor>(); label.isValid()) {
        drawColorLabel(*painter, title.adjusted(2 - margin, 2, margin - 2, -2), label);
        color = textColorOnLabel(label);
    }
    const bool isRightAligned = index.data(Qt::TextAlignmentRole).toInt() & Qt::AlignRight;
    drawTitle(*painter, title, textToDraw(index.data(), option.font, option.rect.width()), option.font, color,
        isRightAligned ? Qt::AlignRight : Qt::AlignLeft);
}

QSize QSRPlainTextCell::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QStyleOptionViewItem cell = option;
    cell.rect = QRect(0, 0, longestTextOfCell, rowHeight(option.font));
    const int around = cell.rect.width() - titleRect(cell, index).width();
    const QString text = textToDraw(index.data(), option.font, cell.rect.width());
    return {QFontMetrics(option.font).horizontalAdvance(text) + around + 1, cell.rect.height()};
}

bool QSRPlainTextCell::helpEvent(
    QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (event->type() != QEvent::ToolTip || !index.isValid())
        return false;
    const QString help = index.data(Qt::ToolTipRole).toString();
    const QString whole = help.isEmpty() ? wholeText(index.data()) : help.left(longestTextOfCell);
    if (help.isEmpty()
        && QFontMetrics(option.font).horizontalAdvance(whole) <= titleRect(option, index).width()) {
        QToolTip::hideText();
        return true;
    }
    // Escaped, because a name can look like HTML.
    QToolTip::showText(event->globalPos(),
        "<p style='white-space:pre-wrap'>" + whole.toHtmlEscaped() + "</p>", view->viewport(), option.rect);
    return true;
}

static QRect iconRect(const QRect &cell)
{
    const int side = (cell.height() - 2 * iconInset) / 2 * 2;
    return {cell.x() + 2, cell.y() + (cell.height() - side) / 2, side, side};
}

QRect VXImageAndTextCell::titleRect(const QStyleOptionViewItem &option, const QModelIndex &) const
{
    QRect title = option.rect.adjusted(0, 0, -margin, 0);
    title.setLeft(iconRect(option.rect).right() + 1 + margin);
    return title;
}

void VXImageAndTextCell::drawIcon(
    QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    const bool isEmphasized = option.state.testFlags(QStyle::State_Selected | QStyle::State_Active);
    index.data(Qt::DecorationRole)
        .value<QIcon>()
        .paint(
            &painter, iconRect(option.rect), Qt::AlignCenter, isEmphasized ? QIcon::Selected : QIcon::Normal);
}

void VXImageAndTextCell::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    drawIcon(*painter, option, index);
    QSRPlainTextCell::paint(painter, option, index);
}

// Tries every weekday and every month, on days with two digits.
static int widthOfLongestDate(int level, const QFontMetrics &metrics)
{
    const auto widthOf = [&](int month, int day) {
        return metrics.horizontalAdvance(dateWithDetail(civilDateTime(2006, month, day, 12, 12), level));
    };
    int widest = 0;
    for (int month = 1; month <= 12; ++month) {
        for (int day = 22; day <= 28; ++day)
            widest = std::max(widest, widthOf(month, day));
    }
    return widest;
}

int KVDateTableCell::widthOfLevel(int level, const QFont &font) const
{
    if (m_widths[0] == 0 || font != m_measuredFont) {
        m_measuredFont = font;
        for (int i = 0; i < levelCount; ++i)
            m_widths[i] = widthOfLongestDate(i, QFontMetrics(font)) + 1 + 2 * margin;
    }
    return m_widths.at(level);
}

static bool isDate(const QVariant &value)
{
    return value.typeId() == QMetaType::QDateTime && value.toDateTime().isValid();
}

QString KVDateTableCell::textToDraw(const QVariant &value, const QFont &font, int cellWidth) const
{
    if (!isDate(value))
        return "-";
    int level = 0;
    while (level + 1 < levelCount && widthOfLevel(level, font) > cellWidth)
        ++level;
    return dateWithDetail(value.toDateTime(), level);
}

QString KVDateTableCell::displayText(const QVariant &value, const QLocale &) const
{
    return wholeText(value);
}

QString KVDateTableCell::wholeText(const QVariant &value) const
{
    return isDate(value) ? dateWithDetail(value.toDateTime(), 0) : QString();
}

QString KVSizeTableCell::textToDraw(const QVariant &value, const QFont &, int cellWidth) const
{
    constexpr int widestWithUnit = 120, widestWithLetter = 60;
    if (!value.isValid() || cellWidth > widestWithUnit)
        return wholeText(value);
    return cellWidth > widestWithLetter ? PMRStringMakeSizeString(value.toULongLong())
                                        : makeSmallSizeString(value.toULongLong());
}

QString KVSizeTableCell::displayText(const QVariant &value, const QLocale &) const
{
    return value.isValid() ? PMRStringMakeSizeString(value.toULongLong()) : QString();
}

QString KVSizeTableCell::wholeText(const QVariant &value) const
{
    return value.isValid() ? PMRStringMakeGroupedNumberString(value.toULongLong()) : QString();
}

static int starHeight(const QFont &font)
{
    return QFontInfo(font).pixelSize();
}

void RatingCell::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const int rating = index.data().toInt();
    if (rating <= 0)
        return;
    const QRectF title = titleRect(option, index);
    const double height = std::min<double>(starHeight(option.font), title.width() / ratingWidth(1));
    const bool isEmphasized = option.state.testFlags(QStyle::State_Selected | QStyle::State_Active);
    drawRating(*painter, rating, QRectF(title.x(), title.center().y() - height / 2, title.width(), height),
        isEmphasized ? option.palette.color(QPalette::Text) : QColor());
}

QString RatingCell::displayText(const QVariant &value, const QLocale &) const
{
    return QString(std::clamp(value.toInt(), 0, maximumRating), u'★');
}

QSize RatingCell::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &) const
{
    return {int(ratingWidth(starHeight(option.font))) + 1 + 2 * margin, rowHeight(option.font)};
}
