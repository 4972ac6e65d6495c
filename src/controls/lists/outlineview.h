#pragma once

#include "controls/commands/itemkeys.h"
#include "controls/dialogs/itemplaces.h"
#include "controls/models/treeselection.h"
#include "controls/widgets/delayedrename.h"

#include <QPointer>
#include <QTimer>
#include <QTreeView>
#include <optional>

class InlineEditor;
class ItemTreeModel;
class QMenu;

// The tree view of the list view and the source list. Rows are counted from the top, including the contents
// of open folders.
//
// It keeps its own selection, because Qt's selection model becomes very slow when many rows are sorted. Use
// the functions below instead of selectionModel(), which only knows the current row. Unless the model is
// reset, the same items stay selected and the visible rows stay in place. After sorting (a layout change with
// VerticalSortHint), only the scroll position is kept. Cells must be a QSRPlainTextCell or a subclass.
class KVOutlineView : public QTreeView, public ItemPlaces {
    Q_OBJECT

public:
    // The owner sets these functions. What it leaves empty isn't available.
    ItemKeyCommands keys; // a double-click also runs openItems
    std::function<void()> rightArrowKeyPressed; // called before the key does what it usually does
    // Can change what people are about to select.
    std::function<void(RowSelection &proposed)> adjustSelection;
    // Gets the selected items, or just the clicked one if it isn't selected.
    std::function<void(QMenu *menu, const ItemList &items)> prepareContextMenu;
    std::function<QMimeData *(const ItemList &items)> dragData; // null prevents the drag
    std::function<Qt::DropActions(const QMimeData &data)> dragActions; // if empty, items can only be copied
    // Returns false if a drop on this row should count as a drop on the empty area.
    std::function<bool(const QMimeData &data, const ItemRef &row)> takesDrop;
    // The target is null for the empty area; the owner then uses its root.
    std::function<Qt::DropAction(const QMimeData &data, const ItemRef &target)> validateDrop;
    std::function<bool(const QMimeData &data, const ItemRef &target)> acceptDrop;

    // The model must outlive the view.
    explicit KVOutlineView(ItemTreeModel *model, QWidget *parent = nullptr);
    ~KVOutlineView() override;

    void setFontSize(int pixels); // also adjusts the row height

    int numberOfRows() const { return state().rows().count(); }
    ItemRef itemAtRow(int row) const { return state().rows().itemAt(row); } // null if there is no such row
    QModelIndex indexAtRow(int row) const { return state().rows().indexAt(row); }
    // -1 if it isn't shown.
    int rowForIndex(const QModelIndex &index) const { return state().rows().rowOf(index); }
    int rowForVextalItem(const VextalItem &item) const;
    int firstVisibleRow() const;
    void scrollRowToVisible(int row);
    void scrollRowToTop(int row);

    const RowSelection &selectedRows() const { return state().selected(); } // valid until the next change
    ItemList selectedItems() const { return state().items(); }
    // These replace the selection without calling adjustSelection or scrolling.
    void setSelectedRows(RowSelection rows);
    void setSelectedItems(const ItemList &items); // if none is shown, nothing is selected
    void selectRow(int row); // does nothing if there is no such row
    void selectAll() override; // as if people had done it
    void expandAll(); // opens all levels immediately
    ItemList openFolders() const; // from top to bottom
    void setOpenFolders(const ItemList &folders); // parents first; closes all others

    // Only for cells that the model says are editable. The field starts with their Qt::EditRole.
    void startEditing(int row, int column = 0);
    void endEditing(bool accept);
    InlineEditor *editor() const; // null if no cell is being edited
    void takeEditorOf(KVOutlineView &other); // call this when the edited item is now shown in this view

    ItemRef itemAtPoint(const QPoint &point) const override { return itemAtRow(rowAt(point)); }
    QRect placeOfItem(const ItemRef &item) const override;
    void scrollToItem(const ItemRef &item) override { scrollRowToVisible(rowForVextalItem(*item)); }

    void setRootIndex(const QModelIndex &index) override;
    void keyboardSearch(const QString &text) override;
    int indentationOf(const QModelIndex &index) const; // indentation of the row's cell in the first column

Q_SIGNALS:
    void selectedItemsChanged();
    void focusEntered();
    // Sent after the field has closed, so an alert may follow. Not sent if the text hasn't changed.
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
    TreeSelection &state() const; // updates the rows and the selection first if necessary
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

    // Rows and selection are updated when they are next needed, so many changes in a row cost only one
    // update.
    mutable TreeSelection m_state;
    mutable bool m_rowsAreStale = true;
    mutable bool m_wasSorted = false;
    mutable bool m_lostSelectedRows = false;
    mutable std::optional<int> m_wantedScrollValue; // kept until the scroll bar knows the new rows
    QTimer m_catchUp;

    QPersistentModelIndex m_pressed; // the cell where the mouse button was pressed
    QPoint m_pressPosition;
    bool m_pressedWasSelected = false;
    DelayedRename m_pendingRename{this};
    QPersistentModelIndex m_edited;
    int m_editedColumn = 0;
    QPointer<InlineEditor> m_editor;
    std::optional<int> m_outlinedRow; // the row that a drop or menu refers to; -1 for the whole view
    QString m_typed;
    QTimer m_typing;
};
