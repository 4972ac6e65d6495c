/*
 * Lets each field of a row be pointed at, though the table has one visible column whose delegate
 * paints the whole row. indexAt() and visualRect() translate between points and fields with the
 * layout of DetailsCell. Events go first to the hover helper; presses it doesn't use are tried on
 * stars and legends, and the table handles what is left. The hover state depends on geometry,
 * scrolling and settings, so it's updated after these change.
 */
#include "browser/details/detailstable.h"

#include "browser/details/detailscell.h"
#include "browser/details/detailsmodel.h"
#include "catalog/items/vextalitem.h"
#include "controls/iconview/iconcellmetrics.h"
#include "controls/iconview/iconcellpainter.h"
#include "controls/look/itempainting.h"
#include "editing/panels/quickedit.h"

#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>

DetailsTable::DetailsTable(QWidget *parent)
    : DetailsTable(new DetailsModel, parent)
{
}

DetailsTable::DetailsTable(DetailsModel *model, QWidget *parent)
    : KVTableView(model, parent)
    , m_model(model)
    , m_pictures({[this](int row) { return itemAtRow(row); }, [this] { return visibleRows(); },
          [this](int row) { update(indexAtRow(row)); }})
    , m_cell(new DetailsCell(*model, &m_pictures, this))
    , m_hover(*this,
          {.indexAt = [this](const QPoint &point) { return rowForIndex(indexAt(point)); },
              .anchorRect =
                  [this](int row) {
                      return m_allowsQuickEdit && TavQuickEditController::canShowItem(*itemAtRow(row))
                          ? IconCellMetrics::quickEditRect(
                              DetailsCell::pictureRect(visualRect(indexAtRow(row))))
                          : QRect();
                  },
              .redraw = [this](int row) { update(indexAtRow(row)); },
              .openQuickEdit =
                  [this](int row, const QPoint &inWindow) {
                      // Calls a copy, so the function stays alive even if the call replaces
                      // showQuickEdit.
                      if (const auto show = showQuickEdit)
                          show(itemAtRow(row), inWindow);
                  }})
{
    model->setParent(this);
    setItemDelegate(m_cell);
    for (int column = 1; column < DetailsModel::count; ++column)
        setColumnHidden(column, true);
    setAlternatingRowColors(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Hovering needs move events while no button is down.
    viewport()->setMouseTracking(true);
    // After an update of the catalog, its IDs belong to other files.
    connect(model, &DetailsModel::modelReset, this, [this] { m_pictures.clear(); });
}

DetailsTable::~DetailsTable() = default;

void DetailsTable::setAllowQuickEdit(bool allow)
{
    m_allowsQuickEdit = allow;
    m_hover.update();
    viewport()->update();
}

void DetailsTable::showAnnotations()
{
    m_model->readAnnotations();
    m_hover.update();
    // A repaint is enough, since the height of rows doesn't depend on their annotations.
    viewport()->update();
}

IndexRange DetailsTable::visibleRows() const
{
    const int first = firstVisibleRow();
    // The 2 covers rows cut off at the top and bottom: a viewport of 500 with rows of 92 gives 500
    // / 92 + 2 = 7 rows.
    const int shown = viewport()->height() / m_cell->heightOfRow(font()) + 2;
    return {first, std::min(first + shown, numberOfRows())};
}

QStyleOptionViewItem DetailsTable::optionOf(const QModelIndex &row) const
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    // Column 0 is the one that isn't hidden, so its cell is the row.
    option.rect = KVTableView::visualRect(row.siblingAtColumn(0));
    return option;
}

QModelIndex DetailsTable::indexAt(const QPoint &point) const
{
    const QModelIndex row = KVTableView::indexAt(point);
    return row.isValid() ? row.siblingAtColumn(m_cell->fieldAt(optionOf(row), row, point)) : row;
}

QRect DetailsTable::visualRect(const QModelIndex &index) const
{
    // Name stands for the whole row here, because column 0 is what Qt paints; the place of the
    // name itself comes from DetailsCell::titleRect().
    if (!index.isValid() || index.column() == DetailsModel::Name)
        return KVTableView::visualRect(index);
    return m_cell->fieldRect(optionOf(index), index);
}

bool DetailsTable::pressControl(const QPoint &point)
{
    const QModelIndex field = indexAt(point);
    const ItemRef item = itemAtRow(rowForIndex(field));
    if (!item)
        return false;
    if (field.column() == DetailsModel::Rating) {
        // A press beside the stars gives no rating and stays an ordinary click.
        const std::optional<int> rating = ratingAt(point.x(), DetailsCell::starsRect(visualRect(field)));
        if (const auto run = rate; run && rating)
            run(item, *rating);
        return rating.has_value();
    }
    const auto bar = m_cell->fillBar(optionOf(field), field.siblingAtColumn(0));
    const std::optional<qint16> kind = bar ? bar->findKindAt(point) : std::nullopt;
    if (const auto run = findKind; run && kind)
        run(item, *kind);
    // A legend uses up the press even if findKind isn't set.
    return kind.has_value();
}

// A click on a star or a legend in a row must not also select, drag or edit the row.
bool DetailsTable::viewportEvent(QEvent *event)
{
    const bool isUsedByHover = m_hover.handle(*event);
    const auto *mouse = dynamic_cast<QMouseEvent *>(event);
    if (!mouse)
        return KVTableView::viewportEvent(event);
    if (mouse->type() == QEvent::MouseButtonPress || mouse->type() == QEvent::MouseButtonDblClick)
        m_pressIsUsedUp = isUsedByHover || (mouse->button() == Qt::LeftButton && pressControl(mouse->pos()));
    // The decision made at the press holds for the moves and the release that follow. It's copied
    // before the reset because the release needs it, too; otherwise the table would get a release
    // without a press.
    const bool isUsedUp = m_pressIsUsedUp;
    if (mouse->type() == QEvent::MouseButtonRelease)
        m_pressIsUsedUp = false;
    return isUsedUp || KVTableView::viewportEvent(event);
}

void DetailsTable::updateGeometries()
{
    KVTableView::updateGeometries();
    m_hover.update();
}

void DetailsTable::scrollContentsBy(int dx, int dy)
{
    KVTableView::scrollContentsBy(dx, dy);
    m_hover.update();
}

void DetailsTable::paintEvent(QPaintEvent *event)
{
    KVTableView::paintEvent(event);
    // Painted after the base class so that the anchor lies on top of the picture.
    if (m_hover.offersQuickEdit()) {
        QPainter painter(viewport());
        drawQuickEditAnchor(painter, m_hover.anchorRect());
    }
}
