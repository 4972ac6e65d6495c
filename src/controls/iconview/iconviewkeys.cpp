/*
 * Turns key presses into commands, selection moves and a search by typed letters. handle() offers
 * each key in a fixed order: Alt combinations, a search in progress, the shared commands, the
 * grid's own keys, and last the start of a new search. The first step that accepts the key ends
 * the chain, so changing the order changes what a key means.
 */
#include "controls/iconview/iconviewkeys.h"

#include "controls/iconview/iconview.h"
#include "controls/iconview/iconviewmouse.h"

#include <QKeyEvent>

static constexpr int typingPauseMs = 800;
static constexpr int cellSizeStep = 10;

// The lambdas ask the view for its delegate on each call, so they don't keep an old delegate if it
// is replaced.
IconViewKeys::IconViewKeys(QSRIconView &view)
    : m_view(view)
    , m_commands{
          .tabKeyPressed = [&view](bool shift) { view.delegate().tabKeyPressed(shift); },
          .toggleQuickLook = [&view] { view.delegate().toggleQuickLook(true); },
          .showTavQuickLook = [&view] { view.delegate().showTavQuickLook(); },
          .deleteSelectedItems = [&view] { view.delegate().deleteSelectedItems(); },
          .deleteSelectedItemsANDOriginalFiles =
              [&view] { view.delegate().deleteSelectedItemsANDOriginalFiles(); },
          .openItems = [&view] { view.delegate().openItems(); },
          .changeRating = [&view](int rating) { return view.delegate().changeRating(rating); },
      }
{
}

bool IconViewKeys::handleTab(const QKeyEvent &event)
{
    return (event.key() == Qt::Key_Tab || event.key() == Qt::Key_Backtab) && m_commands.handleKey(event);
}

bool IconViewKeys::handle(const QKeyEvent &event)
{
    const int key = event.key();
    if (event.modifiers() & Qt::AltModifier)
        return handleAltKey(key);
    // While people type a name, spaces and digits belong to it: typing "IMG_2" must not rate a photo.
    if (!m_typing.hasExpired() && typeSelect(event))
        return true;
    // This doesn't consume the key; it goes on to the steps below.
    if (m_view.mode() == QSRIconViewMode::Strip && (key == Qt::Key_Up || key == Qt::Key_Down)
        && !(event.modifiers() & Qt::ControlModifier))
        m_view.delegate().handleNonCommandKey(key);
    return m_commands.handleKey(event) || handleOwnKey(key, event.modifiers() & Qt::ShiftModifier)
        || typeSelect(event);
}

// With Alt, the arrow keys mean Back and Forward in the window.
bool IconViewKeys::handleAltKey(int key)
{
    if (key != Qt::Key_Plus && key != Qt::Key_Minus)
        return false;
    if (m_view.mode() == QSRIconViewMode::Grid)
        m_view.resizeCellsBy(key == Qt::Key_Plus ? cellSizeStep : -cellSizeStep, true);
    else if (key == Qt::Key_Plus)
        m_view.delegate().showTavQuickLook();
    return true;
}

bool IconViewKeys::handleOwnKey(int key, bool shift)
{
    const IconGridLayout layout = m_view.gridLayout();
    switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // Return has a control character as its text, so typeSelect() refuses it too and the key
        // stays unhandled.
        if (m_view.selectionIndexes().count() != 1)
            return false;
        m_view.startEditItemAtIndex(m_view.selectionIndexes().first());
        if (!m_view.weAreEditing())
            return false; // the key is for the window's default button
        break;
    case Qt::Key_Left:
    case Qt::Key_Right:
        moveSelection(key == Qt::Key_Left ? -1 : 1, shift);
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
        moveSelection((key == Qt::Key_Up ? -1 : 1) * m_view.numItemsPerRow(), shift);
        break;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        m_view.scrollBy((key == Qt::Key_PageUp ? -1 : 1) * layout.viewportLength());
        break;
    case Qt::Key_Home:
    case Qt::Key_End:
        m_view.scrollBy((key == Qt::Key_Home ? -1 : 1) * layout.maximumOffset());
        break;
    default:
        return false;
    }
    m_view.delegate().closeQuickEdit();
    // A default timer has already expired, so the next letter starts a new search.
    m_typing = {};
    return true;
}

// The index is -1 if typeSelect() finds no match.
void IconViewKeys::select(int index)
{
    m_view.selectItem(index, false);
    m_view.m_mouse->delayedRename().selectedByPeople();
}

// Moves from the end of the selection that is in the direction of the step, or from where the selected items
// were before they disappeared.
void IconViewKeys::moveSelection(int step, bool extend)
{
    const RowSelection &selection = m_view.selectionIndexes();
    const int gap = selection.gap();
    // There is no useful starting point here, so a forward step goes to the last item and a
    // backward step to the first.
    if (gap < 0 && (selection.isEmpty() || selection.isAll())) {
        select(step > 0 ? m_view.itemCount() - 1 : 0);
        return;
    }
    // With a gap at 5, Right starts from 4 and lands on 5, while Left starts from 5 and lands on
    // 4. With items 3 to 6 selected, Right goes to 7 and Left to 2.
    const int from = gap >= 0 ? gap - (step > 0) : step > 0 ? selection.last() : selection.first();
    const int to = from + step;
    // A step beyond the ends is dropped, not shortened, so Down in the last row leaves the
    // selection as it is.
    if (to < 0 || to >= m_view.itemCount())
        return;
    if (extend && gap < 0) {
        m_view.scrollIndexToVisible(to);
        m_view.selectAllItemsBetween(from, to, true);
    } else {
        select(to);
    }
}

bool IconViewKeys::typeSelect(const QKeyEvent &event)
{
    const QString text = event.text();
    if (text.isEmpty() || !text.front().isPrint()
        || event.modifiers() & (Qt::ControlModifier | Qt::MetaModifier))
        return false;
    // Typing "i" and then "m" within 800 ms looks for "im"; after a longer pause it looks for "m".
    // Each letter restarts the pause.
    m_typed = m_typing.hasExpired() ? text : m_typed + text;
    select(m_view.delegate().itemIndexForString(m_typed));
    m_typing.setRemainingTime(typingPauseMs);
    return true;
}
