/*
 * Turns keys, clicks, menus and drags on the list into changes of the selection, renames and
 * drops. Arrow keys, typed names and clicks on rows end in chooseRow, which changes a copy of the
 * selection and hands it to propose. A mouse press stores its index in m_pressed, and the move,
 * release or double click that follows decides what becomes of it. Drops go through dropTarget,
 * which dragMoveEvent and dropEvent both ask, so the outline and the drop follow the same rules.
 */
#include "controls/lists/outlineview.h"

#include "catalog/items/vextalitem.h"
#include "controls/models/itemtreemodel.h"

#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>

bool KVOutlineView::event(QEvent *event)
{
    // QWidget::event would use Tab and Backtab to move the focus before keyPressEvent sees them,
    // so the key handlers get them here first.
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        if ((key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab) && keys.handleKey(*key))
            return true;
    }
    return QTreeView::event(event);
}

void KVOutlineView::focusInEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusInEvent(event); // QAbstractItemView would make the first row the current one
    // drawRow gives selected rows another color while the view has the focus, so they must be
    // painted again.
    viewport()->update();
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        Q_EMIT focusEntered();
}

void KVOutlineView::chooseRow(int row, Qt::KeyboardModifiers modifiers)
{
    RowSelection rows = selectedRows();
    // Shift selects from the anchor to the row and leaves the anchor alone: if it is 3,
    // Shift-clicks on 6 and then on 8 give 3 to 6 and 3 to 8. Without an anchor, Shift is ignored
    // and the row becomes the anchor.
    if ((modifiers & Qt::ShiftModifier) && rows.anchor() >= 0) {
        if (modifiers & Qt::ControlModifier)
            rows.setRange(rows.anchor(), row, true);
        else
            rows.selectOnly(rows.anchor(), row);
    } else {
        if (modifiers & Qt::ControlModifier)
            rows.toggle(row);
        else
            rows.selectOnly(row);
        rows.setAnchor(row);
    }
    setCurrentRow(row);
    propose(std::move(rows));
    m_pendingRename.selectedByPeople();
}

bool KVOutlineView::moveWithKey(const QKeyEvent &event)
{
    static const QHash<int, CursorAction> moves = {{Qt::Key_Up, MoveUp}, {Qt::Key_Down, MoveDown},
        {Qt::Key_Left, MoveLeft}, {Qt::Key_Right, MoveRight}, {Qt::Key_Home, MoveHome},
        {Qt::Key_End, MoveEnd}, {Qt::Key_PageUp, MovePageUp}, {Qt::Key_PageDown, MovePageDown}};
    const auto move = moves.constFind(event.key());
    // With Alt, these keys mean Back and Forward.
    if (move == moves.cend() || (event.modifiers() & Qt::AltModifier))
        return false;
    const bool isSideways = *move == MoveLeft || *move == MoveRight;
    if (*move == MoveRight && rightArrowKeyPressed && !(event.modifiers() & Qt::ControlModifier))
        rightArrowKeyPressed();
    const int gap = selectedRows().gap(); // Qt doesn't know where the selected rows were
    // Left and Right can fold or unfold a folder in moveCursor, which changes the rows. So this
    // index is persistent, and the row of the next one is looked up afterwards.
    const QPersistentModelIndex current = currentIndex();
    const QModelIndex next = moveCursor(*move, event.modifiers());
    // With a gap at 5, Up goes to row 4 and Down to row 5, the row that now stands where the
    // selected ones were. At either end of the list the result is out of range, and the key is
    // taken without any change.
    int row = rowForIndex(next);
    if (gap >= 0 && (*move == MoveUp || *move == MoveDown))
        row = *move == MoveUp ? gap - 1 : gap;
    if (row < 0 || row >= numberOfRows() || (isSideways && (next == current || gap >= 0)))
        return true;
    scrollRowToVisible(row);
    // Leaves out Ctrl, with which chooseRow would toggle the row.
    chooseRow(row, event.modifiers() & Qt::ShiftModifier);
    return true;
}

void KVOutlineView::keyPressEvent(QKeyEvent *event)
{
    // Key_Space to Key_9 covers the space, the digits and signs such as the hyphen and the period.
    // Letters are outside the range, so handleKey sees them first even within a name.
    const bool continuesName = m_typing.isActive() && event->key() >= Qt::Key_Space
        && event->key() <= Qt::Key_9 && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (continuesName) // so that typing "IMG_20" doesn't set a rating
        return keyboardSearch(event->text());
    if (keys.handleKey(*event) || moveWithKey(*event))
        return;
    const bool isPlain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (event->matches(QKeySequence::SelectAll)) {
        selectAll();
    } else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter
        || event->key() == Qt::Key_F2) {
        if (selectedRows().count() == 1)
            startEditing(selectedRows().first());
        event->setAccepted(editor()); // otherwise a dialog's default button gets the key
    } else if (isPlain && !event->text().isEmpty() && event->text().front().isPrint()) {
        keyboardSearch(event->text());
    } else {
        event->ignore();
    }
}

void KVOutlineView::keyboardSearch(const QString &text)
{
    if (!m_typing.isActive())
        m_typed.clear();
    m_typed += text;
    m_typing.start(2 * QApplication::keyboardInputInterval());
    // The first letter moves to the next name that begins with it. With more letters, the current name may
    // still match.
    const int start = std::max(rowForIndex(currentIndex()) + (m_typed.size() == 1), 0);
    const int count = numberOfRows();
    // With 10 rows and row 4 current, a first letter is looked for from row 5 on and reaches row 4
    // last. The remainder also brings a start just past the last row back to 0, and an empty list
    // skips the loop.
    for (int i = 0; i < count; ++i) {
        const int row = (start + i) % count;
        if (itemAtRow(row)->name().startsWith(m_typed, Qt::CaseInsensitive)) {
            scrollRowToVisible(row);
            return chooseRow(row, Qt::NoModifier);
        }
    }
}

bool KVOutlineView::isOnDisclosure(const QModelIndex &index, const QPoint &position) const
{
    if (index.column() != 0 || !itemsExpandable() || !m_model->hasChildren(index))
        return false;
    const int x = position.x() - columnViewportPosition(0);
    // The strip that reacts is one indentation wide plus 4 pixels at its left. With an indentation
    // of 20, an item indented by 40 has it from 16 to 39.
    return x < indentationOf(index) && x >= indentationOf(index) - indentation() - 4;
}

void KVOutlineView::mousePressEvent(QMouseEvent *event)
{
    endEditing(true);
    // While this is invalid, moves and releases do nothing. It stays so after a press on an arrow,
    // on empty space or with another button.
    m_pressed = QModelIndex();
    if (event->button() != Qt::LeftButton) // the window handles the Back and Forward buttons
        return event->setAccepted(event->button() == Qt::RightButton);
    const QModelIndex index = indexAt(event->pos());
    if (isOnDisclosure(index, event->pos()))
        return setExpanded(index, !isExpanded(index));
    const int row = rowForIndex(index);
    const bool isPlain = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
    if (row < 0) {
        if (isPlain)
            propose(RowSelection(numberOfRows()));
        return;
    }
    m_pressed = index;
    m_pressPosition = event->pos();
    // For a row that was selected, chooseRow waits until the release. Called now, it would reduce
    // several selected rows to this one before they could be dragged.
    m_pressedWasSelected = isPlain && selectedRows().contains(row); // this may be the start of a drag
    if (!m_pressedWasSelected)
        chooseRow(row, event->modifiers());
}

void KVOutlineView::mouseMoveEvent(QMouseEvent *event)
{
    if (!(event->buttons() & Qt::LeftButton) || !m_pressed.isValid()
        || (event->pos() - m_pressPosition).manhattanLength() < QApplication::startDragDistance())
        return;
    const bool isSelected = selectedRows().contains(rowForIndex(m_pressed));
    // Cleared even if nothing can be dragged, so that a press starts one drag at most and the
    // release after it doesn't change the selection.
    m_pressed = QModelIndex();
    if (dragData && isSelected)
        startDrag(Qt::CopyAction);
}

void KVOutlineView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    const int row = rowForIndex(m_pressed);
    if (row < 0 || !m_pressedWasSelected)
        return;
    // Counted before chooseRow reduces the selection: a click on one of three selected rows
    // selects that row but doesn't rename it. m_pressed stays set, because the lambda reads it
    // when it runs.
    if (selectedRows().count() == 1)
        m_pendingRename.start([this] { startEditing(rowForIndex(m_pressed), m_pressed.column()); });
    chooseRow(row, Qt::NoModifier);
}

void KVOutlineView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    // The first click left m_pressed set. After a click on an arrow it is invalid, so a quick
    // second click counts as a press and folds the item back.
    const bool isOnPressedRow = index.isValid() && rowForIndex(index) == rowForIndex(m_pressed);
    if (event->button() != Qt::LeftButton || !isOnPressedRow || (event->modifiers() & Qt::ControlModifier))
        return mousePressEvent(event);
    m_pressed = QModelIndex();
    if (const auto open = keys.openItems; open && selectedRows().contains(rowForIndex(index)))
        open();
}

void KVOutlineView::contextMenuEvent(QContextMenuEvent *event)
{
    if (!prepareContextMenu)
        return;
    const bool isByMouse = event->reason() == QContextMenuEvent::Mouse;
    const int row = isByMouse ? rowAt(event->pos()) : selectedRows().first();
    QPoint position = event->globalPos();
    if (!isByMouse && row >= 0) {
        scrollRowToVisible(row);
        position = viewport()->mapToGlobal(visualRect(indexAtRow(row)).center());
    }
    const bool isForSelection = row < 0 || selectedRows().contains(row);
    auto menu = std::make_unique<QMenu>(this);
    prepareContextMenu(menu.get(), isForSelection ? selectedItems() : ItemList{itemAtRow(row)});
    if (menu->isEmpty())
        return;
    setOutlinedRow(isForSelection ? std::nullopt : std::optional(row));
    connect(menu.get(), &QMenu::aboutToHide, this, [this] { setOutlinedRow(std::nullopt); });
    // Up to here, returning deletes the menu. popup() doesn't wait for a choice, so from now on
    // the menu has to delete itself when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu.release()->popup(position);
}

void KVOutlineView::startDrag(Qt::DropActions actions)
{
    const ItemList items = selectedItems();
    QMimeData *data = dragData && !items.isEmpty() ? dragData(items) : nullptr;
    if (!data)
        return;
    constexpr int iconSide = 32;
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    const auto icon = indexAtRow(selectedRows().first()).data(Qt::DecorationRole).value<QIcon>();
    drag->setPixmap(icon.pixmap(QSize(iconSide, iconSide), devicePixelRatioF()));
    drag->exec(dragActions ? dragActions(*data) : actions, Qt::CopyAction);
}

void KVOutlineView::setOutlinedRow(std::optional<int> row)
{
    // No value means no outline, -1 the whole list, and 0 or more a row.
    if (std::exchange(m_outlinedRow, row) != row)
        viewport()->update();
}

void KVOutlineView::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(validateDrop && acceptDrop); // whether people can drop it depends on the row
    if (event->isAccepted())
        setState(DraggingState);
}

std::pair<QModelIndex, Qt::DropAction> KVOutlineView::dropTarget(const QDropEvent &event) const
{
    if (!validateDrop || !acceptDrop)
        return {{}, Qt::IgnoreAction};
    // If the row doesn't take the data, the index becomes invalid, and validateDrop is asked about
    // the item that the model gives for that.
    QModelIndex index = indexAt(event.position().toPoint()).siblingAtColumn(0);
    if (index.isValid() && takesDrop && !takesDrop(*event.mimeData(), m_model->itemAt(index)))
        index = QModelIndex();
    return {index, validateDrop(*event.mimeData(), m_model->itemAt(index))};
}

void KVOutlineView::dragMoveEvent(QDragMoveEvent *event)
{
    QTreeView::dragMoveEvent(event); // scrolls if the pointer is near the edges
    const auto [index, action] = dropTarget(*event);
    event->setDropAction(action);
    event->setAccepted(action != Qt::IgnoreAction);
    setOutlinedRow(event->isAccepted() ? std::optional(rowForIndex(index)) : std::nullopt);
}

void KVOutlineView::dragLeaveEvent(QDragLeaveEvent *event)
{
    QTreeView::dragLeaveEvent(event);
    setOutlinedRow(std::nullopt);
}

void KVOutlineView::dropEvent(QDropEvent *event)
{
    // QTreeView::dropEvent isn't called, as it would give the data to the model, so the scrolling
    // and the dragging state are ended here.
    stopAutoScroll();
    setState(NoState);
    setOutlinedRow(std::nullopt);
    const auto [index, action] = dropTarget(*event);
    event->setDropAction(action);
    // Without acceptDrop, dropTarget returns IgnoreAction, so an empty function isn't called.
    const auto accept = acceptDrop;
    event->setAccepted(action != Qt::IgnoreAction && accept(*event->mimeData(), m_model->itemAt(index)));
}
