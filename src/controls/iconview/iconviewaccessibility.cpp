/*
 * Describes the icon grid to screen readers as a flat list with one child for each index. Qt calls
 * the installed factory for a view and gets an AccessibleGrid, which makes an AccessibleItem when
 * an index is first asked for. The items store no texts or states but read them from the view at
 * each call, so they needn't be updated when the view changes. itemsChanged() and
 * selectionChanged() only announce that there is something new to read.
 */
#include "controls/iconview/iconviewaccessibility.h"

#include "controls/iconview/iconview.h"
#include "core/text/stringutils.h"

#include <QAccessibleWidget>
#include <QHash>

namespace {
// Represents a position in the grid, whichever item is there.
class AccessibleItem final : public QAccessibleInterface, public QAccessibleActionInterface {
public:
    AccessibleItem(QSRIconView &view, int index)
        : m_view(view)
        , m_index(index)
    {
    }

    int index() const { return m_index; }

    // An object can outlive its item. With 5 items left, the one for index 7 is invalid, and it
    // becomes valid again once there are 8.
    bool isValid() const override { return m_index < m_view.itemCount(); }
    QObject *object() const override { return nullptr; }
    QWindow *window() const override { return parent()->window(); }
    QAccessibleInterface *parent() const override { return QAccessible::queryAccessibleInterface(&m_view); }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    void setText(QAccessible::Text, const QString &) override { }

    QString text(QAccessible::Text kind) const override
    {
        if (isValid() && kind == QAccessible::Name)
            return m_view.dataSource().nameOfItemAtIndex(m_index);
        return isValid() && kind == QAccessible::Description ? description() : QString();
    }

    QRect rect() const override
    {
        // Moves the cell from viewport to screen coordinates: with the viewport at (300, 200), a
        // cell at (10, 20) is reported at (310, 220).
        return m_view.rectForItemAtIndex(m_index).translated(m_view.viewport()->mapToGlobal(QPoint()));
    }

    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.selectable = state.focusable = true;
        state.selected = m_view.selectionIndexes().contains(m_index);
        state.focused = m_view.hasFocus() && m_view.selectionIndexes().anchor() == m_index;
        state.offscreen = !m_view.visibleItems().contains(m_index);
        return state;
    }

    void *interface_cast(QAccessible::InterfaceType type) override
    {
        // The cast matters, because the second base class lies at another address than the object
        // itself, and a void pointer can't be adjusted later.
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface *>(this)
                                                    : nullptr;
    }
    QStringList actionNames() const override { return {pressAction(), setFocusAction()}; }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }
    void doAction(const QString &name) override
    {
        // openItems() takes no index, so the item has to be selected before it.
        m_view.selectItem(m_index, false);
        if (name == pressAction() && isValid())
            m_view.delegate().openItems();
    }

private:
    QString description() const
    {
        const MVXIconViewDataSourceProtocol &source = m_view.dataSource();
        QStringList parts;
        for (int line = 1; line <= m_view.metrics().annotationLines.size(); ++line)
            parts << source.annotationOfItemAtIndex(m_index, line);
        if (const int rating = source.ratingForItemAt(m_index); rating > 0)
            parts << ratingString(rating);
        // An annotation without text would leave a stray comma. This way "Paris", "" and "Louvre"
        // become "Paris, Louvre".
        parts.removeAll(QString());
        return parts.join(", ");
    }

    QSRIconView &m_view;
    const int m_index;
};

class AccessibleGrid final : public QAccessibleWidget {
public:
    explicit AccessibleGrid(QSRIconView &view)
        : QAccessibleWidget(&view, QAccessible::List)
        , m_view(view)
    {
    }

    // Registered objects belong to Qt's cache, which would otherwise keep them, with their
    // reference to the view, after the grid is gone.
    ~AccessibleGrid() override
    {
        for (const QAccessible::Id id : std::as_const(m_items))
            QAccessible::deleteAccessibleInterface(id);
    }

    int childCount() const override { return m_view.itemCount(); }

    // Registers an object once for each index and keeps its ID, so asking again gives the same
    // object. An index of -1 gives null, which childAt() and focusChild() rely on when there is no
    // item.
    QAccessibleInterface *child(int index) const override
    {
        if (index < 0 || index >= childCount())
            return nullptr;
        if (!m_items.contains(index))
            m_items[index] = QAccessible::registerAccessibleInterface(new AccessibleItem(m_view, index));
        return QAccessible::accessibleInterface(m_items[index]);
    }

    int indexOfChild(const QAccessibleInterface *child) const override
    {
        const auto *item = dynamic_cast<const AccessibleItem *>(child);
        return item ? item->index() : -1;
    }

    QAccessibleInterface *childAt(int x, int y) const override
    {
        return child(m_view.getItemIndexAtPoint(m_view.viewport()->mapFromGlobal(QPoint(x, y))));
    }

    QAccessibleInterface *focusChild() const override
    {
        return m_view.hasFocus() ? child(m_view.selectionIndexes().anchor())
                                 : QAccessibleWidget::focusChild();
    }

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.multiSelectable = state.extSelectable = m_view.canSelectMultipleItems();
        return state;
    }

private:
    QSRIconView &m_view;
    mutable QHash<int, QAccessible::Id> m_items;
};
}

void IconViewAccessibility::install()
{
    // Qt ignores a function that was installed before.
    QAccessible::installFactory([](const QString &, QObject *object) -> QAccessibleInterface * {
        // The function captures nothing, so each view installs the same pointer and Qt can
        // recognize it. Null for other objects lets Qt ask its other factories.
        auto *view = dynamic_cast<QSRIconView *>(object);
        return view ? new AccessibleGrid(*view) : nullptr;
    });
}

// followItems() calls this after it has replaced the selection, so childCount() already gives the
// new number.
void IconViewAccessibility::itemsChanged(QSRIconView &view)
{
    QAccessibleEvent event(&view, QAccessible::ObjectReorder);
    if (QAccessible::isActive())
        QAccessible::updateAccessibility(&event);
}

void IconViewAccessibility::selectionChanged(QSRIconView &view)
{
    if (!QAccessible::isActive())
        return;
    QAccessibleEvent selection(&view, QAccessible::SelectionWithin);
    QAccessible::updateAccessibility(&selection);
    // The focus is reported only while the view has it, so that a selection changed by the program
    // doesn't pull a screen reader away from another widget.
    if (const int current = view.selectionIndexes().anchor(); current >= 0 && view.hasFocus()) {
        QAccessibleEvent focus(&view, QAccessible::Focus);
        focus.setChild(current);
        QAccessible::updateAccessibility(&focus);
    }
}
