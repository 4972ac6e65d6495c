/*
 * Lets people drop catalog items on a table whose owner decides what is welcome. The drag handlers
 * ask accepts() and show the answer as the cursor moves; a drop asks again and then passes the
 * items to dropped(). Both functions must be set before items are dragged here, since calling an
 * empty std::function throws.
 */
#include "cataloging/windows/scheduletable.h"

#include "controls/commands/itemmimedata.h"

#include <QDragMoveEvent>
#include <QHeaderView>

ScheduleTable::ScheduleTable(QWidget *parent)
    : QTableWidget(parent)
{
    setAcceptDrops(true);
    setFrameShape(QFrame::NoFrame);
    setShowGrid(false);
    setWordWrap(false);
    setSelectionBehavior(QTableWidget::SelectRows);
    setEditTriggers(QTableWidget::NoEditTriggers);
    setTabKeyNavigation(false);
    verticalHeader()->hide();
    // Computed once from the font: a height of 17 gives rows of 25 pixels.
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeading | Qt::AlignVCenter);
}

void ScheduleTable::dragEnterEvent(QDragEnterEvent *event)
{
    // The base class isn't called, so its own rules for drops don't interfere.
    dragMoveEvent(event);
}

void ScheduleTable::dragMoveEvent(QDragMoveEvent *event)
{
    const ItemMimeData *drag = ItemMimeData::of(*event->mimeData());
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(drag && accepts(drag->items()));
}

void ScheduleTable::dropEvent(QDropEvent *event)
{
    const ItemMimeData *drag = ItemMimeData::of(*event->mimeData());
    if (!drag || !accepts(drag->items()))
        return event->ignore();
    event->setDropAction(Qt::CopyAction);
    event->accept();
    dropped(drag->items());
}
