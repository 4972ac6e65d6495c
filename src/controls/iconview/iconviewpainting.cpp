/*
 * Draws the grid on the screen, into drag images and on paper. The same cell painter serves all
 * three; what differs is the style, the cell states and the number of pixels per point it is
 * given. In Page mode the screen shows a scaled preview of the first page through drawPage(),
 * which print() also uses, so a change there affects both. The setters for headers and footers
 * only fill m_pageSetup, from which pageSetupForScreen() and pageSetupForPrinter() make complete
 * copies.
 */
#include "controls/iconview/iconview.h"

#include "controls/dialogs/printing.h"
#include "controls/iconview/iconnameeditor.h"
#include "controls/iconview/iconviewdrops.h"
#include "controls/iconview/iconviewhover.h"
#include "controls/iconview/iconviewmouse.h"
#include "controls/look/itempainting.h"
#include "core/feedback/progress.h"

#include <QHelpEvent>
#include <QPainter>
#include <QPrinter>
#include <QScopedValueRollback>
#include <QToolTip>

// An invalid color means that none was chosen.
static QColor either(const QColor &chosen, const QColor &otherwise)
{
    return chosen.isValid() ? chosen : otherwise;
}

IconCellStyle QSRIconView::cellStyle() const
{
    IconCellStyle style = m_style;
    style.font = font();
    style.textColor = either(style.textColor, palette().color(QPalette::Text));
    style.textAuxColor = either(style.textAuxColor, palette().color(QPalette::PlaceholderText));
    // The active group is used on purpose, so the accent stays the same when the window is in the
    // background.
    style.accentColor = palette().color(QPalette::Active, QPalette::Highlight);
    style.allowsShadow = m_style.allowsShadow && m_mode != QSRIconViewMode::Strip;
    return style;
}

IconCellState QSRIconView::cellState(int index) const
{
    using Selection = IconCellState::Selection;
    // The window remembers its focus widget even while it is inactive, so the selection keeps its
    // active look behind another window. It turns inactive when the focus moves to a widget
    // outside the grid.
    const bool isActive = isAncestorOf(window()->focusWidget());
    const Selection selected = m_weAreDragging ? Selection::Dragged
        : isActive                             ? Selection::Active
                                               : Selection::Inactive;
    // During a drag the highlight belongs to the drop target, so hovering is ignored.
    const bool isPointedAt = index == m_hover->index() && !m_weAreDragging && !m_drops->isOver();
    return {.selection = m_selection.contains(index) ? selected : Selection::None,
        .isUnderPointer = isPointedAt,
        .isDropTarget = index == m_drops->target(),
        .isBeingRenamed = index == m_editor->index(),
        .showsQuickEdit = isPointedAt && m_hover->offersQuickEdit()};
}

void QSRIconView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    if (m_mode == QSRIconViewMode::Page) {
        const IconPageSetup setup = pageSetupForScreen();
        // This is filled before scaling, because the event's rectangle is in viewport coordinates.
        painter.fillRect(event->rect(), either(m_backgroundColor, Qt::white));
        const QSizeF shown = viewport()->size(), page = setup.pageRect.size();
        // The smaller ratio makes the whole page fit: a page of 600 by 800 in a view of 300 by 600
        // gives 0.5, not 0.75.
        const double scale = std::min(shown.width() / page.width(), shown.height() / page.height());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.scale(scale, scale);
        // Pictures need the preview's scale times that of the screen: 0.5 on a screen with ratio 2
        // gives 1 pixel per point.
        drawPage(painter, IconPages(setup, itemCount()), 1, scale * devicePixelRatioF());
        return;
    }
    painter.fillRect(event->rect(), either(m_backgroundColor, palette().color(QPalette::Base)));
    const IconCellStyle style = cellStyle();
    IconCellPainter cells(painter, style, dataSource(), m_delegate, devicePixelRatioF());
    // The end is exclusive. Cells outside the exposed region are skipped, which saves asking the
    // data source for their pictures.
    for (auto [index, end] = visibleItems(); index < end; ++index) {
        if (const QRect cell = rectForItemAtIndex(index); event->region().intersects(cell))
            cells.drawItem(index, cell, cellState(index));
    }
    // The marks come last, so that they lie on top of the cells.
    drawMarks(painter);
}

// Draws the selection rectangle and the target of a drag.
void QSRIconView::drawMarks(QPainter &painter) const
{
    const QColor accent = cellStyle().accentColor;
    if (m_mouse->hasBand()) {
        painter.setPen(accent);
        painter.setBrush(withAlpha(accent, 0.15));
        // The band can reach far beyond the view. Cutting it 2 pixels outside keeps the cut edges
        // out of sight.
        const QRect band = m_mouse->band() & viewport()->rect().adjusted(-2, -2, 2, 2);
        // A pen is centered on its path, so half a pixel of inset puts a line of width 1 exactly
        // on whole pixels. The frame below uses 1.5 for its width of 3 for the same reason.
        painter.drawRect(QRectF(band).adjusted(0.5, 0.5, -0.5, -0.5));
    }
    // A marker between two cells is more precise than the frame around the view, so it replaces
    // the frame.
    if (const QRect marker = m_drops->insertionMarker(); !marker.isEmpty()) {
        drawColorLabel(painter, marker, accent);
    } else if (m_drops->targetsTheView()) {
        painter.setPen(QPen(withAlpha(accent, 0.6), 3));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(viewport()->rect()).adjusted(1.5, 1.5, -1.5, -1.5));
    }
}

QPixmap QSRIconView::dragImage() const
{
    // Only visible items are drawn, so the image stays small even if thousands are selected. If
    // none of them is visible, the result is a null pixmap.
    std::vector<int> shown;
    QRect bounds;
    for (auto [index, end] = visibleItems(); index < end; ++index) {
        if (m_selection.contains(index)) {
            shown.push_back(index);
            bounds |= rectForItemAtIndex(index);
        }
    }
    if (shown.empty())
        return {};
    QPixmap image(bounds.size() * devicePixelRatioF());
    image.setDevicePixelRatio(devicePixelRatioF());
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.translate(-bounds.topLeft());
    const IconCellStyle style = cellStyle();
    IconCellPainter cells(painter, style, dataSource(), m_delegate, devicePixelRatioF());
    for (const int index : shown)
        cells.drawItem(index, rectForItemAtIndex(index), {IconCellState::Selection::Active});
    // This mode keeps the existing pixels and multiplies their opacity by that of the fill, so the
    // finished picture becomes half transparent as a whole.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.fillRect(bounds, withAlpha(Qt::black, 0.5));
    // The painter must let go of the image before it is scaled.
    painter.end();

    constexpr QSize largest(160, 120);
    const QSize fitting = image.size().scaled(largest * devicePixelRatioF(), Qt::KeepAspectRatio);
    // The image only ever shrinks. At a ratio of 1, 800 by 300 becomes 160 by 60, while 100 by 50
    // would grow to 160 by 80 and is held at its own size.
    QPixmap small =
        image.scaled(fitting.boundedTo(image.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    small.setDevicePixelRatio(devicePixelRatioF());
    return small;
}

void QSRIconView::showToolTip(QHelpEvent &event)
{
    QString text;
    QRect area;
    if (const int index = getItemIndexAtPoint(event.pos()); index >= 0 && !m_hover->isOverAnchor()) {
        const QRect cell = rectForItemAtIndex(index);
        area = cell.adjusted(0, 0, 0, -metrics().objectInfoHeight());
        if (area.contains(event.pos()))
            text = dataSource().nameOfItemAtIndex(index);
        for (int annotation = 0; annotation < metrics().annotationLines.size(); ++annotation) {
            if (const QRect rect = metrics().annotationRect(cell, annotation); rect.contains(event.pos())) {
                area = rect;
                // The loop counts from 0, the data source from 1.
                text = dataSource().helpTagForItem(index, annotation + 1);
            }
        }
    }
    // Escaped, because a tool tip would treat names that look like HTML as HTML.
    if (!text.isEmpty())
        text = "<p style='white-space:pre-wrap'>" + text.left(longestTextOfCell).toHtmlEscaped() + "</p>";
    // An empty text hides the current tool tip. Otherwise the tip disappears as soon as the
    // pointer leaves the area.
    QToolTip::showText(event.globalPos(), text, viewport(), area);
}

void QSRIconView::setupView(int itemsPerRow, const QString &title)
{
    m_pageSetup.itemsPerRow = std::max(itemsPerRow, 1);
    m_pageSetup.title = title;
    // The mode changes last, so that the switch already finds the new setup.
    setMode(QSRIconViewMode::Page);
}

void QSRIconView::setPageRect(const QRect &rect)
{
    changeLayout([&] { m_pageSetup.pageRect = rect; });
}

void QSRIconView::setDoHeader(bool has)
{
    changeLayout([&] { m_pageSetup.hasHeader = has; });
}

void QSRIconView::setFooterString(const QString &text)
{
    changeLayout([&] { m_pageSetup.footerText = text; });
}

void QSRIconView::setFooterAttributes(const QFont &font, const QColor &color, Qt::Alignment side)
{
    changeLayout([&] {
        m_pageSetup.footerFont = font;
        // A font size in points would be scaled twice, since the whole page is already scaled to the
        // printer's resolution.
        m_pageSetup.footerFont.setPixelSize(std::max(font.pixelSize(), font.pointSize()));
        m_pageSetup.footerTextColor = color;
        m_pageSetup.footerSide = side;
    });
}

void QSRIconView::setFooterBGColor(const QColor &color)
{
    changeLayout([&] { m_pageSetup.footerBGColor = color; });
}

IconPageSetup QSRIconView::pageSetupForScreen() const
{
    IconPageSetup setup = m_pageSetup;
    setup.metrics = metrics();
    // Without a page rectangle of its own, the page fills the view.
    if (setup.pageRect.isEmpty())
        setup.pageRect = viewport()->rect();
    return setup;
}

IconPageSetup QSRIconView::pageSetupForPrinter(const QRect &page) const
{
    // An ordinary grid has no page setup, so it is printed with its current cells and the name of
    // the root item as heading.
    if (m_mode != QSRIconViewMode::Page)
        return {.pageRect = page,
            .cell = gridLayout().cell,
            .hasHeader = true,
            .title = dataSource().nameOfRootItem()};
    IconPageSetup setup = m_pageSetup;
    setup.metrics = metrics();
    setup.pageRect = page;
    // An invalid color leaves the background out.
    setup.backgroundColor = m_printsBackgroundColor ? m_backgroundColor : QColor();
    return setup;
}

void QSRIconView::drawPage(QPainter &painter, const IconPages &pages, int page, double scale) const
{
    // The screen's colors may be made for a dark background. Contact sheets have their own colors, which are
    // made for paper.
    const bool hasOwnColors = m_mode == QSRIconViewMode::Page;
    IconCellStyle style = cellStyle();
    style.drawsCards = false;
    style.textColor = either(hasOwnColors ? m_style.textColor : QColor(), Qt::black);
    style.textAuxColor = either(hasOwnColors ? m_style.textAuxColor : QColor(), Qt::darkGray);
    IconCellPainter cells(painter, style, dataSource(), m_delegate, scale);
    pages.printPage(painter, cells, page);
}

Result QSRIconView::print(QPrinter &printer, Progress *progress)
{
    // The painter works in points, so at 600 dpi it is scaled by 600 / 72. Pictures get 3 pixels
    // per point, which is 216 per inch, whatever the printer's resolution.
    constexpr double pointsPerInch = 72, picturePixelsPerPoint = 3;
    const IconPageSetup setup =
        pageSetupForPrinter({QPoint(), printer.pageLayout().paintRectPoints().size()});
    const IconPages pages(setup, itemCount());
    // The printer reports 0 for a page that wasn't chosen, which stands for the first or last page
    // here. With 10 pages, a request for 3 to 20 prints 3 to 10.
    const int first = std::max(printer.fromPage(), 1);
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), pages.pageCount()) : pages.pageCount();
    // The name must be set before painting starts, since the printer doesn't accept it afterwards.
    printer.setDocName(setup.title.isEmpty() ? dataSource().nameOfRootItem() : setup.title);

    if (progress)
        progress->setTotal(quint64(std::max(last - first + 1, 0)));

    QPainter painter;
    // An empty range is checked first, so that no print job is started for it.
    if (first > last || !beginPrinting(painter, printer))
        return Result::Failed;
    // The flag is restored on every way out, including cancelling and errors.
    const QScopedValueRollback printing(m_isPrinting, true);
    painter.scale(printer.resolution() / pointsPerInch, printer.resolution() / pointsPerInch);
    for (int page = first; page <= last; ++page) {
        if (progress)
            progress->setDone(quint64(page - first));
        if (progress && progress->isCancelled())
            return Result::Cancelled;
        // Starting the painter has already opened the first page.
        if (page > first && !printer.newPage())
            return Result::Failed;
        drawPage(painter, pages, page, picturePixelsPerPoint);
    }
    // The painter is ended explicitly, because its destructor couldn't report a failure.
    return painter.end() ? Result::Ok : Result::Failed;
}
