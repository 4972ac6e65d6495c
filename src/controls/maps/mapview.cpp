/*
 * Keeps the visible part of the world in m_frame and paints tiles and marks for it. Moving and
 * zooming end in showPart, which applies the limits, places the callout and repaints. Animated
 * changes go through fly, which stores a world point and its way across the view in m_course; each
 * step of m_flight computes a frame from that. Code that sets a frame directly stops the flight
 * first, or its next step would overwrite the change. Painting also finds out which sources were
 * visible, and the credit follows from that.
 */
#include "controls/maps/mapview.h"

#include "controls/look/appearance.h"
#include "controls/maps/mapcallout.h"
#include "controls/maps/mapprefs.h"
#include "controls/maps/maps.texts.h"

#include <QLabel>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numbers>

// This pixel space is 2^29 units wide, so one unit is one point when m_frame.zoom is 21.
static constexpr double pixelSpaceMiddle = 1 << 28;
static constexpr double pixelSpaceRadius = 85445659.44705395; // half of the side divided by pi
using std::numbers::pi;
static constexpr int mostZoomLevel = 28;
static constexpr double mostZoom = mostZoomLevel + 1; // the highest level that callers can set
static constexpr double mostZoomByHand = 20;

TavMapView::TavMapView(QWidget *parent)
    : QWidget(parent)
    , m_credit(new QLabel(this))
{
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    // Qt no longer clears the background, so paintEvent must fill whatever the tiles don't hide.
    setAttribute(Qt::WA_OpaquePaintEvent);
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
    // Each step finds what the new zoom would show at the current point of the way, then shifts
    // the middle so that the course's world point is there instead. This keeps a place under the
    // pointer while zooming, and moves it evenly across the view otherwise.
    connect(&m_flight, &QVariantAnimation::valueChanged, this, [this](const QVariant &value) {
        const double done = value.toDouble();
        const double zoom = std::lerp(m_course.fromZoom, m_course.toZoom, done);
        const QPointF at = m_course.from + (m_course.to - m_course.from) * done;
        MapFrame frame = m_frame;
        frame.zoom = zoom;
        showPart(m_course.worldPoint - frame.worldPointAt(at) + frame.middle, zoom);
    });
    // Asking is off during a flight, whose frames last only moments. The repaint after it passes
    // on the tiles that are missing at the destination.
    connect(&m_flight, &QVariantAnimation::stateChanged, this, [this] {
        m_web.setAsking(isVisible() && m_flight.state() != QVariantAnimation::Running);
        update();
    });
    // Stopping a flight doesn't emit finished. So an interrupted flight reports nothing, and
    // whoever stops it must report the new region.
    connect(&m_flight, &QVariantAnimation::finished, this, &TavMapView::regionChanged);
    for (const MapTileLayer *layer : std::initializer_list<MapTileLayer *>{&m_builtIn, &m_borders, &m_web})
        connect(layer, &MapTileLayer::changed, this, qOverload<>(&QWidget::update));
    for (const Pref<QString> &pref : {Prefs::mapTileAddress, Prefs::mapTileAttribution,
             Prefs::mapSatelliteTileAddress, Prefs::mapSatelliteTileAttribution})
        pref.observe(this, [this] { chooseTiles(); });
    chooseTiles();
}

double TavMapView::longitudeToPixelSpaceX(double longitude)
{
    return std::round(pixelSpaceMiddle + pixelSpaceRadius * longitude * pi / 180);
}

double TavMapView::latitudeToPixelSpaceY(double latitude)
{
    const float sine = std::sin(float(latitude * pi / 180));
    // The logarithm is another form of the asinh in worldPoint, here in units of the pixel space.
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
    // At zoom level 20 a point is one unit. At 18 it is four, so a view 400 wide spans 1600 units.
    const QSizeF scaled = view * std::exp2(20 - zoomLevel);
    const double left = longitudeToPixelSpaceX(center.longitude) - scaled.width() / 2;
    const double top = latitudeToPixelSpaceY(center.latitude) - scaled.height() / 2;
    // y grows toward the south, so the lower latitude is subtracted from the upper one to get a
    // positive span.
    return {pixelSpaceYToLatitude(top) - pixelSpaceYToLatitude(top + scaled.height()),
        pixelSpaceXToLongitude(left + scaled.width()) - pixelSpaceXToLongitude(left)};
}

// Levels here are one below m_frame.zoom, so level 10 sets a zoom of 11. The map flies only if the
// new center is at most two view lengths outside the view, measured by the longer side; otherwise
// it jumps. After a flight, its finished signal reports the region.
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
    // This comes to m_frame.zoom - 2, one less than the level given to setCenterCoordinate: level
    // 10 sets a zoom of 11, and this returns 9. zoomLevelToKeep returns the 10.
    return qRound(std::max(0.0, 19 - std::log2(unitsOfPoint)));
}

unsigned TavMapView::zoomLevelToKeep() const
{
    return std::max(0, qRound(m_frame.zoom) - 1);
}

QPointF TavMapView::pointOf(const MapPosition &position) const
{
    QPointF place = worldPoint(position);
    // Chooses the copy of the world in which the position is nearest to the middle. With the
    // middle at 0.95, a place at 0.05 moves to 1.05, just to the right instead of almost a world
    // away.
    place.rx() += std::round(m_frame.middle.x() - place.x());
    return m_frame.pointOf(place);
}

// The world must be at least as high as the view: 1024 points need zoom 2. The inner limit avoids
// the logarithm of 0 before the view has a height.
double TavMapView::leastZoom() const
{
    return std::max(
        // So that no empty area appears beyond the poles.
        0.0, std::log2(std::max(1, height()) / double(mapTileSide)));
}

void TavMapView::showPart(QPointF middle, double zoom)
{
    m_frame.zoom = std::clamp(zoom, leastZoom(), mostZoom);
    // Half of the view's height as a part of the world, which needs the new zoom. A view of 512
    // points in a world of 1024 gives 0.25, so the middle stays between 0.25 and 0.75. The limit
    // of 0.5 keeps the lower bound from exceeding the upper one, which std::clamp doesn't allow.
    const double half = std::min(0.5, height() / m_frame.worldWidth() / 2);
    m_frame.middle = {middle.x() - std::floor(middle.x()), std::clamp(middle.y(), half, 1 - half)};
    placeCallout();
    update();
}

void TavMapView::fly(const QPointF &worldPoint, const QPointF &from, const QPointF &to, double zoom)
{
    m_flight.stop();
    // The course must be complete before start, which may emit the first value at once. Its zoom
    // is limited here because keys and the wheel count from it during the flight.
    m_course = {worldPoint, from, to, m_frame.zoom, std::clamp(zoom, leastZoom(), mostZoom)};
    m_flight.start();
}

void TavMapView::zoomAround(const QPointF &point, double zoom, bool animated)
{
    // If a caller has set a level above the limit for people, zooming in stays there instead of
    // jumping back: at 25, plus keeps 25 and minus gives 24.
    zoom = std::clamp(zoom, leastZoom(), std::max(mostZoomByHand, m_frame.zoom));
    const QPointF place = m_frame.worldPointAt(point);
    if (animated) {
        fly(place, point, point, zoom);
        return;
    }
    m_flight.stop();
    MapFrame frame = m_frame;
    frame.zoom = zoom;
    // The middle moves by the difference between what was under the point and what the new zoom
    // would show there, so the place under the point stays.
    showPart(place - frame.worldPointAt(point) + frame.middle, zoom);
    Q_EMIT regionChanged();
}

// Leaves regionChanged to the callers, because a drag calls this many times.
void TavMapView::moveBy(const QPointF &points)
{
    m_flight.stop();
    showPart(m_frame.middle - points / m_frame.worldWidth(), m_frame.zoom);
}

void TavMapView::startGeotaggingWithDelegate(MKMapViewGeotaggingDelegate *delegate)
{
    m_geotagDelegate = delegate;
    m_isGeotagging = true;
    QPixmap pin = pinPicture(devicePixelRatioF());
    pin.setDevicePixelRatio(devicePixelRatioF());
    const QSize size = pin.deviceIndependentSize().toSize();
    // The hot spot is in points, not pixels, hence the size without the device's scale.
    m_geotaggingCursor = QCursor(pin, size.width() / 2, size.height() - 1); // the tip of the pin
    setCursor(m_geotaggingCursor);
}

void TavMapView::endGeotagging()
{
    unsetCursor();
    m_isGeotagging = false;
}

void TavMapView::setSatellite(bool isSatellite)
{
    m_isSatellite = isSatellite;
    chooseTiles();
}

void TavMapView::setPointsOfInterest(bool areShown)
{
    m_showsNames = areShown;
    update();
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
    // The frame's size must be current before showPart repaints and places the callout. A higher
    // view can also raise the zoom, because the least zoom depends on the height.
    m_frame.size = size();
    showPart(m_frame.middle, m_frame.zoom);
    showCredit();
}

void TavMapView::changeEvent(QEvent *event)
{
    // The link in the credit has the palette's text color, and the tiles depend on dark mode, so
    // both are chosen again.
    if (event->type() == QEvent::PaletteChange)
        chooseTiles();
}

void TavMapView::chooseTiles()
{
    const bool isDark = KVAppearance::singleton().useDarkMode();
    // Satellite pictures without a credit get an empty address, even if one is set.
    if (!m_isSatellite)
        m_web.setService(Prefs::mapTileAddress.get().trimmed(), isDark);
    else if (Prefs::mapSatelliteTileAttribution.get().trimmed().isEmpty())
        m_web.setService({}, false);
    else
        m_web.setService(Prefs::mapSatelliteTileAddress.get().trimmed(), false);
    showCredit();
    update();
}

void TavMapView::showCredit()
{
    QStringList credits;
    if (m_credited.webTiles) {
        const auto &pref = m_isSatellite ? Prefs::mapSatelliteTileAttribution : Prefs::mapTileAttribution;
        // The label understands HTML, so the text is escaped. Only the default attribution gets a
        // link, because another text may belong to another service.
        const QString attribution = pref.get(), shown = attribution.toHtmlEscaped();
        const bool isUsual = attribution == Prefs::mapTileAttribution.byDefault();
        const QString link = "<a style=\"color: " + palette().color(QPalette::WindowText).name()
            + "\" href=\"https://www.openstreetmap.org/copyright\">";
        credits << (isUsual ? link + shown + "</a>" : shown);
    }
    // The first condition that holds decides, so a missing package takes precedence over the other
    // two.
    if (m_credited.isPackageMissing)
        credits << Text::MapPackageCredit();
    else if (m_credited.photo)
        credits << Text::MapSatelliteCredit();
    else if (m_credited.builtInMap)
        credits << Text::MapCredit();
    m_credit->setText(credits.join(" · "));
    m_credit->adjustSize();
    m_credit->move(width() - m_credit->width(), height() - m_credit->height());
}

void TavMapView::paintEvent(QPaintEvent *)
{
    const KVAppearance &colors = KVAppearance::singleton();
    // The scale is read at each painting because the window can move to another screen.
    m_frame.scale = devicePixelRatioF();
    m_builtIn.setLook(m_isSatellite ? MapLook::Satellite
            : colors.useDarkMode()  ? MapLook::Dark
                                    : MapLook::Light,
        m_frame.scale);
    m_borders.setLook(MapLook::Borders, m_frame.scale);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const double builtInPixels = mapTileSide * m_frame.scale;
    // The built-in map is painted below as soon as one web tile is missing, even if an enlarged
    // tile could take its place.
    const bool needsBuiltIn = !m_web.isOn() || !m_web.hasAll(m_frame, mapTileSide);
    const bool isHidden =
        needsBuiltIn ? m_builtIn.hidesAll(m_frame, builtInPixels) : m_web.hidesAll(m_frame, mapTileSide);
    if (!isHidden) // filling a large screen takes time
        painter.fillRect(rect(), colors.windowBackgroundColor());
    if (needsBuiltIn)
        m_builtIn.paint(painter, m_frame, builtInPixels);
    if (m_web.isOn())
        m_web.paint(painter, m_frame, mapTileSide);
    if (m_isSatellite)
        m_borders.paint(painter, m_frame, builtInPixels);
    // Without satellite pictures, towns are left out where web tiles cover the map. This asks what
    // the web layer has just painted, so it must come after its paint.
    if (m_showsNames && (needsBuiltIn || m_isSatellite))
        m_builtIn.paintTowns(
            painter, m_frame, [this](const QPointF &place) { return m_isSatellite || !m_web.covers(place); });
    // Unlike hasAll, coversAll also counts enlarged tiles. So the built-in map may have been
    // painted and yet get no credit, because nothing of it is visible.
    const bool showsBuiltIn = !m_web.isOn() || !m_web.coversAll();
    const Credit credited{.webTiles = m_web.isOn() && m_web.coversAny(),
        .builtInMap = showsBuiltIn || m_isSatellite,
        .photo = showsBuiltIn && m_isSatellite,
        .isPackageMissing = showsBuiltIn && m_builtIn.map() && m_builtIn.map()->isEmpty()};
    // The label is changed later, not in the middle of a painting, and only if the sources differ
    // from those of the last one.
    if (credited != std::exchange(m_credited, credited))
        QMetaObject::invokeMethod(this, &TavMapView::showCredit, Qt::QueuedConnection);
    paintCircle(painter);
    paintWedge(painter);
    paintPins(painter);
    // The frame appears only in windows where people have moved the focus with the keyboard.
    if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange)) {
        painter.setPen(QPen(colors.controlSelectedBackgroundColor(), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(rect().adjusted(1, 1, -1, -1));
    }
}
