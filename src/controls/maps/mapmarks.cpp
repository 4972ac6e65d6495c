#include "controls/look/directionwedge.h"
#include "controls/maps/mapview.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <numbers>

// What lies on the map: pins, a circle and the direction in which a photo looks.

static constexpr double pinWidth = 18, pinHeight = 26; // its tip is the place

static QPixmap pinPicture(double scale)
{
    QPixmap picture(QSizeF(pinWidth + 2, pinHeight + 2).toSize() * scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    const double middle = pinWidth / 2 + 1, radius = pinWidth / 2;
    QPainterPath pin(QPointF(middle, pinHeight + 1));
    pin.cubicTo(middle - 2, pinHeight - 6, 1, radius + 8, 1, radius + 1);
    pin.arcTo(QRectF(1, 1, pinWidth, pinWidth), 180, -180);
    pin.cubicTo(1 + pinWidth, radius + 8, middle + 2, pinHeight - 6, middle, pinHeight + 1);
    painter.setPen(QPen(QColor(0x8f1d18), 1));
    painter.setBrush(QColor(0xe2453c));
    painter.drawPath(pin);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPointF(middle, radius + 1), 3.2, 3.2);
    return picture;
}

void TavMapView::paintPins(QPainter &painter) const
{
    if (m_pins.isEmpty())
        return;
    const QPixmap picture = pinPicture(m_frame.scale);
    const QRectF sight = QRectF(rect()).adjusted(-pinWidth, 0, pinWidth, pinHeight);
    const double world = m_frame.worldWidth(), scale = m_frame.scale;
    painter.save();
    painter.scale(1 / scale, 1 / scale); // in pixels: transforming thousands of pictures takes long
    for (const MapPin &pin : m_pins) {
        QPointF tip = pointOf(pin.position);
        tip.rx() -= std::floor((tip.x() - sight.left()) / world) * world;
        for (; tip.x() < sight.right(); tip.rx() += world) {
            if (sight.contains(tip))
                painter.drawPixmap(
                    ((tip - QPointF(pinWidth / 2 + 1, pinHeight + 1)) * scale).toPoint(), picture);
        }
    }
    painter.restore();
}

int TavMapView::pinAt(const QPointF &point) const
{
    for (qsizetype i = m_pins.size() - 1; i >= 0; --i) { // the last one lies on top
        const QPointF tip = pointOf(m_pins[i].position);
        if (QRectF(tip.x() - pinWidth / 2, tip.y() - pinHeight, pinWidth, pinHeight).contains(point))
            return int(i);
    }
    return -1;
}

static double partOfWorld(double metres, double latitude)
{
    constexpr double equator = 40'075'016.686;
    return metres / (equator * std::max(std::cos(latitude * std::numbers::pi / 180), 0.01));
}

void TavMapView::paintCircle(QPainter &painter) const
{
    if (m_circleMetres <= 0)
        return;
    const double radius = partOfWorld(m_circleMetres, m_circleCenter.latitude) * m_frame.worldWidth();
    painter.setPen(QPen(QColor(0x2f6fd0), 1.5));
    painter.setBrush(QColor(0x2f, 0x6f, 0xd0, 50));
    painter.drawEllipse(pointOf(m_circleCenter), radius, radius);
}

void TavMapView::paintWedge(QPainter &painter) const
{
    if (m_wedgeDegrees == 0)
        return;
    constexpr double side = 600.0 / (1 << 28); // of the world
    const QImage wedge = wedgeImageForViewDirection(m_wedgeDegrees, 0);
    const double shown = std::max<double>(wedge.width(), side * m_frame.worldWidth());
    const QPointF middle = pointOf(m_wedgePosition);
    painter.drawImage(QRectF(middle.x() - shown / 2, middle.y() - shown / 2, shown, shown), wedge);
}

void TavMapView::setPins(const QList<MapPin> &pins)
{
    m_pins = pins;
    m_draggedPin = -1;
    update();
}

void TavMapView::setCircle(const MapPosition &center, double metres)
{
    m_circleCenter = center;
    m_circleMetres = metres;
    update();
}

void TavMapView::showCircle()
{
    constexpr double margin = 150.0 / (1 << 28);
    const double side = 2 * (partOfWorld(m_circleMetres, m_circleCenter.latitude) + margin);
    m_flight.stop();
    showPart(worldPoint(m_circleCenter), std::log2(std::min(width(), height()) / (side * mapTileSide)));
    Q_EMIT regionChanged();
}

void TavMapView::setWedge(const MapPosition &position, double degrees)
{
    m_wedgePosition = position;
    m_wedgeDegrees = degrees;
    update();
}

void TavMapView::showAllPins()
{
    if (m_pins.isEmpty())
        return;
    std::vector<double> across;
    double top = 1, bottom = 0;
    for (const MapPin &pin : std::as_const(m_pins)) {
        const QPointF place = worldPoint(pin.position);
        across.push_back(place.x() - std::floor(place.x()));
        top = std::min(top, place.y());
        bottom = std::max(bottom, place.y());
    }
    // The widest gap between neighbours is what the map leaves out, also when that is not the Pacific.
    std::ranges::sort(across);
    double west = across.front(), spread = across.back() - west;
    for (size_t i = 1; i < across.size(); ++i) {
        if (const double other = 1 - (across[i] - across[i - 1]); other < spread) {
            spread = other;
            west = across[i];
        }
    }
    constexpr double margin = 40, closest = 15;
    const auto zoomFor = [=](double room, double part) {
        return std::log2(std::max(room - 2 * margin, margin) / std::max(part, 1e-9) / mapTileSide);
    };
    m_flight.stop();
    showPart({west + spread / 2, (top + bottom) / 2},
        std::min(
            {closest, std::floor(zoomFor(width(), spread)), std::floor(zoomFor(height(), bottom - top))}));
    Q_EMIT regionChanged();
}
