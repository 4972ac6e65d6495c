#pragma once

#include "controls/commands/itemkeys.h"
#include "controls/models/treeselection.h"
#include "controls/widgets/delayedrename.h"

#include <QPointer>
#include <QTimer>
#include <QTreeView>
#include <optional>

class InlineEditor;
class ItemTreeModel;
class QMenu;

// The tree of the list view and of the source list. A "row" counts from the top through all open folders.
//
// It keeps its own selection, since Qt's turns quadratic when many rows are sorted: ask and tell the methods
// below, not selectionModel(), which holds the current row only. Whatever the model does short of a reset,
// the same items stay selected and those on the screen stay where they are; after a re-sort (a layout change
// with VerticalSortHint) the scroll position stays. Cells are QSRPlainTextCell or its subclasses.
class KVOutlineView : public QTreeView {
    Q_OBJECT

public:
    // What the owner fills in; what it leaves empty is not offered.
    ItemKeyCommands keys; // a double click is openItems too
    std::function<void()> rightArrowKeyPressed; // before the key does what it always does
    // May change what people are about to select.
    std::function<void(RowSelection &proposed)> adjustSelection;
    // For the selection; for a clicked row outside it, for that row alone.
    std::function<void(QMenu *menu, const ItemList &items)> prepareContextMenu;
    std::function<QMimeData *(const ItemList &items)> dragData; // null: no drag
    std::function<Qt::DropActions(const QMimeData &data)> dragActions; // without it, only copying
    // False: a drop on this row is one on the ground between the rows.
    std::function<bool(const QMimeData &data, const ItemRef &row)> takesDrop;
    // The target is null for that ground, and for the owner then means its root.
    std::function<Qt::DropAction(const QMimeData &data, const ItemRef &target)> validateDrop;
    std::function<bool(const QMimeData &data, const ItemRef &target)> acceptDrop;

    explicit KVOutlineView(ItemTreeModel *model, QWidget *parent = nullptr); // the model outlives the view
    ~KVOutlineView() override;

    void setFontSize(int pixels); // the height of the rows follows

    int numberOfRows() const { return state().rows().count(); }
    ItemRef itemAtRow(int row) const { return state().rows().itemAt(row); } // null when there is none
    QModelIndex indexAtRow(int row) const { return state().rows().indexAt(row); }
    int rowForIndex(const QModelIndex &index) const { return state().rows().rowOf(index); } // -1: not shown
    int rowForVextalItem(const VextalItem &item) const;
    int firstVisibleRow() const;
    void scrollRowToVisible(int row);
    void scrollRowToTop(int row);

    const RowSelection &selectedRows() const { return state().selected(); } // until the next change
    ItemList selectedItems() const { return state().items(); }
    // These replace the selection, ask no adjustSelection and do not scroll.
    void setSelectedRows(RowSelection rows);
    void setSelectedItems(const ItemList &items); // none of them shown: nothing is selected
    void selectRow(int row); // no such row: nothing happens
    void selectAll() override; // as by people
    void expandAll(); // every level, and at once

    // For cells that the model calls editable; the field begins with their Qt::EditRole.
    void startEditing(int row, int column = 0);
    void endEditing(bool accept);
    InlineEditor *editor() const; // null unless a cell is being edited
    void takeEditorOf(KVOutlineView &other); // the edited item is shown here now

    void setRootIndex(const QModelIndex &index) override;
    void keyboardSearch(const QString &text) override;
    int indentationOf(const QModelIndex &index) const; // of its cell in the first column

Q_SIGNALS:
    void selectedItemsChanged();
    void focusEntered();
    // The field is gone by now, so an alert may follow. Not sent when the text is unchanged.
    void edited(const ItemRef &item, int column, const QString &text);

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void startDrag(Qt::DropActions actions) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void updateGeometries() override;
    void paintEvent(QPaintEvent *event) override;
    void drawRow(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    void followModel();
    void rowsHaveChanged();
    void forgetRows();
    TreeSelection &state() const; // brought up to date
    int rowPitch() const;
    int rowAt(const QPoint &position) const;
    void setCurrentRow(int row);
    void replaceSelection(RowSelection rows);
    void propose(RowSelection rows);
    void chooseRow(int row, Qt::KeyboardModifiers modifiers);
    bool moveWithKey(const QKeyEvent &event);
    void whenEdited(const std::optional<QString> &typed);
    void followEditedItem();
    void placeEditor();
    void setOutlinedRow(std::optional<int> row);
    std::pair<QModelIndex, Qt::DropAction> dropTarget(const QDropEvent &event) const;
    bool isOnDisclosure(const QModelIndex &index, const QPoint &position) const;
    void drawCells(QPainter &painter, QStyleOptionViewItem option, const QModelIndex &index) const;

    ItemTreeModel *m_model;

    // Rows and selection catch up with the model when they are next needed, so a burst of changes costs one.
    mutable TreeSelection m_state;
    mutable bool m_rowsAreStale = true;
    mutable bool m_wasSorted = false;
    mutable bool m_lostSelectedRows = false;
    mutable std::optional<int> m_wantedScrollValue; // until the scroll bar knows the new rows
    QTimer m_catchUp;

    QPersistentModelIndex m_pressed; // the cell on which the button went down
    QPoint m_pressPosition;
    bool m_pressedWasSelected = false;
    bool m_clickBroughtFocus = false; // such a click edits nothing
    DelayedRename m_pendingRename;
    QPersistentModelIndex m_edited;
    int m_editedColumn = 0;
    QPointer<InlineEditor> m_editor;
    std::optional<int> m_outlinedRow; // what a drop or a menu is for; -1: the whole view
    QString m_typed;
    QTimer m_typing;
};
