/*
 * Records at construction what lay under a click, and later works out where a click on the same
 * thing would have to go. Over an item view it keeps the item and the offset from its corner;
 * elsewhere it keeps the text, the kind of field and the scroll pane around it. If the field has
 * been deleted since, findFieldAgain() has to run before now(), which asks inWidget() for the
 * point and converts it to window coordinates.
 */
#include "controls/dialogs/clickedplace.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/itemplaces.h"
#include "controls/editors/fieldparts.h"

#include <QAbstractItemView>
#include <QWindow>

static QWidget *widgetAt(QWidget &window, const QPoint &position)
{
    QWidget *child = window.childAt(position);
    return child ? child : &window;
}

// A field can consist of several widgets, but only the whole has a name.
static QWidget *fieldAround(QWidget *part)
{
    QWidget *parent = part->parentWidget();
    return part->accessibleName().isEmpty() && parent ? parent : part;
}

ClickedPlace::ClickedPlace(const QWindow &window, const QPoint &position, bool hasShift)
{
    QWidget *top = QWidget::find(window.winId());
    if (!top)
        return;
    m_widget = widgetAt(*top, position);
    m_offset = m_widget->mapFrom(top, position);
    if (!view()) {
        m_text = textAt(m_offset);
        for (QWidget *around = m_widget; around && !m_pane; around = around->parentWidget())
            m_pane = qobject_cast<QScrollArea *>(around);
        const QWidget &field = *fieldAround(m_widget);
        m_inField = m_widget->mapTo(&field, m_offset);
        m_kindOfField = &typeid(field);
    } else if (const ItemRef item = view()->itemAtPoint(m_offset)) {
        m_item.add(item);
        // A click at (130, 90) on an item with its corner at (100, 80) is kept as (30, 10). If the
        // item moves to (100, 200), inWidget() returns (130, 210).
        m_offset -= view()->placeOfItem(item).topLeft();
    }
    if (hasShift)
        m_inSight = itemsInSight();
}

ItemPlaces *ClickedPlace::view() const
{
    // The clicked widget is the inner one, so its parent is the view. Callers must make sure that
    // m_widget isn't null.
    return dynamic_cast<ItemPlaces *>(m_widget->parentWidget());
}

// The items at regular points, which are closer together than the items. Null where there is none.
ItemList ClickedPlace::itemsInSight() const
{
    constexpr int across = 45, down = 12;
    ItemList items;
    for (int y = 0; view() && y < m_widget->height(); y += down) {
        for (int x = 0; x < m_widget->width(); x += across)
            items << view()->itemAtPoint({x, y});
    }
    return items;
}

// Without Shift, m_inSight stays empty, so the answer means nothing for an item view.
bool ClickedPlace::isUnchanged() const
{
    const auto areSame = [](const ItemRef &one, const ItemRef &other) {
        return one && other ? one->sameItem(*other) : one == other;
    };
    return m_widget && std::ranges::equal(m_inSight, itemsInSight(), areSame);
}

// The text of a row, or the name of a field, because the inspector uses its fields for other values, too.
QString ClickedPlace::textAt(const QPoint &point) const
{
    if (const auto *list = qobject_cast<const QAbstractItemView *>(m_widget->parentWidget()))
        return list->indexAt(point).data().toString();
    return fieldAround(m_widget)->accessibleName();
}

void ClickedPlace::findFieldAgain()
{
    if (m_widget || !m_pane || m_text.isEmpty())
        return;
    QList<QWidget *> fields = m_pane->findChildren<QWidget *>();
    fields.removeIf([this](const QWidget *field) {
        // m_kindOfField can't be null here, because the constructor sets it whenever it looks for
        // a pane.
        return !field->isVisible() || field->accessibleName() != m_text || typeid(*field) != *m_kindOfField;
    });
    if (fields.size() != 1) // photos have two fields for a city
        return;
    m_widget = widgetAt(*fields.first(), m_inField);
    m_offset = m_widget->mapFrom(fields.first(), m_inField);
}

std::optional<QPoint> ClickedPlace::inWidget() const
{
    ItemPlaces *items = view();
    if (!items)
        return textAt(m_offset) == m_text ? std::optional(m_offset) : std::nullopt;
    // A click between the items stays valid only while no item has moved to that point.
    if (m_item.count() == 0)
        return items->itemAtPoint(m_offset) ? std::nullopt : std::optional(m_offset);
    const ItemRef item = m_item.find().first();
    if (!item || items->placeOfItem(item).isEmpty())
        return {};
    // Scrolling moves the item, so its place is asked for again below.
    if (!m_widget->rect().contains(items->placeOfItem(item).topLeft() + m_offset))
        items->scrollToItem(item);
    return items->placeOfItem(item).topLeft() + m_offset;
}

std::optional<QPoint> ClickedPlace::now() const
{
    const std::optional<QPoint> point = m_widget && m_widget->isVisible() ? inWidget() : std::nullopt;
    if (!point)
        return {};
    QWidget *window = m_widget->window();
    const QPoint inWindow = m_widget->mapTo(window, *point);
    // Fails if another widget covers the point or it has been scrolled out of sight.
    return widgetAt(*window, inWindow) == m_widget ? std::optional(inWindow) : std::nullopt;
}

// What people see as one field can consist of several widgets, which pass the focus on.
const QObject *ClickedPlace::receiver() const
{
    return m_widget && m_widget->focusProxy() ? m_widget->focusProxy() : m_widget.data();
}

void ClickedPlace::takeFocus() const
{
    focusAsIfClicked(m_widget);
}

void ClickedPlace::focusPane() const
{
    if (m_pane)
        m_pane->setFocus(Qt::MouseFocusReason);
}
