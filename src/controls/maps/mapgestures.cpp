/*
 * Turns input events into calls that move or zoom the frame, open callouts and move pins or the
 * wedge. A press looks at what is under the pointer and sets m_drag and m_draggedPin; moves then
 * apply the distance since the last event, and the release resets both and reports a click or the
 * end of a drag. Panning emits regionChanged once, at the release, while keys that move the map
 * emit it at each press. Zooming goes through zoomAround, which reports the change itself or
 * leaves that to the end of the flight.
 */
#include "controls/displays/displays.texts.h"
#include "controls/maps/mapcallout.h"
#include "controls/maps/mapview.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QNativeGestureEvent>
#include <cmath>

// Handles what people do with a map: keys, mouse, wheel and pinching.

bool TavMapView::event(QEvent *event)
{
    if (event->type() == QEvent::NativeGesture) {
        const auto *gesture = static_cast<QNativeGestureEvent *>(event);
        if (gesture->gestureType() == Qt::ZoomNativeGesture) {
            // A value of 0.25 zooms in by log2(1.25), about 0.32 levels. The bound of -0.5 keeps
            // the logarithm defined and limits one event to zooming out by one level.
            zoomAround(
                gesture->position(), m_frame.zoom + std::log2(1 + std::max(-0.5, gesture->value())), false);
            return true;
        }
    } else if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked) {
        // The first dialog of all tells people what goes online. Nothing does before they have agreed.
        m_web.setAsking(event->type() == QEvent::WindowUnblocked && isVisible());
        // Missing tiles are handed to want during painting, so a change of asking needs a repaint
        // to take effect.
        update();
    }
    return QWidget::event(event);
}

void TavMapView::keyPressEvent(QKeyEvent *event)
{
    constexpr double step = 80;
    // During a flight, steps count from its target. With two quick presses of plus at level 5, the
    // second may come at 5.4 and must lead to 7; from the frame's zoom it would lead to 6 again.
    const double zoom = m_flight.state() == QVariantAnimation::Running ? m_course.toZoom : m_frame.zoom;
    const QPointF middle = QPointF(width(), height()) / 2;
    // moveBy emits nothing because dragging calls it for every movement. The points say where the
    // content goes: the left key pushes it to the right, which shows what is farther west.
    const auto moveByKey = [this](const QPointF &points) {
        moveBy(points);
        Q_EMIT regionChanged();
    };
    switch (event->key()) {
    case Qt::Key_Left:
        moveByKey({step, 0});
        return;
    case Qt::Key_Right:
        moveByKey({-step, 0});
        return;
    case Qt::Key_Up:
        moveByKey({0, step});
        return;
    case Qt::Key_Down:
        moveByKey({0, -step});
        return;
    case Qt::Key_Plus:
    case Qt::Key_Equal:
        zoomAround(middle, std::round(zoom) + 1, true);
        return;
    case Qt::Key_Minus:
        zoomAround(middle, std::round(zoom) - 1, true);
        return;
    case Qt::Key_PageDown:
    case Qt::Key_PageUp:
        stepThroughPins(event->key() == Qt::Key_PageDown ? 1 : -1);
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!m_callout || !m_callout->hasPicture())
            break;
        Q_EMIT calloutPictureClicked(m_calledOut);
        return;
    case Qt::Key_Escape:
        if (!m_callout)
            break;
        closeCallout();
        return;
    default:
        break;
    }
    QWidget::keyPressEvent(event); // a dialog uses some of these keys
}

void TavMapView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_wasMoved = false;
    m_pressedAt = m_lastDrag = event->position();
    m_draggedPin = pinAt(event->position());
    if (m_draggedPin >= 0)
        m_pinCameFrom = m_pins[m_draggedPin].position;
    // A pin comes before the wedge's handle if both are under the pointer. Dragging a pin that
    // isn't movable moves the map, but m_draggedPin still remembers it so that a release without
    // movement is a click on it.
    m_drag = m_draggedPin >= 0 && m_pins[m_draggedPin].isMovable ? Drag::Pin
        : m_draggedPin < 0 && isOnWedge(event->position())       ? Drag::Wedge
                                                                 : Drag::Map;
}

void TavMapView::mouseMoveEvent(QMouseEvent *event)
{
    constexpr double startDistance = 4;
    const QPointF moved = event->position() - m_pressedAt;
    if (m_drag == Drag::None)
        showCursorFor(event->position());
    // Up to the start distance, m_lastDrag stays at the press, so the first real movement includes
    // what was held back. Once m_wasMoved is set, returning to the start doesn't make it a click
    // again.
    if (m_drag == Drag::None || (!m_wasMoved && std::hypot(moved.x(), moved.y()) < startDistance))
        return;
    m_wasMoved = true;
    const QPointF by = event->position() - m_lastDrag;
    m_lastDrag = event->position();
    // The wedge follows the pointer itself. A pin moves by the difference instead, so its tip
    // keeps its distance from the pointer and doesn't jump to it.
    if (m_drag == Drag::Wedge)
        turnWedgeTo(event->position());
    else if (m_drag == Drag::Pin)
        movePin(m_draggedPin, positionAtPoint(pointOf(m_pins[m_draggedPin].position) + by));
    else
        moveBy(by);
}

void TavMapView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // The state is reset before anything is reported, so functions called from here find no drag
    // in progress. If setPins has ended the drag of a pin meanwhile, the drag is None and nothing
    // happens.
    const int pin = std::exchange(m_draggedPin, -1);
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (drag != Drag::None && !m_wasMoved) {
        // For a click beside the pins, the pin is -1, which only closes the open callout.
        openCallout(pin);
        if (pin >= 0)
            Q_EMIT pinClicked(pin);
    } else if (drag == Drag::Map) {
        Q_EMIT regionChanged();
    } else if (drag == Drag::Pin) {
        // The function that writes the position may set other pins.
        const MapPosition position = m_pins[pin].position, cameFrom = m_pinCameFrom;
        const bool isTaken = pinDropped && pinDropped(pin, position);
        // The pin goes back only if the list still has it where it was dropped. Otherwise the
        // callback has changed the pins and the old index may mean another one.
        if (!isTaken && pin < m_pins.size() && m_pins[pin].position == position)
            movePin(pin, cameFrom);
    }
}

// Qt sends this instead of a second press, so the release after it finds Drag::None and doesn't
// count as another click.
void TavMapView::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (!m_isGeotagging)
        zoomAround(event->position(), std::round(m_frame.zoom) + 1, true);
    else if (m_geotagDelegate)
        m_geotagDelegate->mapViewWasDoubleClicked(*this, positionAtPoint(event->position()));
}

void TavMapView::showCursorFor(const QPointF &point)
{
    const int pin = pinAt(point);
    if (pin >= 0 ? m_pins[pin].isMovable : isOnWedge(point))
        setCursor(Qt::OpenHandCursor);
    else if (pin >= 0)
        setCursor(Qt::PointingHandCursor);
    else if (m_isGeotagging)
        setCursor(m_geotaggingCursor);
    else
        unsetCursor();
}

void TavMapView::wheelEvent(QWheelEvent *event)
{
    constexpr double notch = 120;
    const double steps = event->angleDelta().y() / notch;
    const bool isFlying = m_flight.state() == QVariantAnimation::Running;
    // An angle of 120 is one step. Smaller ones, as from a touchpad, zoom at once by a fraction:
    // 30 gives a quarter of a level.
    if (std::abs(steps) >= 1) // for a wheel with notches: tiles are sharpest at whole zoom levels
        zoomAround(event->position(), std::round((isFlying ? m_course.toZoom : m_frame.zoom) + steps), true);
    else if (steps != 0)
        zoomAround(event->position(), m_frame.zoom + steps, false);
    event->accept();
}

void TavMapView::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu *menu = nullptr;
    if (contextMenuForEvent) {
        menu = contextMenuForEvent(event);
    } else {
        menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        const QPointF point = event->pos();
        for (const auto &[title, step] : {std::pair(Text::ZoomIn(), 1), {Text::ZoomOut(), -1}}) {
            // The zoom is read when the action is chosen, not when the menu opens, because popup
            // returns at once and the map may change meanwhile.
            menu->addAction(title, this,
                [=, this, step = step] { zoomAround(point, std::round(m_frame.zoom) + step, true); });
        }
    }
    if (menu)
        menu->popup(event->globalPos());
}
