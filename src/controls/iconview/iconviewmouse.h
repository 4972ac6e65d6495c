#pragma once

#include "controls/widgets/delayedrename.h"

#include <QRect>
#include <memory>

class QMouseEvent;
class QSRIconView;

// Handles the mouse in the icon grid: clicks, the selection rectangle, the start of a drag, the context menu,
// and pinching on a touchpad.
class IconViewMouse {
public:
    explicit IconViewMouse(QSRIconView &view)
        : m_view(view)
        , m_pendingRename(&view)
    {
    }

    bool handle(QEvent &event); // takes events of the viewport; returns true if it has handled the event
    void showContextMenuOfSelection(); // used for the menu key

    bool hasBand() const { return m_state == State::Band; }
    QRect band() const;
    void updateBand(); // call this when the view has scrolled under the selection rectangle
    void cancelPendingRename();
    DelayedRename &delayedRename() { return m_pendingRename; }

private:
    enum class State { Idle, PressedOnItem, PressedOnGround, Band };

    void press(const QMouseEvent &event);
    void clickItem(int index, Qt::KeyboardModifiers modifiers);
    void doubleClick(const QMouseEvent &event);
    void drag(const QPoint &to);
    void release();
    void autoScroll();
    void showContextMenu(const QPoint &at);

    QSRIconView &m_view;
    State m_state = State::Idle;
    QPoint m_pressedAt, m_pointer;
    qint64 m_pressedOffset = 0;
    int m_renameAtRelease = -1, m_chooseAtRelease = -1;
    DelayedRename m_pendingRename;
    std::unique_ptr<QObject> m_autoScrolling; // exists while the view scrolls automatically
};
