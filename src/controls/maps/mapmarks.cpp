/*
 * Paints the marks above the tiles, finds what is under a point, and chooses frames that fit the
 * marks. Marks are kept as latitude and longitude and converted by pointOf whenever they are
 * needed, so they follow the map by themselves. The callout is a child widget and doesn't, so
 * placeCallout must run after a change of the frame or of its pin. Pins are known by their index
 * in m_pins; m_pinOrder holds these indexes in painting order, and pinAt reads it backwards to
 * find the topmost one.
 */
#include "controls/look/directionwedge.h"
#include "controls/maps/mapcallout.h"
#include "controls/maps/mapview.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <ranges>

// Draws pins, a circle, and the direction of a photo on the map.

static constexpr double pinWidth = 18, pinHeight = 26; // the tip marks the position

QPixmap TavMapView::pinPicture(double scale)
{
    // One point on each side is for the outline, so at a scale of 1 the picture is 20 by 28 and
    // the tip is at (10, 27). Code that places the picture relies on this.
    QPixmap picture(QSizeF(pinWidth + 2, pinHeight + 2).toSize() * scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    const double middle = pinWidth / 2 + 1, radius = pinWidth / 2;
    QPainterPath pin(QPointF(middle, pinHeight + 1));
    // The outline runs from the tip up the left side, clockwise over the round head, and down the
    // right side to the tip.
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
    const QPixmap picture = pinPicture(m_frame.scale * m_pinScale);
    const QPoint tipOfPicture(picture.width() / 2, picture.height() - 1);
    // The area is wider than the view by a pin on both sides and at the bottom, because a pin
    // whose tip is just outside can still be partly visible. Above the view this isn't needed,
    // since pins stand on their tips.
    const QRectF sight = QRectF(rect()).adjusted(-pinWidth, 0, pinWidth, pinHeight);
    const double world = m_frame.worldWidth(), scale = m_frame.scale;
    painter.save();
    painter.scale(1 / scale, 1 / scale); // in pixels, because transforming thousands of pictures is slow
    for (const int pin : m_pinOrder) {
        QPointF tip = tipOfPin(pin);
        // When zoomed out, the world repeats sideways. This moves the tip to its leftmost copy in
        // sight, and the loop then draws the others. In a view 1000 wide with a world of 512, a
        // tip at 600 moves to 88 and is drawn there and at 600.
        tip.rx() -= std::floor((tip.x() - sight.left()) / world) * world;
        for (; tip.x() < sight.right(); tip.rx() += world) {
            if (sight.contains(tip))
                painter.drawPixmap((tip * scale).toPoint() - tipOfPicture, picture);
        }
    }
    painter.restore();
}

int TavMapView::pinAt(const QPointF &point) const
{
    constexpr double air = 1;
    for (const int pin : m_pinOrder | std::views::reverse) {
        const QPointF away = point - tipOfPin(pin);
        // The remainder is the distance to the nearest copy of the pin, so each copy reacts. With
        // a world of 512, a distance of 515 counts as 3.
        if (std::abs(std::remainder(away.x(), m_frame.worldWidth())) <= pinWidth / 2 * m_pinScale + air
            && away.y() >= -pinHeight * m_pinScale - air && away.y() <= air)
            return pin;
    }
    return -1;
}

QPointF TavMapView::tipOfPin(int pin) const
{
    constexpr double edge = 85.05;
    // The pin would be completely above the map.
    const bool isAtNorthPole = m_pins[pin].position.latitude > edge;
    // worldPoint puts such latitudes at the upper edge of the world, so the pin is moved down by
    // its height and 1 point, 27 at full size.
    return pointOf(m_pins[pin].position) + QPointF(0, isAtNorthPole ? pinHeight * m_pinScale + 1 : 0);
}

QPointF TavMapView::headOfPin(int pin) const
{
    return tipOfPin(pin) - QPointF(0, pinHeight * m_pinScale + 1);
}

void TavMapView::movePin(int pin, const MapPosition &position)
{
    // A wedge that starts at the pin goes with it. The comparison needs the old position, so it
    // must come before the pin changes.
    if (m_pins[pin].position == m_wedgePosition)
        m_wedgePosition = position;
    m_pins[pin].position = position;
    placeCallout();
    update();
}

// Replaces the open callout by one for this pin, if it has a title or a picture; -1 just closes
// it. Afterwards the map flies just far enough to show both the callout and the pin.
void TavMapView::openCallout(int pin)
{
    closeCallout();
    const QPixmap picture = pin >= 0 && calloutPicture ? calloutPicture(pin) : QPixmap();
    if (pin < 0 || (m_pins[pin].title.isEmpty() && picture.isNull()))
        return;
    m_calledOut = pin;
    m_callout = new MapCallout(m_pins[pin].title, picture, this);
    connect(m_callout, &MapCallout::pictureClicked, this, [=, this] { Q_EMIT calloutPictureClicked(pin); });
    constexpr int air = 4;
    // The room reaches to the edges of the world, not of the view, because the map can still be
    // moved to show the callout.
    m_callout->chooseSide(headOfPin(pin).y() - m_frame.pointOf({0, 0}).y() - air,
        m_frame.pointOf({0, 1}).y() - tipOfPin(pin).y() - air);
    placeCallout();
    m_callout->show();
    // The whole callout must be visible, and so must its pin.
    const double above = m_callout->isBelow() ? pinHeight : 0;
    // The pin is added to the callout's rectangle, on the upper side if the callout is below it
    // and on the lower side otherwise.
    const QRectF shown =
        QRectF(m_callout->geometry()).adjusted(-air, -above - air, air, pinHeight - above + air);
    // How far a range must move to lie between 0 and the room. With a room of 400, an end at 430
    // gives -30 and a start at -20 gives 20. If the range is too long, its start wins when it is
    // outside.
    const auto shift = [](double first, double last, double room) {
        return first < 0 ? -first : std::min(0.0, room - last);
    };
    const QPointF tip = tipOfPin(pin);
    const QPointF by(
        shift(shown.left(), shown.right(), width()), shift(shown.top(), shown.bottom(), height()));
    if (!by.isNull())
        fly(worldPoint(m_pins[pin].position), tip, tip + by, m_frame.zoom);
}

void TavMapView::placeCallout()
{
    if (m_callout)
        m_callout->pointAt(headOfPin(m_calledOut), tipOfPin(m_calledOut));
}

void TavMapView::closeCallout()
{
    // m_callout is cleared first, so that nothing uses the old callout while it waits for its
    // deletion.
    if (MapCallout *callout = std::exchange(m_callout, nullptr)) {
        callout->hide();
        callout->deleteLater(); // it may be reporting a click
    }
}

void TavMapView::stepThroughPins(int step)
{
    if (m_pins.isEmpty())
        return;
    // Without a callout, the count starts just outside the list. With 5 pins, a step forward gives
    // (-1 + 1 + 5) % 5 = 0 and a step back gives (5 - 1 + 5) % 5 = 4. Adding the count keeps the
    // remainder from being negative.
    const int count = int(m_pins.size()), before = m_callout ? m_calledOut : step > 0 ? -1 : count;
    openCallout((before + step + count) % count);
}

// The projection enlarges everything by 1 / cos(latitude), so at 60 degrees the same distance
// takes twice as much of the map as at the equator. The lower limit of 0.01 keeps the result
// finite at the poles.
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
    // An angle of 0 means that there is no direction, so north must be given as 360. The handle
    // below doesn't depend on the angle, so people can also set a first direction with it.
    for (int times = m_isSatellite ? 2 : 1; times > 0 && m_wedgeDegrees != 0;
         --times) // drawn twice on satellite pictures, which are dark
        paintDirectionWedge(painter, pointOf(m_wedgePosition), wedgeSide(), m_wedgeDegrees, 0);
    if (canTurnWedge()) {
        painter.setPen(QPen(QColor(0x2f6fd0), 2));
        painter.setBrush(Qt::white);
        painter.drawEllipse(wedgeHandle(), 5, 5);
    }
}

// Latitude and longitude of 0 count as no position. Turning also needs the wedgeTurned callback,
// which turnWedgeTo calls without checking it.
bool TavMapView::canTurnWedge() const
{
    return wedgeTurned && m_wedgePosition != MapPosition();
}

double TavMapView::wedgeSide() const
{
    constexpr double side = 600.0 / (1 << 28); // relative to the size of the world
    constexpr double least = 200, most = 1000;
    // The side is 600 points at zoom 20 and halves with each level below it. At 18 it would be 150
    // and stays at 200; at 21 it would be 1200 and stays at 1000.
    return std::clamp(side * m_frame.worldWidth(), least, most);
}

QPointF TavMapView::wedgeHandle() const
{
    const double angle = m_wedgeDegrees * std::numbers::pi / 180;
    // Degrees go clockwise from north and y grows downward, hence the minus: 90 degrees give (1,
    // 0), to the right.
    return pointOf(m_wedgePosition) + QPointF(std::sin(angle), -std::cos(angle)) * (wedgeSide() / 4);
}

bool TavMapView::isOnWedge(const QPointF &point) const
{
    // This is more than the drawn radius of 5, so that the handle is easier to grab.
    constexpr double reach = 12;
    const QPointF away = point - wedgeHandle();
    return canTurnWedge() && std::hypot(away.x(), away.y()) <= reach;
}

void TavMapView::turnWedgeTo(const QPointF &point)
{
    const QPointF away = point - pointOf(m_wedgePosition);
    const int degrees = qRound(std::atan2(away.x(), -away.y()) * 180 / std::numbers::pi);
    // atan2 gives negative angles in the west, so -90 becomes 270. Exact north becomes 360,
    // because 0 would remove the wedge.
    setWedge(m_wedgePosition, degrees > 0 ? degrees : degrees + 360);
    wedgeTurned(m_wedgeDegrees);
}

void TavMapView::setPins(const QList<MapPin> &pins)
{
    // The callout knows its pin by index, which may mean another pin in the new list.
    closeCallout();
    m_pins = pins;
    constexpr qsizetype many = 300;
    m_pinScale = pins.size() > many ? 0.62 : 1;
    m_pinOrder.resize(pins.size());
    std::iota(m_pinOrder.begin(), m_pinOrder.end(), 0);
    // Northern pins come first, so those farther south are painted over them. At equal latitudes
    // the order of the list stays, with later pins on top.
    std::ranges::stable_sort(
        m_pinOrder, std::greater(), [&](int pin) { return m_pins[pin].position.latitude; });
    // A drag of a pin ends here, because its index belongs to the old list.
    m_draggedPin = -1;
    if (m_drag == Drag::Pin)
        m_drag = Drag::None;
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
    // The circle and its margins fill the shorter side of the view. If they take a quarter of the
    // world and that side is 512 points, the zoom is log2(512 / (0.25 * 256)) = 3.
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
    // The map leaves out the widest gap between neighboring pins, even if that isn't the Pacific.
    std::ranges::sort(across);
    // Starts with the range that doesn't cross the edge of the world's square. Leaving out an
    // inner gap instead leaves 1 minus that gap: for pins at 0.1 and 0.9, the spread falls from
    // 0.8 to 0.2 and starts at 0.9. The middle is then 1.0, which showPart brings back to 0.
    double west = across.front(), spread = across.back() - west;
    for (size_t i = 1; i < across.size(); ++i) {
        if (const double other = 1 - (across[i] - across[i - 1]); other < spread) {
            spread = other;
            west = across[i];
        }
    }
    constexpr double margin = 40, closest = 15;
    const auto zoomFor = [=](double room, double part) {
        // The lower limits keep the logarithm finite in tiny views and for a single pin, whose
        // spread is 0; there, closest decides. For a width of 592 and a spread of 0.5, the zoom is
        // log2(512 / 0.5 / 256) = 2.
        return std::log2(std::max(room - 2 * margin, margin) / std::max(part, 1e-9) / mapTileSide);
    };
    m_flight.stop();
    const double zoom = std::min({closest, zoomFor(width(), spread), zoomFor(height(), bottom - top)});
    showPart(
        // Whole zoom levels are sharper.
        {west + spread / 2, (top + bottom) / 2}, zoom > 1 ? std::floor(zoom) : zoom);
    Q_EMIT regionChanged();
}
