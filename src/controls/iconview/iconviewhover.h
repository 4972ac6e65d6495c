#pragma once

#include <QPoint>
#include <QRect>
#include <functional>
#include <memory>
#include <optional>

class QAbstractScrollArea;
class QEvent;
class QObject;

// Keeps track of the cell under the pointer and its quick-edit button. Clicking the button or resting the
// pointer on it opens the quick-edit panel. The cells are items of the icon grid or rows of a list.
class IconViewHover {
public:
    struct Cells {
        std::function<int(const QPoint &point)> indexAt; // -1 if there is none at that point
        std::function<QRect(int index)> anchorRect; // empty if the item can't be edited
        std::function<void(int index)> redraw;
        std::function<void(int index, const QPoint &inWindow)> openQuickEdit;
    };

    IconViewHover(QAbstractScrollArea &view, Cells cells);
    ~IconViewHover();

    bool handle(QEvent &event); // takes events of the viewport; returns true if it has handled the event
    void update(); // call this when the cells have moved under the pointer

    int index() const { return m_index; }
    bool offersQuickEdit() const { return !m_anchor.isEmpty(); }
    const QRect &anchorRect() const { return m_anchor; }
    bool isOverAnchor() const { return m_pointer && m_anchor.contains(*m_pointer); }

private:
    void waitOnAnchor();
    void openQuickEdit();

    QAbstractScrollArea &m_view;
    const Cells m_cells;
    std::optional<QPoint> m_pointer; // empty while the pointer is outside the view
    int m_index = -1;
    QRect m_anchor; // the button of that cell; empty unless it's completely visible
    std::unique_ptr<QObject> m_waiting; // exists while the pointer is on the button
};
