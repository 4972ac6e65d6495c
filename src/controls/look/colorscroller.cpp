/*
 * Draws slim scroll bars with a style of their own, which one shared object provides for all
 * areas. The style computes where the handle lies, and paints it there over the background of the
 * area's viewport. The same object is an event filter on the area itself, where it fills the
 * corner that the two bars leave free. Colors are looked up at each painting, so nothing has to be
 * updated here when the scheme changes.
 */
#include "controls/look/colorscroller.h"

#include "controls/look/appearance.h"

#include <QAbstractScrollArea>
#include <QEvent>
#include <QPainter>
#include <QProxyStyle>
#include <QScrollBar>
#include <QStyleOptionSlider>

namespace {
constexpr int scrollerWidth = 14;
// Space on each side of the handle: 14 - 2 * 3 leaves it 8 pixels thick, with ends of radius 4.
constexpr int knobInset = 3;
constexpr int shortestKnob = 36;

class VXColorScroller : public QProxyStyle {
public:
    VXColorScroller()
        : QProxyStyle("Fusion")
    {
    }

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        return metric == PM_ScrollBarExtent ? scrollerWidth
                                            : QProxyStyle::pixelMetric(metric, option, widget);
    }

    QRect subControlRect(
        ComplexControl, const QStyleOptionComplex *option, SubControl part, const QWidget *) const override
    {
        // The cast relies on this style being set on scroll bars only, as useColorScrollers()
        // does.
        const auto &bar = *static_cast<const QStyleOptionSlider *>(option);
        const bool isVertical = bar.orientation == Qt::Vertical;
        const int length = isVertical ? bar.rect.height() : bar.rect.width();
        // The length of the whole content: the range of values plus the page that is visible at
        // its end. It is at least 1 because it is a divisor, and has 64 bits because the range of
        // two ints can exceed an int.
        const qint64 whole = std::max<qint64>(qint64(bar.maximum) - bar.minimum + bar.pageStep, 1);
        // With a length of 500, a range of 0 to 900 and a page of 100, the handle gets 500 * 100 /
        // 1000 = 50 pixels. A page of 10 would give 5, so it is raised to 36, but never beyond the
        // length of the bar.
        const int knob = std::min(std::max(int(length * qint64(bar.pageStep) / whole), shortestKnob), length);
        // The handle travels only over the length that it leaves free, so at the maximum it ends
        // exactly at the end of the bar.
        const int start =
            sliderPositionFromValue(bar.minimum, bar.maximum, bar.sliderPosition, length - knob);
        const auto span = [&](int from, int size) {
            return isVertical ? QRect(0, from, bar.rect.width(), size)
                              : visualRect(bar.direction, bar.rect, QRect(from, 0, size, bar.rect.height()));
        };
        switch (part) {
        case SC_ScrollBarGroove:
            return bar.rect;
        case SC_ScrollBarSubPage:
            return span(0, start);
        case SC_ScrollBarSlider:
            return span(start, knob);
        case SC_ScrollBarAddPage:
            return span(start + knob, length - start - knob);
        // The arrow buttons get no area, since this style has none.
        default:
            return {};
        }
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
        const QWidget *widget) const override
    {
        const auto &bar = *static_cast<const QStyleOptionSlider *>(option);
        // The area is two levels up because QAbstractScrollArea puts each bar into a container
        // widget.
        const auto *area = qobject_cast<QAbstractScrollArea *>(widget->parentWidget()->parentWidget());
        if (area)
            painter->fillRect(bar.rect, background(*area));
        if (bar.minimum == bar.maximum)
            return;
        const KVAppearance &colors = KVAppearance::singleton();
        const bool isTouched = bar.state & (State_MouseOver | State_Sunken);
        const QRect knob = subControlRect(control, option, SC_ScrollBarSlider, widget)
            - QMargins(knobInset, knobInset, knobInset, knobInset);
        const double radius = scrollerWidth / 2.0 - knobInset;
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(isTouched ? colors.secondaryTextColor() : colors.buttonBorderColor());
        painter->drawRoundedRect(knob, radius, radius);
    }

    // Paints the corner between the scroll bars, which is the only visible part of a scroll area without a
    // frame. Areas without a corner may paint themselves, as fields do.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Returning false lets the area paint itself as usual; returning true replaces its own
        // painting.
        auto *area = event->type() == QEvent::Paint ? qobject_cast<QAbstractScrollArea *>(watched) : nullptr;
        if (!area || area->frameWidth() > 0 || !area->horizontalScrollBar()->isVisible()
            || !area->verticalScrollBar()->isVisible())
            return false;
        QPainter painter(area);
        painter.setClipRegion(QRegion(area->rect()) - area->viewport()->geometry());
        painter.fillRect(area->rect(), background(*area));
        return true;
    }

private:
    static QBrush background(const QAbstractScrollArea &area)
    {
        return area.viewport()->palette().brush(area.viewport()->backgroundRole());
    }
};
}

void useColorScrollers(QAbstractScrollArea *area)
{
    // setStyle() doesn't take ownership, so the style must outlive every bar that uses it. It is
    // never deleted.
    static auto *const style = new VXColorScroller;
    area->installEventFilter(style);
    for (QScrollBar *bar : {area->horizontalScrollBar(), area->verticalScrollBar()})
        bar->setStyle(style);
}
