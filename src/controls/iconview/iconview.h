#pragma once

#include "controls/dialogs/itemplaces.h"
#include "controls/iconview/icongridlayout.h"
#include "controls/iconview/iconpages.h"
#include "controls/models/rowselection.h"

#include <QAbstractScrollArea>
#include <memory>

class IconNameEditor;
class IconViewDrops;
class IconViewHover;
class IconViewKeys;
class IconViewMouse;
class Progress;
class QDrag;
class QHelpEvent;
class QPrinter;
class Result;

enum class QSRIconViewMode { Strip = 0, Grid = 1, Page = 2 };

// Shows items as pictures in cells of the same size: in a grid, in a strip, or as a page of a contact sheet.
// It paints only visible cells and stores one bit per item, so it can show any number of items. It knows
// nothing about the items, but asks its data source and notifies its delegate. Remove both from the view
// before you delete them.
//
// Rectangles and points are relative to the viewport. The index -1 means "no item".
class QSRIconView : public QAbstractScrollArea, public ItemPlaces {
public:
    // The range that people can choose from.
    static constexpr int minimumCellWidth = 90, maximumCellWidth = 1048;

    explicit QSRIconView(QWidget *parent = nullptr);
    ~QSRIconView() override;

    void setDataSource(MVXIconViewDataSourceProtocol *source); // also reloads the items
    void setDelegate(MVXIconViewDelegateProtocol *delegate) { m_delegate = delegate; }
    // Never null: if the owner has set none, there is a data source without items and a delegate that does
    // nothing.
    MVXIconViewDataSourceProtocol &dataSource() const;
    MVXIconViewDelegateProtocol &delegate() const;

    // The items
    int itemCount() const { return m_selection.rowCount(); }
    void reloadData(); // call this for different items: it clears the selection and cancels renaming
    // Call this when items were added, removed or moved. The selection, renaming and the scroll position
    // follow their items. The function returns the new index of an item, or -1 if it is gone. It is called
    // only for followedItems(). The delegate is told if selected items are gone.
    void followItems(const std::function<int(int oldIndex)> &newIndexOf);
    RowSelection followedItems() const;
    void redrawItemAtIndex(int index);

    // Appearance. Colors that you don't set come from the palette.
    void setMode(QSRIconViewMode mode);
    QSRIconViewMode mode() const { return m_mode; }
    void setCellSize(const QSize &size); // without the annotations; does nothing if the width stays the same
    int cellSize() const { return m_cellSize.width(); }
    void setFontSize(int size);
    void setNumberOfAnnotations(int count); // also asks again how many lines each of them needs
    void setShowRatings(bool show);
    void setDrawName(bool draw);
    void setBordered(bool bordered);
    void setBackgroundColor(const QColor &color);
    void setTextColor(const QColor &color);
    void setTextAuxColor(const QColor &color);

    // What people may do
    void setCanSelectItems(bool can); // if false, the mouse and keys do nothing
    void setCanSelectMultipleItems(bool can) { m_canSelectMultipleItems = can; }
    void setCanRearrangeOrder(bool can) { m_canRearrangeOrder = can; }
    void setAllowQuickEdit(bool allow) { m_allowsQuickEdit = allow; }
    bool canSelectMultipleItems() const { return m_canSelectMultipleItems; }
    bool canRearrangeOrder() const { return m_canRearrangeOrder; }
    bool allowsQuickEdit() const { return m_allowsQuickEdit; }
    // The MIME formats that can be dropped. `itemFormat` is the one for items.
    void registerForDraggedTypes(const QString &itemFormat, const QStringList &otherFormats);

    // Geometry and scrolling
    IconGridLayout gridLayout() const;
    const IconCellMetrics &metrics() const { return m_style.metrics; }
    QFont nameFont() const { return cellStyle().nameFont(); }
    QRect rectForItemAtIndex(int index) const;
    QRect nameRectForItemAtIndex(int index) const { return metrics().nameRect(rectForItemAtIndex(index)); }
    int getItemIndexAtPoint(const QPoint &point) const { return gridLayout().indexAt(point); }
    ItemRef itemAtPoint(const QPoint &point) const override;
    QRect placeOfItem(const ItemRef &item) const override;
    void scrollToItem(const ItemRef &item) override;
    int numItemsPerRow() const;
    IndexRange visibleItems() const;
    void scrollIndexToVisible(int index); // scrolls no further than necessary
    void scrollToFirstItemIndex(int index); // does nothing if its row is already the first visible one
    void scrollBy(qint64 distance);

    // The selection. Its anchor is the item that was last clicked or reached with the keys. All of these
    // functions notify the delegate.
    const RowSelection &selectionIndexes() const { return m_selection; }
    void setSelection(RowSelection selection); // needs itemCount() rows; doesn't scroll
    void selectItem(int index, bool extend); // also scrolls to it
    void selectAllItemsBetween(int from, int to, bool extend);
    void unselectAllItemsBetween(int from, int to);
    void expandSelectionWithShiftToIndex(int index);
    void selectAll();
    void deselectAll();

    // Renaming in place
    void startEditItemAtIndex(int index);
    void endInlineEdit(bool accept);
    bool weAreEditing() const;

    // Pages. The grid and the strip always print the data source's title at the top, whatever you set here.
    void setupView(int itemsPerRow, const QString &title); // switches to page mode
    void setPageRect(const QRect &rect); // in points; the screen shows it as large as the viewport
    void setDoHeader(bool has);
    void setFooterString(const QString &text);
    void setFooterAttributes(const QFont &font, const QColor &color, Qt::Alignment side);
    void setFooterBGColor(const QColor &color);
    void setPrintBackgroundColor(bool print) { m_printsBackgroundColor = print; }
    Result print(QPrinter &printer, Progress *progress = nullptr);
    // Pictures must then be ready at once, since they can't be supplied later.
    bool isPrinting() const { return m_isPrinting; }

protected:
    bool event(QEvent *event) override;
    bool viewportEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    virtual void runDrag(QDrag &drag); // returns when the drag has ended

private:
    friend class IconViewKeys;
    friend class IconViewMouse;

    void changeCellSize(const QSize &size, bool addsAnnotations);
    void resizeCellsBy(int points, bool addsAnnotations); // as if people had resized them
    void changeLayout(const std::function<void()> &change);
    void scrollToOffset(qint64 offset);
    void setOffset(qint64 offset);
    void takeAnchorItem();
    void placeAnchorItem();
    void updateScrollBar();
    QScrollBar *scrollBar() const;
    void initiateDrag();

    IconCellStyle cellStyle() const;
    IconCellState cellState(int index) const;
    void drawMarks(QPainter &painter) const;
    QPixmap dragImage() const;
    void showToolTip(QHelpEvent &event);
    IconPageSetup pageSetupForScreen() const;
    IconPageSetup pageSetupForPrinter(const QRect &page) const;
    void drawPage(QPainter &painter, const IconPages &pages, int page, double scale) const;

    MVXIconViewDataSourceProtocol *m_dataSource = nullptr;
    MVXIconViewDelegateProtocol *m_delegate = nullptr;
    RowSelection m_selection;

    QSRIconViewMode m_mode = QSRIconViewMode::Grid;
    QSize m_cellSize = {128, 128};
    bool m_cellAddsAnnotations = false;
    IconCellStyle m_style;
    QColor m_backgroundColor;
    IconPageSetup m_pageSetup;
    bool m_printsBackgroundColor = false;
    bool m_isPrinting = false;

    bool m_canSelectItems = false;
    bool m_canSelectMultipleItems = false;
    bool m_canRearrangeOrder = false;
    bool m_allowsQuickEdit = false;
    bool m_weAreDragging = false;

    qint64 m_offset = 0;
    qint64 m_scrollBarUnit = 1; // more than one pixel if the view is too long for a scroll bar's range
    bool m_isSettingScrollBar = false;
    // The first visible item when people last scrolled, and how far its row was scrolled out. It stays in
    // place while rows are laid out again. If we used the first item of the new row each time, the view would
    // slowly drift.
    struct {
        int index = 0;
        qint64 hidden = 0;
    } m_anchorItem;

    const std::unique_ptr<IconViewKeys> m_keys;
    const std::unique_ptr<IconViewMouse> m_mouse;
    const std::unique_ptr<IconViewHover> m_hover;
    const std::unique_ptr<IconViewDrops> m_drops;
    const std::unique_ptr<IconNameEditor> m_editor;
};
