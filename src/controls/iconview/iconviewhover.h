#pragma once

#include <QPoint>
#include <QRect>
#include <functional>
#include <memory>
#include <optional>

class QAbstractScrollArea;
class QEvent;
class QObject;

// Which cell of a view is under the pointer, and its quick-edit anchor, which opens the panel when it is
// clicked or the pointer rests on it. The cells are items of the icon grid, or rows of a list.
class IconViewHover {
public:
    struct Cells {
        std::function<int(const QPoint &point)> indexAt; // -1 between them
        std::function<QRect(int index)> anchorRect; // empty: it cannot be edited
        std::function<void(int index)> redraw;
        std::function<void(int index, const QPoint &inWindow)> openQuickEdit;
    };

    IconViewHover(QAbstractScrollArea &view, Cells cells);
    ~IconViewHover();

    bool handle(QEvent &event); // of the viewport; whether it is used up
    void update(); // the cells have moved under the pointer

    int index() const { return m_index; }
    bool offersQuickEdit() const { return !m_anchor.isEmpty(); }
    const QRect &anchorRect() const { return m_anchor; }
    bool isOverAnchor() const { return m_pointer && m_anchor.contains(*m_pointer); }

private:
    void waitOnAnchor();
    void openQuickEdit();

    QAbstractScrollArea &m_view;
    const Cells m_cells;
    std::optional<QPoint> m_pointer; // empty outside the view
    int m_index = -1;
    QRect m_anchor; // of that cell, while all of it is in sight
    std::unique_ptr<QObject> m_waiting; // lives while the pointer is on the anchor
};
