/*
 * Tracks the pointer from the viewport's mouse events; update() derives the cell under it and that
 * cell's button rectangle. A left press on the button opens the panel at once. Resting on it
 * starts a timer tied to m_waiting, so resetting that object calls the opening off.
 */
#include "controls/iconview/iconviewhover.h"

#include "core/base/runloop.h"

#include <QAbstractScrollArea>
#include <QMouseEvent>
#include <QToolTip>

static constexpr double restingSeconds = 0.3;

IconViewHover::IconViewHover(QAbstractScrollArea &view, Cells cells)
    : m_view(view)
    , m_cells(std::move(cells))
{
}

IconViewHover::~IconViewHover() = default;

bool IconViewHover::handle(QEvent &event)
{
    if (event.type() == QEvent::Leave) {
        m_pointer.reset();
        update();
    }
    if (event.type() != QEvent::MouseMove && event.type() != QEvent::MouseButtonPress)
        return false;
    const auto &mouse = static_cast<QMouseEvent &>(event);
    const bool isDragged = event.type() == QEvent::MouseMove && mouse.buttons();
    m_pointer = isDragged ? std::nullopt : std::optional(mouse.pos());
    update();
    if (!isOverAnchor())
        return false;
    // A move reports Qt::NoButton here, so only a press gets through.
    if (mouse.button() == Qt::LeftButton) {
        // So that the panel doesn't open again while the pointer rests.
        m_waiting = std::make_unique<QObject>();
        openQuickEdit();
        return true;
    }
    waitOnAnchor();
    return false;
}

void IconViewHover::update()
{
    const int before = std::exchange(m_index, m_pointer ? m_cells.indexAt(*m_pointer) : -1);
    m_anchor = m_index >= 0 ? m_cells.anchorRect(m_index) : QRect();
    if (!m_view.viewport()->rect().contains(m_anchor))
        m_anchor = {};
    // Moves within the same button keep the wait, so a trembling hand doesn't restart it.
    if (m_index != before || !isOverAnchor())
        m_waiting.reset();
    if (m_index != before) {
        QToolTip::hideText();
        // Either index can be -1, so redraw() must accept that.
        m_cells.redraw(before);
        m_cells.redraw(m_index);
    }
}

void IconViewHover::waitOnAnchor()
{
    // The object stays after the panel has opened, so resting longer doesn't open it twice.
    if (m_waiting)
        return;
    m_waiting = std::make_unique<QObject>();
    RunLoop::after(restingSeconds, m_waiting.get(), [this] { openQuickEdit(); });
}

void IconViewHover::openQuickEdit()
{
    m_cells.openQuickEdit(m_index, m_view.viewport()->mapTo(m_view.window(), m_anchor.topLeft()));
}
