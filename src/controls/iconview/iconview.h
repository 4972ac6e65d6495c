#pragma once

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

// Items as pictures in cells of one size: in a grid, in a strip, or as the page of a contact sheet. It paints
// what is visible and keeps one bit per item, so their number does not matter. It knows nothing about them:
// it asks its data source and tells its delegate, and both must be taken away before they end.
//
// Rectangles and points are those of the viewport. The index -1 is "no item".
class QSRIconView : public QAbstractScrollArea {
public:
    static constexpr int minimumCellWidth = 90, maximumCellWidth = 1048; // of what people choose

    explicit QSRIconView(QWidget *parent = nullptr);
    ~QSRIconView() override;

    void setDataSource(MVXIconViewDataSourceProtocol *source); // and reloads
    void setDelegate(MVXIconViewDelegateProtocol *delegate) { m_delegate = delegate; }
    // Never null: without one of the owner's, one that has no items and one that does nothing.
    MVXIconViewDataSourceProtocol &dataSource() const;
    MVXIconViewDelegateProtocol &delegate() const;

    // The items
    int itemCount() const { return m_selection.rowCount(); }
    void reloadData(); // other items: nothing is selected any more, and renaming is cancelled
    // Items came, went or moved: selection, renaming and scroll position follow theirs. The function
    // answers the index that an item has now, or -1; it is asked for followedItems() only. The delegate is
    // told when selected items are gone.
    void followItems(const std::function<int(int oldIndex)> &newIndexOf);
    RowSelection followedItems() const;
    void redrawItemAtIndex(int index);

    // Looks. Colours that are not set are those of the palette.
    void setMode(QSRIconViewMode mode);
    QSRIconViewMode mode() const { return m_mode; }
    void setCellSize(const QSize &size); // without the annotations; nothing happens for the same width
    int cellSize() const { return m_cellSize.width(); }
    void setFontSize(int size);
    void setNumberOfAnnotations(int count); // asks again how many lines each wants
    void setShowRatings(bool show);
    void setDrawName(bool draw);
    void setBordered(bool bordered);
    void setBackgroundColor(const QColor &color);
    void setTextColor(const QColor &color);
    void setTextAuxColor(const QColor &color);

    // What people may do
    void setCanSelectItems(bool can); // without it, mouse and keys do nothing
    void setCanSelectMultipleItems(bool can) { m_canSelectMultipleItems = can; }
    void setCanRearrangeOrder(bool can) { m_canRearrangeOrder = can; }
    void setAllowQuickEdit(bool allow) { m_allowsQuickEdit = allow; }
    bool canSelectMultipleItems() const { return m_canSelectMultipleItems; }
    bool canRearrangeOrder() const { return m_canRearrangeOrder; }
    bool allowsQuickEdit() const { return m_allowsQuickEdit; }
    // The MIME formats of the drags that may be dropped; those of the first are items.
    void registerForDraggedTypes(const QString &itemFormat, const QStringList &otherFormats);

    // Geometry and scrolling
    IconGridLayout gridLayout() const;
    const IconCellMetrics &metrics() const { return m_style.metrics; }
    QFont nameFont() const { return cellStyle().nameFont(); }
    QRect rectForItemAtIndex(int index) const;
    QRect nameRectForItemAtIndex(int index) const { return metrics().nameRect(rectForItemAtIndex(index)); }
    int getItemIndexAtPoint(const QPoint &point) const { return gridLayout().indexAt(point); }
    int numItemsPerRow() const;
    IndexRange visibleItems() const;
    void scrollIndexToVisible(int index); // as little as is needed
    void scrollToFirstItemIndex(int index); // nothing happens while its row is the first in sight
    void scrollBy(qint64 distance);

    // The selection; its anchor is the item last clicked or reached. All of these tell the delegate.
    const RowSelection &selectionIndexes() const { return m_selection; }
    void setSelection(RowSelection selection); // of itemCount() rows; does not scroll
    void selectItem(int index, bool extend); // and scrolls to it
    void selectAllItemsBetween(int from, int to, bool extend);
    void unselectAllItemsBetween(int from, int to);
    void expandSelectionWithShiftToIndex(int index);
    void selectAll();
    void deselectAll();

    // Renaming in place
    void startEditItemAtIndex(int index);
    void endInlineEdit(bool accept);
    bool weAreEditing() const;

    // Pages. Grid and strip print with the data source's title above, whatever is set here.
    void setupView(int itemsPerRow, const QString &title); // switches to page mode
    void setPageRect(const QRect &rect); // in points; the screen shows it as large as the viewport
    void setDoHeader(bool has);
    void setFooterString(const QString &text);
    void setFooterAttributes(const QFont &font, const QColor &color, Qt::Alignment side);
    void setFooterBGColor(const QColor &color);
    void setPrintBackgroundColor(bool print) { m_printsBackgroundColor = print; }
    Result print(QPrinter &printer, Progress *progress = nullptr);
    bool isPrinting() const { return m_isPrinting; } // then pictures cannot be handed in later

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
    virtual void runDrag(QDrag &drag); // until it is dropped

private:
    friend class IconViewKeys;
    friend class IconViewMouse;

    void changeCellSize(const QSize &size, bool addsAnnotations);
    void resizeCellsBy(int points, bool addsAnnotations); // as people do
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
    qint64 m_scrollBarUnit = 1; // more than a pixel when the items are longer than a scroll bar can count
    bool m_isSettingScrollBar = false;
    // The item that was first in sight when people last scrolled, and how far its row was scrolled out. It
    // stays there while rows are laid out anew; taking the first of its new row would let the view drift.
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
