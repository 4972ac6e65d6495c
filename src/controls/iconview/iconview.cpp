/*
 * Builds the icon view around five helpers for keys, mouse, hovering, drops and renaming, and
 * offers events to them. Items are known only by their index, so when they change, followItems()
 * translates the selection, the edited name, the drop target and the scroll position to the new
 * indexes in one go. The data source must already report the new items when reloadData() or
 * followItems() is called, because the number of items is taken from it there.
 */
#include "controls/iconview/iconview.h"

#include "controls/iconview/iconnameeditor.h"
#include "controls/iconview/iconviewaccessibility.h"
#include "controls/iconview/iconviewdrops.h"
#include "controls/iconview/iconviewhover.h"
#include "controls/iconview/iconviewkeys.h"
#include "controls/iconview/iconviewmouse.h"
#include "controls/look/controlsprefs.h"

#include <QDrag>
#include <QMimeData>
#include <QPointer>
#include <QWheelEvent>

static IconViewHover::Cells hoverCells(QSRIconView &view)
{
    return {
        .indexAt = [&view](const QPoint &point) { return view.getItemIndexAtPoint(point); },
        .anchorRect =
            [&view](int index) {
                return view.allowsQuickEdit() && view.dataSource().canShowQuickEditForItemAtIndex(index)
                    ? IconCellMetrics::quickEditRect(view.rectForItemAtIndex(index))
                    : QRect();
            },
        .redraw = [&view](int index) { view.redrawItemAtIndex(index); },
        .openQuickEdit =
            [&view](int index, const QPoint &inWindow) {
                view.delegate().showQuickEditForItemAtIndex(index, inWindow);
            },
    };
}

QSRIconView::QSRIconView(QWidget *parent)
    : QAbstractScrollArea(parent)
    , m_keys(std::make_unique<IconViewKeys>(*this))
    , m_mouse(std::make_unique<IconViewMouse>(*this))
    , m_hover(std::make_unique<IconViewHover>(*this, hoverCells(*this)))
    , m_drops(std::make_unique<IconViewDrops>(*this))
    , m_editor(std::make_unique<IconNameEditor>(*this))
{
    Prefs::iconViewShadows.follow(this, [this](bool shows) {
        m_style.allowsShadow = shows;
        viewport()->update();
    });
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent); // so that scrolling can move the painted picture
    setBordered(false);
    setCanSelectItems(false);
    // The mode already has this value, but only setMode() sets the scroll bar policies that belong
    // to it.
    setMode(m_mode);
    IconViewAccessibility::install();
}

QSRIconView::~QSRIconView()
{
    // From here on delegate() returns the one that does nothing, so closing the editor can't call
    // an owner that may be half destroyed itself.
    m_delegate = nullptr;
    endInlineEdit(false);
}

// The source is stored first, because setNumberOfAnnotations() asks it how many lines each
// annotation needs. The number of annotations stays the same.
void QSRIconView::setDataSource(MVXIconViewDataSourceProtocol *source)
{
    m_dataSource = source;
    setNumberOfAnnotations(int(metrics().annotationLines.size()));
    reloadData();
}

MVXIconViewDataSourceProtocol &QSRIconView::dataSource() const
{
    static struct : MVXIconViewDataSourceProtocol {
        int numberOfItemsInView() const override { return 0; }
        QString nameOfItemAtIndex(int) const override { return {}; }
        Picture iconOfItemAtIndex(int, const QSize &, double) override { return {}; }
    } noItems;
    return m_dataSource ? *m_dataSource : noItems;
}

MVXIconViewDelegateProtocol &QSRIconView::delegate() const
{
    static struct : MVXIconViewDelegateProtocol {
        void newSelection() override { }
    } nobody;
    return m_delegate ? *m_delegate : nobody;
}

// Clears the selection before it declares all items gone. followItems() then finds no selected
// item that was lost, so the delegate isn't told. As no item survives, the anchor keeps its index
// rather than its item.
void QSRIconView::reloadData()
{
    m_selection.clear();
    followItems([](int) { return -1; });
}

// Builds the new selection next to the old one, because itemCount(), and with it follow(), counts
// the old items until m_selection is replaced. So the old indexes are translated first and handed
// to the helpers afterwards.
void QSRIconView::followItems(const std::function<int(int)> &newIndexOf)
{
    const auto follow = [&](int index) { return index >= 0 && index < itemCount() ? newIndexOf(index) : -1; };
    RowSelection selection(dataSource().numberOfItemsInView());
    for (int index = m_selection.first(); index >= 0; index = m_selection.next(index))
        selection.set(newIndexOf(index), true);
    selection.setAnchor(follow(m_selection.anchor()));
    selection.keepPlaceOf(m_selection, follow(m_selection.rowBefore()));
    const int edited = follow(m_editor->index());
    const int dropTarget = follow(m_drops->target());

    // If the view is scrolled to the top, new items before the first one should be visible.
    for (int index = m_anchorItem.index, end = visibleItems().end; m_offset > 0 && index < end; ++index) {
        // The first item that survives takes over as the anchor. If the anchor is item 10, items
        // 10 and 11 are gone and item 12 now has index 10, the anchor becomes 10. If none
        // survives, the index stays as it was.
        if (const int survivor = follow(index); survivor >= 0) {
            m_anchorItem.index = survivor;
            break;
        }
    }

    // Has to be compared before the move. If one of three selected items is gone, the counts are 2
    // and 3.
    const bool lostSelected = selection.count() != m_selection.count();
    m_selection = std::move(selection);
    m_mouse->cancelPendingRename();
    m_editor->follow(edited);
    m_drops->follow(dropTarget);
    IconViewAccessibility::itemsChanged(*this);
    placeAnchorItem();
    if (!visibleItems().contains(m_anchorItem.index)) // there are too few items to scroll that far
        takeAnchorItem();
    // Comes last, so that the delegate finds the selection, the editor and the scroll position up
    // to date when it asks the view.
    if (lostSelected)
        delegate().newSelection();
}

// Starts with the selection and adds the other indexes that followItems() may pass on. The range
// begins at the anchor item if that lies before the first visible one, because the search for a
// survivor starts there.
RowSelection QSRIconView::followedItems() const
{
    RowSelection items = m_selection;
    items.setRange(std::min(m_anchorItem.index, visibleItems().first), visibleItems().end, true);
    for (const int index :
        {m_selection.anchor(), m_selection.rowBefore(), m_editor->index(), m_drops->target()})
        items.set(index, true);
    return items;
}

void QSRIconView::redrawItemAtIndex(int index)
{
    if (visibleItems().contains(index))
        viewport()->update(rectForItemAtIndex(index));
}

void QSRIconView::setMode(QSRIconViewMode mode)
{
    setHorizontalScrollBarPolicy(
        mode == QSRIconViewMode::Strip ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(
        mode == QSRIconViewMode::Grid ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    changeLayout([&] { m_mode = mode; });
}

void QSRIconView::setCellSize(const QSize &size)
{
    if (size.width() != cellSize())
        changeCellSize(size, true);
}

void QSRIconView::setFontSize(int size)
{
    changeLayout([&] { m_style.metrics.fontSize = size; });
}

void QSRIconView::setNumberOfAnnotations(int count)
{
    // Annotations are numbered from 1, so the first entry of the list belongs to annotation 1.
    QList<int> lines;
    for (int line = 1; line <= count; ++line)
        lines << dataSource().annotationLinesWanted(line);
    changeLayout([&] { m_style.metrics.annotationLines = lines; });
}

void QSRIconView::setShowRatings(bool show)
{
    changeLayout([&] { m_style.metrics.showsRatings = show; });
}

void QSRIconView::setDrawName(bool draw)
{
    // Closes the editor while the name still has its place in the cell, and accepts what was
    // typed.
    endInlineEdit(true);
    changeLayout([&] { m_style.metrics.drawsName = draw; });
}

void QSRIconView::setBordered(bool bordered)
{
    setFrameShape(bordered ? StyledPanel : NoFrame);
}

void QSRIconView::setBackgroundColor(const QColor &color)
{
    m_backgroundColor = color;
    viewport()->update();
}

void QSRIconView::setTextColor(const QColor &color)
{
    m_style.textColor = color;
    viewport()->update();
}

void QSRIconView::setTextAuxColor(const QColor &color)
{
    m_style.textAuxColor = color;
    viewport()->update();
}

void QSRIconView::setCanSelectItems(bool can)
{
    m_canSelectItems = can;
    setFocusPolicy(can ? Qt::StrongFocus : Qt::NoFocus);
}

void QSRIconView::registerForDraggedTypes(const QString &itemFormat, const QStringList &otherFormats)
{
    m_drops->setFormats(itemFormat, otherFormats);
    viewport()->setAcceptDrops(true);
}

// Silently does nothing if a name is already being edited, names aren't drawn, the item isn't
// selected or the data source forbids it.
void QSRIconView::startEditItemAtIndex(int index)
{
    if (!weAreEditing() && metrics().drawsName && m_selection.contains(index)
        && dataSource().canEditItemNameAtIndex(index)) {
        scrollIndexToVisible(index);
        m_editor->begin(index);
    }
}

void QSRIconView::endInlineEdit(bool accept)
{
    m_editor->end(accept);
}

bool QSRIconView::weAreEditing() const
{
    return m_editor->isOpen();
}

bool QSRIconView::event(QEvent *event)
{
    // Watches the whole view, because the viewport also changes its size when a new item makes the scroll bar
    // appear.
    if (event->type() == QEvent::Resize)
        endInlineEdit(true);
    // Handled here, because QWidget moves the focus before keyPressEvent() gets the Tab key.
    if (event->type() == QEvent::KeyPress && m_canSelectItems && m_delegate
        && m_keys->handleTab(*static_cast<QKeyEvent *>(event)))
        return true;
    if (event->type() == QEvent::ContextMenu && m_canSelectItems) {
        m_mouse->showContextMenuOfSelection();
        return true;
    }
    return QAbstractScrollArea::event(event);
}

// The first helper that handles an event ends the search, so what hovering takes never reaches the
// mouse helper. Drops come before the check of m_canSelectItems and thus also work in a view
// without selection. A page gets none of this.
bool QSRIconView::viewportEvent(QEvent *event)
{
    if (m_mode == QSRIconViewMode::Page)
        return QAbstractScrollArea::viewportEvent(event);
    if (event->type() == QEvent::ToolTip) {
        showToolTip(*static_cast<QHelpEvent *>(event));
        return true;
    }
    if (m_drops->handle(*event, m_weAreDragging))
        return true;
    if (m_canSelectItems && (m_hover->handle(*event) || m_mouse->handle(*event)))
        return true;
    return QAbstractScrollArea::viewportEvent(event);
}

void QSRIconView::keyPressEvent(QKeyEvent *event)
{
    // A key that isn't used stays unaccepted, so that Qt offers it to the parent widget.
    event->setAccepted(m_canSelectItems && m_keys->handle(*event));
}

void QSRIconView::focusInEvent(QFocusEvent *event)
{
    viewport()->update();
    // If the focus returns from a menu or another window, the delegate already knows which selection counts.
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        delegate().newSelection();
}

void QSRIconView::focusOutEvent(QFocusEvent *)
{
    viewport()->update();
    delegate().closeQuickEdit();
}

void QSRIconView::initiateDrag()
{
    QMimeData *data = delegate().writeSelectionToPasteboard();
    if (!data)
        return;
    const QPointer<QDrag> drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(dragImage());
    // With the pointer at (100, 100), the top left corner of the picture is at (116, 116).
    drag->setHotSpot({-16, -16}); // next to the pointer, so that people see where they drop it

    const QPointer<QSRIconView> alive(this); // the drop may replace this view
    // Lets viewportEvent() tell the drop helper that the drag is the view's own, so that a drop
    // between items moves them instead of inserting new ones. This relies on runDrag() returning
    // only when the drag has ended.
    m_weAreDragging = true;
    viewport()->update();
    runDrag(*drag);
    if (alive) {
        m_weAreDragging = false;
        viewport()->update();
    }
}

void QSRIconView::runDrag(QDrag &drag)
{
    drag.exec(delegate().dragActions(*drag.mimeData()), Qt::CopyAction);
}
