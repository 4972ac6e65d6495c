#pragma once

#include "catalog/changes/remembereditems.h"

#include <QPoint>
#include <QPointer>
#include <QScrollArea>
#include <QWidget>
#include <optional>
#include <typeinfo>

class ItemPlaces;

// Remembers what was under the pointer when people clicked. If the click has to wait, the photo or field may
// be in another place by then, and another one where it was.
class ClickedPlace {
public:
    ClickedPlace(const QWindow &window, const QPoint &position, bool hasShift);
    // The inspector deletes fields, such as the stars, while several photos are selected. Call this before
    // the click is given back, so that it goes to the same field of the photo selected after them.
    void findFieldAgain();
    // Where it is now in the same window. This scrolls to an item if necessary. Empty if people can't click
    // it any more.
    std::optional<QPoint> now() const;
    // Only for clicks with Shift, which also select what is in between: whether the view still shows the same
    // items in the same places.
    bool isUnchanged() const;
    const QObject *receiver() const; // the field or view that was clicked; null if it is gone
    void takeFocus() const; // as if people had clicked it
    // Gives the focus to the pane around a field that is gone. What people type next was meant for the field
    // and must not rate photos.
    void focusPane() const;

private:
    ItemPlaces *view() const; // null if the widget shows no items
    std::optional<QPoint> inWidget() const;
    ItemList itemsInSight() const;
    QString textAt(const QPoint &point) const;

    QPointer<QWidget> m_widget;
    QPointer<QScrollArea> m_pane; // null if it isn't in one, as items
    QPoint m_offset; // from the corner of the item or widget
    QPoint m_inField; // the same point, from the corner of the field
    const std::type_info *m_kindOfField = nullptr; // fields that people can't edit are of another kind
    RememberedItems m_item; // empty if there was none
    ItemList m_inSight; // only with Shift
    QString m_text; // people expect the same text there
};
