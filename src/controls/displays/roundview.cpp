/*
 * Paints rounded backgrounds, with a border for any widget or without one for the floating panel,
 * and moves that panel with the mouse. mousePressEvent() stores the gripped point, and
 * mouseMoveEvent() keeps it under the pointer.
 */
#include "controls/displays/roundview.h"

#include "controls/look/appearance.h"

#include <QMouseEvent>
#include <QPainter>

static constexpr int cornerRadius = 8;

void paintRoundedSection(QWidget *widget)
{
    const KVAppearance &colors = KVAppearance::singleton();
    QPainter painter(widget);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.dividerColor());
    painter.setBrush(colors.sectionBackgroundColor());
    painter.drawRoundedRect(
        QRectF(widget->rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
}

TavColorRoundView::TavColorRoundView(QWidget *parent)
    : QWidget(parent)
{
}

void TavColorRoundView::setBgColor(const QColor &color)
{
    m_color = color;
    update();
}

void TavColorRoundView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_color);
    painter.drawRoundedRect(rect(), cornerRadius, cornerRadius);
}

void TavColorRoundView::mousePressEvent(QMouseEvent *event)
{
    m_grip = event->position().toPoint();
    // If it can't be dragged, the press goes on to the parent.
    event->setAccepted(m_canDrag);
}

void TavColorRoundView::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_canDrag || !event->buttons().testFlag(Qt::LeftButton))
        return event->ignore();
    const QPoint wanted = pos() + event->position().toPoint() - m_grip;
    const QSize room = parentWidget()->size() - size();
    // The outer qMax wins if the panel is larger than its parent: 240 in 200 leaves a room of -40,
    // and the panel stays at 0.
    move(qMax(0, qMin(wanted.x(), room.width())), qMax(0, qMin(wanted.y(), room.height())));
}
