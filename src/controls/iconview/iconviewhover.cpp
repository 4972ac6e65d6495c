#include "controls/iconview/iconviewhover.h"

#include "controls/iconview/iconview.h"
#include "core/base/runloop.h"

#include <QMouseEvent>
#include <QToolTip>

static constexpr double restingSeconds = 0.3;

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
    if (mouse.button() == Qt::LeftButton) {
        m_waiting = std::make_unique<QObject>(); // so that resting does not open it again
        openQuickEdit();
        return true;
    }
    waitOnAnchor();
    return false;
}

void IconViewHover::update()
{
    const int before = std::exchange(m_index, m_pointer ? m_view.getItemIndexAtPoint(*m_pointer) : -1);
    m_offersQuickEdit = m_index >= 0 && m_view.allowsQuickEdit()
        && m_view.viewport()->rect().contains(anchorRect())
        && m_view.dataSource().canShowQuickEditForItemAtIndex(m_index);
    if (m_index != before || !isOverAnchor())
        m_waiting.reset();
    if (m_index != before) {
        QToolTip::hideText();
        m_view.redrawItemAtIndex(before);
        m_view.redrawItemAtIndex(m_index);
    }
}

QRect IconViewHover::anchorRect() const
{
    return IconCellMetrics::quickEditRect(m_view.rectForItemAtIndex(m_index));
}

bool IconViewHover::isOverAnchor() const
{
    return m_offersQuickEdit && m_pointer && anchorRect().contains(*m_pointer);
}

void IconViewHover::waitOnAnchor()
{
    if (m_waiting)
        return;
    m_waiting = std::make_unique<QObject>();
    RunLoop::after(restingSeconds, m_waiting.get(), [this] { openQuickEdit(); });
}

void IconViewHover::openQuickEdit()
{
    m_view.delegate().showQuickEditForItemAtIndex(
        m_index, m_view.viewport()->mapTo(m_view.window(), anchorRect().topLeft()));
}
