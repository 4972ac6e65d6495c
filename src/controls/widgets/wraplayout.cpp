#include "controls/widgets/wraplayout.h"

#include <QStyle>
#include <QWidget>
#include <algorithm>

WrapLayout::WrapLayout(QWidget *parent)
    : QLayout(parent)
{
}

WrapLayout::~WrapLayout()
{
    qDeleteAll(m_items);
}

void WrapLayout::addItem(QLayoutItem *item)
{
    m_items << item;
}

QLayoutItem *WrapLayout::takeAt(int index)
{
    return index >= 0 && index < count() ? m_items.takeAt(index) : nullptr;
}

static int usualWidth(const QLayoutItem &item)
{
    return std::max(item.sizeHint().width(), item.minimumSize().width());
}

static int leastWidth(const QLayoutItem &item)
{
    return item.minimumSize().width();
}

static bool expands(const QLayoutItem &item)
{
    return item.expandingDirections() & Qt::Horizontal;
}

Qt::Orientations WrapLayout::expandingDirections() const
{
    const bool canExpand = std::ranges::any_of(
        m_items, [](const QLayoutItem *item) { return !item->isEmpty() && expands(*item); });
    return canExpand ? Qt::Horizontal : Qt::Orientations();
}

QSize WrapLayout::withMargins(const QSize &size) const
{
    return size.grownBy(contentsMargins());
}

QList<WrapLayout::Line> WrapLayout::wrapped(int width, int (*neededWidth)(const QLayoutItem &)) const
{
    QList<Line> lines;
    int left = 0;
    for (QLayoutItem *item : m_items) {
        if (item->isEmpty())
            continue;
        const int needed = neededWidth(*item);
        if (lines.isEmpty() || left < spacing() + needed) {
            lines << Line();
            left = width + spacing();
        }
        lines.last() << item;
        left -= spacing() + needed;
    }
    return lines;
}

QList<WrapLayout::Line> WrapLayout::linesFor(int width) const
{
    const QList<Line> lines = wrapped(width, usualWidth);
    return lines.size() <= 2 ? lines : wrapped(width, leastWidth);
}

QList<int> WrapLayout::widthsOf(const Line &line, int width) const
{
    int usual = 0, least = 0, expanding = 0;
    for (const QLayoutItem *item : line) {
        usual += usualWidth(*item);
        least += leastWidth(*item);
        expanding += expands(*item);
    }
    const int room = width - int(line.size() - 1) * spacing();
    int spare = std::max(0, room - usual);
    QList<int> widths;
    for (const QLayoutItem *item : line) {
        int own = usualWidth(*item);
        if (room < usual) {
            const int smallest = leastWidth(*item);
            own = smallest + (own - smallest) * std::max(0, room - least) / std::max(1, usual - least);
        } else if (expands(*item)) {
            const int share = std::min(spare / expanding--, item->maximumSize().width() - own);
            own += share;
            spare -= share;
        }
        widths << own;
    }
    return widths;
}

static int heightOf(const QList<QLayoutItem *> &line, const QList<int> &widths)
{
    int height = 0;
    for (qsizetype index = 0; index < line.size(); ++index) {
        const QLayoutItem &item = *line[index];
        height = std::max(
            height, item.hasHeightForWidth() ? item.heightForWidth(widths[index]) : item.sizeHint().height());
    }
    return height;
}

int WrapLayout::heightForWidth(int width) const
{
    const QMargins margins = contentsMargins();
    const int room = width - margins.left() - margins.right();
    int height = -spacing();
    for (const Line &line : linesFor(room))
        height += heightOf(line, widthsOf(line, room)) + spacing();
    return std::max(0, height) + margins.top() + margins.bottom();
}

QSize WrapLayout::sizeHint() const
{
    QSize size(-spacing(), 0);
    for (const QLayoutItem *item : m_items) {
        if (item->isEmpty())
            continue;
        size.rwidth() += usualWidth(*item) + spacing();
        size.setHeight(std::max(size.height(), item->sizeHint().height()));
    }
    return withMargins(size);
}

QSize WrapLayout::minimumSize() const
{
    QSize size;
    for (const QLayoutItem *item : m_items)
        size = item->isEmpty() ? size : size.expandedTo(item->minimumSize());
    return withMargins(size);
}

void WrapLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    const QRect content = rect.marginsRemoved(contentsMargins());
    int y = content.y();
    for (const Line &line : linesFor(content.width())) {
        const QList<int> widths = widthsOf(line, content.width());
        const int height = heightOf(line, widths);
        int x = content.x();
        for (qsizetype index = 0; index < line.size(); ++index) {
            line[index]->setGeometry(QStyle::visualRect(
                parentWidget()->layoutDirection(), parentWidget()->rect(), {x, y, widths[index], height}));
            x += widths[index] + spacing();
        }
        y += height + spacing();
    }
}
