#include "controls/maps/mapview.h"

#include "controls/look/appearance.h"
#include "controls/maps/mapprefs.h"
#include "controls/maps/maps.texts.h"

#include <QContextMenuEvent>
#include <QLabel>
#include <QMenu>
#include <QNativeGestureEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr double pixelSpaceMiddle = 1 << 28;
static constexpr double pixelSpaceRadius = 85445659.44705395; // its half by pi
using std::numbers::pi;
static constexpr int mostZoomLevel = 28;
static constexpr double mostZoom = mostZoomLevel + 1; // of what callers ask for
static constexpr double mostZoomByHand = 20;

TavMapView::TavMapView(QWidget *parent)
    : QWidget(parent)
    , m_credit(new QLabel(this))
{
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(80, 60);
    setAccessibleName(Text::MapName());
    m_credit->setOpenExternalLinks(true);
    m_credit->setContentsMargins(5, 1, 5, 1);
    m_credit->setAutoFillBackground(true);
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.8);
    m_credit->setFont(small);
    constexpr int flightMs = 220;
    m_flight.setDuration(flightMs);
    m_flight.setStartValue(0.0);
    m_flight.setEndValue(1.0);
    m_flight.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_flight, &QVariantAnimation::valueChanged, this, [this](const QVariant &value) {
        const double done = value.toDouble();
        const double zoom = std::lerp(m_course.fromZoom, m_course.toZoom, done);
        const QPointF at = m_course.from + (m_course.to - m_course.from) * done;
        MapFrame frame = m_frame;
        frame.zoom = zoom;
        showPart(m_course.worldPoint - frame.worldPointAt(at) + frame.middle, zoom);
    });
    connect(&m_flight, &QVariantAnimation::stateChanged, this, [this] {
        m_web.setAsking(isVisible() && m_flight.state() != QVariantAnimation::Running);
        update();
    });
    connect(&m_flight, &QVariantAnimation::finished, this, &TavMapView::regionChanged);
    connect(&m_web, &MapTileLayer::changed, this, qOverload<>(&QWidget::update));
    Prefs::mapTileAddress.follow(
        this, [this](const QString &address) { m_web.setAddress(address.trimmed()); });
    Prefs::mapTileAttribution.observe(this, [this] { showCredit(); });
    connect(&m_builtIn, &MapTileLayer::changed, this, [this] {
        showCredit();
        update();
    });
}

double TavMapView::longitudeToPixelSpaceX(double longitude)
{
    return std::round(pixelSpaceMiddle + pixelSpaceRadius * longitude * pi / 180);
}

double TavMapView::latitudeToPixelSpaceY(double latitude)
{
    const float sine = std::sin(float(latitude * pi / 180));
    return std::round(pixelSpaceMiddle - pixelSpaceRadius * std::log((1 + sine) / (1 - sine)) / 2);
}

double TavMapView::pixelSpaceXToLongitude(double x)
{
    return (std::round(x) - pixelSpaceMiddle) / pixelSpaceRadius * 180 / pi;
}

double TavMapView::pixelSpaceYToLatitude(double y)
{
    return (pi / 2 - 2 * std::atan(std::exp((std::round(y) - pixelSpaceMiddle) / pixelSpaceRadius))) * 180
        / pi;
}

TavMapView::Span TavMapView::coordinateSpan(const QSizeF &view, const MapPosition &center, int zoomLevel)
{
    const QSizeF scaled = view * std::exp2(20 - zoomLevel);
    const double left = longitudeToPixelSpaceX(center.longitude) - scaled.width() / 2;
    const double top = latitudeToPixelSpaceY(center.latitude) - scaled.height() / 2;
    return {pixelSpaceYToLatitude(top) - pixelSpaceYToLatitude(top + scaled.height()),
        pixelSpaceXToLongitude(left + scaled.width()) - pixelSpaceXToLongitude(left)};
}

void TavMapView::setCenterCoordinate(const MapPosition &center, unsigned zoomLevel, bool animated)
{
    const double zoom = std::min<unsigned>(zoomLevel, mostZoomLevel) + 1;
    const QPointF middle = worldPoint(center), from = pointOf(center);
    const double farthest = 2.0 * std::max(width(), height());
    if (animated && isVisible()
        && rect().adjusted(-farthest, -farthest, farthest, farthest).contains(from.toPoint())) {
        fly(m_frame.worldPointAt(from), from, QPointF(width(), height()) / 2, zoom);
        return;
    }
    m_flight.stop();
    showPart(middle, zoom);
    Q_EMIT regionChanged();
}

int TavMapView::getZoomLevel() const
{
    const double unitsOfPoint = 2 * pixelSpaceMiddle / m_frame.worldWidth();
    return qRound(std::max(0.0, 19 - std::log2(unitsOfPoint)));
}

unsigned TavMapView::zoomLevelToKeep() const
{
    return std::max(0, qRound(m_frame.zoom) - 1);
}

QPointF TavMapView::pointOf(const MapPosition &position) const
{
    QPointF place = worldPoint(position);
    place.rx() += std::round(m_frame.middle.x() - place.x());
    return m_frame.pointOf(place);
}

double TavMapView::leastZoom() const
{
    return std::max(
        1.0, std::log2(std::max(1, height()) / double(mapTileSide))); // no emptiness beyond the poles
}

void TavMapView::showPart(QPointF middle, double zoom)
{
    m_frame.zoom = std::clamp(zoom, leastZoom(), mostZoom);
    const double half = std::min(0.5, height() / m_frame.worldWidth() / 2);
    m_frame.middle = {middle.x() - std::floor(middle.x()), std::clamp(middle.y(), half, 1 - half)};
    update();
}

void TavMapView::fly(const QPointF &worldPoint, const QPointF &from, const QPointF &to, double zoom)
{
    m_flight.stop();
    m_course = {worldPoint, from, to, m_frame.zoom, std::clamp(zoom, leastZoom(), mostZoom)};
    m_flight.start();
}

void TavMapView::zoomAround(const QPointF &point, double zoom, bool animated)
{
    zoom = std::clamp(zoom, leastZoom(), std::max(mostZoomByHand, m_frame.zoom));
    const QPointF place = m_frame.worldPointAt(point);
    if (animated) {
        fly(place, point, point, zoom);
        return;
    }
    m_flight.stop();
    MapFrame frame = m_frame;
    frame.zoom = zoom;
    showPart(place - frame.worldPointAt(point) + frame.middle, zoom);
    Q_EMIT regionChanged();
}

void TavMapView::moveBy(const QPointF &points)
{
    m_flight.stop();
    showPart(m_frame.middle - points / m_frame.worldWidth(), m_frame.zoom);
}

void TavMapView::startGeotaggingWithDelegate(MKMapViewGeotaggingDelegate *delegate)
{
    m_geotagDelegate = delegate;
    m_isGeotagging = true;
    setCursor(Qt::CrossCursor);
}

void TavMapView::endGeotagging()
{
    unsetCursor();
    m_isGeotagging = false;
}

void TavMapView::setSatellite(bool isSatellite)
{
    m_isSatellite = isSatellite;
    update();
}

void TavMapView::setPointsOfInterest(bool areShown)
{
    m_showsNames = areShown;
    update();
}

bool TavMapView::event(QEvent *event)
{
    if (event->type() == QEvent::NativeGesture) {
        const auto *gesture = static_cast<QNativeGestureEvent *>(event);
        if (gesture->gestureType() == Qt::ZoomNativeGesture) {
            zoomAround(
                gesture->position(), m_frame.zoom + std::log2(1 + std::max(-0.5, gesture->value())), false);
            return true;
        }
    }
    return QWidget::event(event);
}

void TavMapView::hideEvent(QHideEvent *)
{
    m_web.setAsking(false);
}

void TavMapView::showEvent(QShowEvent *)
{
    m_web.setAsking(true);
}

void TavMapView::resizeEvent(QResizeEvent *)
{
    m_frame.size = size();
    showPart(m_frame.middle, m_frame.zoom);
    showCredit();
}

void TavMapView::keyPressEvent(QKeyEvent *event)
{
    constexpr double step = 80;
    const double zoom = m_flight.state() == QVariantAnimation::Running ? m_course.toZoom : m_frame.zoom;
    const QPointF middle = QPointF(width(), height()) / 2;
    switch (event->key()) {
    case Qt::Key_Left:
        moveBy({step, 0});
        break;
    case Qt::Key_Right:
        moveBy({-step, 0});
        break;
    case Qt::Key_Up:
        moveBy({0, step});
        break;
    case Qt::Key_Down:
        moveBy({0, -step});
        break;
    case Qt::Key_Plus:
    case Qt::Key_Equal:
        zoomAround(middle, std::round(zoom) + 1, true);
        return;
    case Qt::Key_Minus:
        zoomAround(middle, std::round(zoom) - 1, true);
        return;
    default:
        QWidget::keyPressEvent(event);
        return;
    }
    Q_EMIT regionChanged();
}

void TavMapView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_isDragging = true;
    m_wasMoved = false;
    m_pressedAt = m_lastDrag = event->position();
    m_draggedPin = pinAt(event->position());
    if (m_draggedPin >= 0)
        m_pinCameFrom = m_pins[m_draggedPin].position;
}

void TavMapView::mouseMoveEvent(QMouseEvent *event)
{
    constexpr double startDistance = 4;
    const QPointF moved = event->position() - m_pressedAt;
    if (!m_isDragging || (!m_wasMoved && std::hypot(moved.x(), moved.y()) < startDistance))
        return;
    m_wasMoved = true;
    const QPointF by = event->position() - m_lastDrag;
    m_lastDrag = event->position();
    if (m_draggedPin >= 0 && m_pins[m_draggedPin].isMovable) {
        MapPosition &position = m_pins[m_draggedPin].position;
        position = positionAtPoint(pointOf(position) + by);
        update();
    } else {
        moveBy(by);
    }
}

void TavMapView::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !std::exchange(m_isDragging, false))
        return;
    const int pin = std::exchange(m_draggedPin, -1);
    if (!m_wasMoved) {
        if (pin >= 0)
            Q_EMIT pinClicked(pin);
    } else if (pin < 0 || !m_pins[pin].isMovable) {
        Q_EMIT regionChanged();
    } else {
        // Whoever writes the position may show other pins meanwhile.
        const MapPosition position = m_pins[pin].position, cameFrom = m_pinCameFrom;
        const bool isTaken = pinDropped && pinDropped(pin, position);
        if (!isTaken && pin < m_pins.size() && m_pins[pin].position == position)
            m_pins[pin].position = cameFrom;
        update();
    }
}

void TavMapView::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (!m_isGeotagging)
        zoomAround(event->position(), std::round(m_frame.zoom) + 1, true);
    else if (m_geotagDelegate)
        m_geotagDelegate->mapViewWasDoubleClicked(*this, positionAtPoint(event->position()));
}

void TavMapView::wheelEvent(QWheelEvent *event)
{
    constexpr double notch = 120;
    const double steps = event->angleDelta().y() / notch;
    const bool isFlying = m_flight.state() == QVariantAnimation::Running;
    if (std::abs(steps) >= 1) // a wheel with notches: tiles are sharpest at whole levels
        zoomAround(event->position(), std::round((isFlying ? m_course.toZoom : m_frame.zoom) + steps), true);
    else if (steps != 0)
        zoomAround(event->position(), m_frame.zoom + steps, false);
    event->accept();
}

void TavMapView::contextMenuEvent(QContextMenuEvent *event)
{
    if (QMenu *menu = contextMenuForEvent ? contextMenuForEvent(event) : nullptr)
        menu->popup(event->globalPos());
}

void TavMapView::showCredit()
{
    QStringList credits;
    const auto [namesService, namesBuiltIn] = m_credited;
    if (namesService) {
        const QString attribution = Prefs::mapTileAttribution.get(), shown = attribution.toHtmlEscaped();
        const bool isUsual = attribution == Prefs::mapTileAttribution.byDefault();
        const QString link = "<a style=\"color: " + palette().color(QPalette::WindowText).name()
            + "\" href=\"https://www.openstreetmap.org/copyright\">";
        credits << (isUsual ? link + shown + "</a>" : shown);
    }
    if (namesBuiltIn) {
        const bool isMissing = m_builtIn.map() && m_builtIn.map()->isEmpty();
        credits << (isMissing ? Text::MapPackageCredit() : Text::MapCredit());
    }
    m_credit->setText(credits.join(" · "));
    m_credit->adjustSize();
    m_credit->move(width() - m_credit->width(), height() - m_credit->height());
}

void TavMapView::paintEvent(QPaintEvent *)
{
    m_frame.scale = devicePixelRatioF();
    m_builtIn.setLook(KVAppearance::singleton().useDarkMode(), m_frame.scale);
    QPainter painter(this);
    painter.fillRect(rect(), KVAppearance::singleton().windowBackgroundColor());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const bool needsBuiltIn = !m_web.isOn() || !m_web.hasAll(m_frame, mapTileSide);
    if (needsBuiltIn)
        m_builtIn.paint(painter, m_frame, mapTileSide * m_frame.scale);
    if (m_web.isOn())
        m_web.paint(painter, m_frame, mapTileSide);
    if (needsBuiltIn && m_showsNames)
        m_builtIn.paintTowns(painter, m_frame, [this](const QPointF &place) { return !m_web.covers(place); });
    const bool showsWeb = m_web.isOn() && m_web.coversAny();
    if (std::pair(showsWeb, needsBuiltIn) != std::exchange(m_credited, {showsWeb, needsBuiltIn}))
        QMetaObject::invokeMethod(this, &TavMapView::showCredit, Qt::QueuedConnection);
    paintCircle(painter);
    paintWedge(painter);
    paintPins(painter);
}
