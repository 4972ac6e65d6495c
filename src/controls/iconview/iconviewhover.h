#pragma once

#include <QObject>
#include <QPoint>
#include <memory>
#include <optional>

class QSRIconView;

// Which item of the icon grid is under the pointer, and its quick-edit anchor, which opens the panel when it
// is clicked or the pointer rests on it.
class IconViewHover {
public:
    explicit IconViewHover(QSRIconView &view)
        : m_view(view)
    {
    }

    bool handle(QEvent &event); // of the viewport; whether it is used up
    void update(); // the items have moved under the pointer

    int index() const { return m_index; }
    bool offersQuickEdit() const { return m_offersQuickEdit; }
    bool isOverAnchor() const;

private:
    QRect anchorRect() const;
    void waitOnAnchor();
    void openQuickEdit();

    QSRIconView &m_view;
    std::optional<QPoint> m_pointer; // empty outside the view
    int m_index = -1;
    bool m_offersQuickEdit = false;
    std::unique_ptr<QObject> m_waiting; // lives while the pointer is on the anchor
};
