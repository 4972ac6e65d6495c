/*
 * Lays out and paints a row of the source list from the right edge inwards: the badge, then the
 * dot of a selected row's label, then the name in what is left. The rectangles are computed anew
 * from the option and the index on each call, so titleRect and paint agree without shared state.
 * Text takes its color from the option's palette, which the view has already adapted to the
 * selection.
 */
#include "controls/lists/sourcecell.h"

#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "core/base/userlocale.h"

#include <QPainter>

static constexpr int badgePadding = 12;
static constexpr double headingOpacity = 0.7;

static QFont smallBoldFont(QFont font)
{
    // QFontInfo gives the size in pixels even if the font was set in points, where
    // QFont::pixelSize() is -1. A size of 13 becomes 11, and 16 becomes 13.
    font.setPixelSize(QFontInfo(font).pixelSize() * 11 / 13);
    font.setBold(true);
    return font;
}

static QColor labelOf(const QModelIndex &index)
{
    return index.data(Qt::BackgroundRole).value<QColor>();
}

static QString badgeOf(const QModelIndex &index)
{
    const QVariant count = index.data(KVSourceTableCellView::BadgeRole);
    // A count of 0 still gets a badge; a missing value doesn't.
    return count.isValid() ? userLocale().toString(count.toInt()) : QString();
}

QRect KVSourceTableCellView::badgeRect(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QString count = badgeOf(index);
    if (count.isEmpty())
        return {};
    const QFontMetrics metrics(smallBoldFont(option.font));
    const int height = metrics.height() + 2;
    // At least as wide as high, so that a narrow number gets a circle.
    const int width = std::max(metrics.horizontalAdvance(count) + badgePadding, height);
    // QRect::right() is the last pixel inside, hence the 1: a row from 0 that is 200 wide has
    // right() 199 and its edge at 200.
    return {option.rect.right() + 1 - margin - width, option.rect.y() + (option.rect.height() - height) / 2,
        width, height};
}

// To the left of the badge. Null unless the row is selected and has a label.
QRect KVSourceTableCellView::labelMarkRect(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    if (!(option.state & QStyle::State_Selected) || !labelOf(index).isValid())
        return {};
    const QRect badge = badgeRect(option, index);
    const int side = option.rect.height() / 2 + 1;
    // With a row height of 20 the side is 11, and the mark begins 4 pixels below the top.
    const int right = (badge.isNull() ? option.rect.right() + 1 : badge.left()) - margin;
    return {right - side, option.rect.y() + (option.rect.height() - side) / 2, side, side};
}

QRect KVSourceTableCellView::titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QRect title = VXImageAndTextCell::titleRect(option, index);
    if (index.data(IsGroupRole).toBool() || index.data(Qt::DecorationRole).value<QIcon>().isNull())
        title.setLeft(option.rect.left() + 2);
    // Uniting with a null rectangle gives the other one, so this works with a badge, a mark, both
    // or neither. The left edge is that of the mark if there is one.
    const QRect taken = badgeRect(option, index) | labelMarkRect(option, index);
    if (!taken.isNull())
        title.setRight(taken.left() - margin);
    return title;
}

void KVSourceTableCellView::drawBadge(
    QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QRect badge = badgeRect(option, index);
    if (badge.isNull())
        return;
    const KVAppearance &colors = KVAppearance::singleton();
    const auto chosen = index.data(BadgeColorRole).value<QColor>();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const QColor text = option.palette.color(QPalette::Text);
    // Without a color of its own, the badge is a faint shade of the text color and so also suits a
    // selected row.
    painter.setBrush(chosen.isValid() ? chosen : withAlpha(text, colors.useDarkMode() ? 0.16 : 0.12));
    painter.drawRoundedRect(badge, badge.height() / 2.0, badge.height() / 2.0);
    drawTitle(painter, badge, badgeOf(index), smallBoldFont(option.font),
        chosen.isValid() ? textColorOnLabel(chosen) : text, Qt::AlignHCenter);
    painter.restore();
}

void KVSourceTableCellView::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const QRect title = titleRect(option, index);
    QColor color = option.palette.color(QPalette::Text);
    // The mark is null unless the row is selected, so a label is drawn either as a dot or behind
    // the name. Behind the name, the text color has to change to stay readable.
    if (const QRect mark = labelMarkRect(option, index); !mark.isNull()) {
        drawLabelDot(*painter, mark, labelOf(index));
    } else if (const QColor label = labelOf(index); label.isValid()) {
        drawColorLabel(*painter, title.adjusted(2 - margin, 2, margin - 2, -2), label);
        color = textColorOnLabel(label);
    }
    drawBadge(*painter, option, index);
    const QString name = textToDraw(index.data(), option.font, option.rect.width());
    if (index.data(IsGroupRole).toBool()) {
        const bool isSelected = option.state & QStyle::State_Selected;
        drawTitle(*painter, title, name, smallBoldFont(option.font),
            isSelected ? color : withAlpha(color, headingOpacity));
        return;
    }
    drawIcon(*painter, option, index);
    drawTitle(*painter, title, name, option.font, color);
}
