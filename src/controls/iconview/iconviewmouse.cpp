/*
 * Runs a small state machine over the viewport's mouse events. press() records the position and
 * scroll offset and picks a state, drag() turns that into a drag of items or a selection
 * rectangle, and release() finishes whatever is left. Some clicks can't be decided at the press,
 * so clickItem() stores an index in m_chooseAtRelease or m_renameAtRelease, and a drag or
 * double-click in between makes it void.
 */
#include "controls/iconview/iconviewmouse.h"

#include "controls/iconview/iconview.h"
#include "core/base/runloop.h"

#include <QMenu>
#include <QMouseEvent>

static constexpr int dragDistance = 5;
static constexpr int pointsPerMagnification = 180;
static constexpr double autoScrollSeconds = 1.0 / 60;

bool IconViewMouse::handle(QEvent &event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease: {
        const auto &mouse = static_cast<QMouseEvent &>(event);
        if (mouse.button() != Qt::LeftButton)
            return false; // the window handles the Back and Forward buttons
        if (event.type() == QEvent::MouseButtonPress)
            press(mouse);
        else if (event.type() == QEvent::MouseButtonDblClick)
            doubleClick(mouse);
        else
            release();
        return true;
    }
    case QEvent::MouseMove:
        // The release of the button is lost if an alert opens before it.
        if (const auto &mouse = static_cast<QMouseEvent &>(event); mouse.buttons() & Qt::LeftButton)
            drag(mouse.pos());
        else if (m_state != State::Idle)
            release();
        return true;
    case QEvent::ContextMenu: {
        const QPoint at = static_cast<QContextMenuEvent &>(event).pos();
        m_view.setFocus(Qt::MouseFocusReason);
        if (const int index = m_view.getItemIndexAtPoint(at); !m_view.selectionIndexes().contains(index))
            m_view.selectAllItemsBetween(index, index, false);
        showContextMenu(at);
        return true;
    }
    case QEvent::NativeGesture: {
        const auto &gesture = static_cast<QNativeGestureEvent &>(event);
        if (gesture.gestureType() != Qt::ZoomNativeGesture)
            return false;
        // A gesture value of 0.05 changes the cells by 9 points.
        m_view.resizeCellsBy(int(gesture.value() * pointsPerMagnification), false);
        return true;
    }
    default:
        return false;
    }
}

void IconViewMouse::press(const QMouseEvent &event)
{
    // A release can get lost, so whatever the last press left behind is cleared first.
    cancelPendingRename();
    m_chooseAtRelease = -1;
    m_view.setFocus(Qt::MouseFocusReason);
    m_pressedAt = m_pointer = event.pos();
    // The offset is kept with the point, so that the rectangle's starting corner can be worked out
    // again after the view has scrolled.
    m_pressedOffset = m_view.gridLayout().offset;
    const int index = m_view.getItemIndexAtPoint(m_pressedAt);
    m_state = index < 0 ? State::PressedOnGround : State::PressedOnItem;
    if (index < 0) {
        m_view.deselectAll();
        return;
    }
    clickItem(index, event.modifiers());
    // A Ctrl-click may just have removed the item from the selection.
    if (!m_view.selectionIndexes().contains(index))
        m_state = State::Idle; // nothing to drag
}

// This must not scroll, because the second click of a double-click must hit the same item.
void IconViewMouse::clickItem(int index, Qt::KeyboardModifiers modifiers)
{
    if (!m_view.canSelectMultipleItems())
        modifiers = Qt::NoModifier;
    // The order of the cases matters. Shift wins over Ctrl, and the last two cases are reached
    // only for a plain press on an item that is already selected. They change nothing yet: with
    // items 3 and 4 selected, a press on 4 keeps both, and the release then leaves only 4.
    const RowSelection &selection = m_view.selectionIndexes();
    if (modifiers & Qt::ShiftModifier)
        m_view.expandSelectionWithShiftToIndex(index);
    else if (!selection.contains(index))
        m_view.selectAllItemsBetween(index, index, modifiers & Qt::ControlModifier);
    else if (modifiers & Qt::ControlModifier)
        m_view.unselectAllItemsBetween(index, index);
    else if (selection.count() == 1 && m_view.nameRectForItemAtIndex(index).contains(m_pressedAt))
        m_renameAtRelease = index;
    else if (selection.count() > 1)
        m_chooseAtRelease = index; // until the button is released, people can drag the whole selection
}

void IconViewMouse::doubleClick(const QMouseEvent &event)
{
    const bool isPlain = !(event.modifiers() & (Qt::ControlModifier | Qt::ShiftModifier));
    // Qt sends the double-click event in place of the second press, so the state has to be set up
    // here.
    press(event);
    // The press may have landed on the name of the only selected item, which would start a rename
    // after the release.
    cancelPendingRename();
    if (isPlain && m_state == State::PressedOnItem) {
        // In the idle state, the release that follows no longer changes the selection.
        m_state = State::Idle;
        m_view.delegate().openItems();
    }
}

void IconViewMouse::drag(const QPoint &to)
{
    m_pointer = to;
    const QPoint moved = to - m_pressedAt;
    // The larger of the two distances counts: a move by (5, 3) is still a click, while (6, 0)
    // starts a drag.
    if (m_state == State::PressedOnItem
        && std::max(std::abs(moved.x()), std::abs(moved.y())) > dragDistance) {
        // All state is cleaned up before the drag starts, because nothing here may be touched
        // after it.
        m_state = State::Idle;
        cancelPendingRename();
        m_view.initiateDrag();
        return; // the view may have been deleted
    }
    if (m_state == State::PressedOnGround && m_view.canSelectMultipleItems()) {
        m_state = State::Band;
        m_autoScrolling.reset(RunLoop::every(autoScrollSeconds, &m_view, [this] { autoScroll(); }));
    }
    updateBand();
}

void IconViewMouse::release()
{
    const State state = std::exchange(m_state, State::Idle);
    if (state == State::Band)
        m_view.viewport()->update();
    m_autoScrolling.reset();
    // After a drag the state is idle, so the dragged selection isn't reduced to one item.
    if (const int index = std::exchange(m_chooseAtRelease, -1); index >= 0 && state == State::PressedOnItem)
        m_view.selectAllItemsBetween(index, index, false);
    // The rename waits, so that the press of a double-click can still cancel it.
    if (const int index = std::exchange(m_renameAtRelease, -1); index >= 0)
        m_pendingRename.start([this, index] { m_view.startEditItemAtIndex(index); });
    if (state != State::Idle)
        m_pendingRename.selectedByPeople();
}

void IconViewMouse::cancelPendingRename()
{
    m_renameAtRelease = -1;
    m_pendingRename.cancel();
}

QRect IconViewMouse::band() const
{
    return m_view.gridLayout().bandRect(m_pressedAt, m_pressedOffset, m_pointer);
}

void IconViewMouse::updateBand()
{
    if (!hasBand())
        return;
    RowSelection selection(m_view.itemCount());
    // The band can cover several separate ranges. Their end is exclusive, but setRange() takes the
    // last index, so the pair 4 and 7 selects items 4 to 6.
    for (const auto &[first, end] : m_view.gridLayout().itemsInBand(m_pressedAt, m_pressedOffset, m_pointer))
        selection.setRange(first, end - 1, true);
    m_view.viewport()->update();
    // Most moves of the pointer cover the same items as before, so the selection is set only if it
    // differs.
    if (selection != m_view.selectionIndexes())
        m_view.setSelection(std::move(selection));
}

void IconViewMouse::autoScroll()
{
    m_view.scrollBy(m_view.gridLayout().autoScrollDistance(m_pointer));
}

void IconViewMouse::showContextMenuOfSelection()
{
    const int index = m_view.selectionIndexes().first();
    m_view.scrollIndexToVisible(index);
    // The rectangle is read after scrolling, since that moves the cell. With nothing selected, the
    // menu opens in the middle of the view.
    showContextMenu((index < 0 ? m_view.viewport()->rect() : m_view.rectForItemAtIndex(index)).center());
}

void IconViewMouse::showContextMenu(const QPoint &at)
{
    // popup() returns while the menu is still open, so the menu lives on the heap and deletes
    // itself when it closes. An empty menu never opens and has to be deleted by hand.
    auto *menu = new QMenu(&m_view);
    m_view.delegate().menuNeedsUpdate(*menu);
    if (menu->isEmpty()) {
        delete menu;
        return;
    }
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(m_view.viewport()->mapToGlobal(at));
}
