/*
 * Lays out and paints a check box itself so that its title can wrap. `textRect` determines the
 * place of the title for the height, the clickable area and the painting, so a change there keeps
 * all three in agreement.
 */
#include "controls/settings/preferencecheckbox.h"

#include "controls/look/appearance.h"
#include "controls/settings/bindings.h"

#include <QStyleOption>
#include <QStylePainter>

static constexpr int spaceBeforeText = 6, textFlags = Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap;

PreferenceCheckBox::PreferenceCheckBox(const Pref<bool> &preference, QWidget *parent)
    : QCheckBox(parent)
{
    setFocusPolicy(Qt::TabFocus);
    bound(this, preference);
}

QRect PreferenceCheckBox::textRect(int width) const
{
    const int left = style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, this) + spaceBeforeText;
    // The height of 0 doesn't limit the result, which grows with the number of lines. With a width
    // of 200 and an indicator of 16, the text starts at 22 and wraps within 178 pixels. At least 1
    // pixel remains if the widget is narrower than the indicator.
    return fontMetrics().boundingRect(left, 0, qMax(1, width - left), 0, textFlags, text());
}

int PreferenceCheckBox::heightForWidth(int width) const
{
    return qMax(textRect(width).height(), style()->pixelMetric(QStyle::PM_IndicatorHeight, nullptr, this));
}

bool PreferenceCheckBox::hitButton(const QPoint &position) const
{
    // Clicks in the empty space to the right of the title don't switch the box.
    return rect().contains(position) && position.x() <= textRect(width()).right();
}

void PreferenceCheckBox::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionButton box;
    initStyleOption(&box);
    // Styles usually center the indicator in this rectangle. Limiting it to about one line keeps
    // the indicator beside the first line of a long title.
    box.rect.setHeight(
        qMin(height(), qMax(fontMetrics().height(), style()->pixelMetric(QStyle::PM_IndicatorHeight))));
    box.rect = style()->subElementRect(QStyle::SE_CheckBoxIndicator, &box, this);
    painter.drawPrimitive(QStyle::PE_IndicatorCheckBox, box);
    // On a dark background, the outline that the style draws is invisible.
    if (const KVAppearance &colors = KVAppearance::singleton(); colors.useDarkMode()) {
        painter.save();
        painter.setPen(colors.secondaryTextColor());
        // Moves the outline by half a pixel so that a line one pixel wide lies inside the box.
        painter.drawRect(QRectF(box.rect).adjusted(0.5, 0.5, -0.5, -0.5));
        painter.restore();
    }

    const QRect place = textRect(width());
    painter.drawText(QRect(place.topLeft(), rect().bottomRight()), textFlags, text());
    if (hasFocus()) {
        QStyleOptionFocusRect focus;
        focus.initFrom(this);
        focus.rect = place.adjusted(-2, 0, 2, 0) & rect();
        painter.drawPrimitive(QStyle::PE_FrameFocusRect, focus);
    }
}
