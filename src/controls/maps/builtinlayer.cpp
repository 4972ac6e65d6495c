/*
 * Supplies map tiles from a pool of two threads and paints town names over them. The first request
 * for tiles starts reading the map; once it is there, requests start drawing tasks. Both kinds of
 * task hand their results back to the layer's own thread through queued calls, so the members are
 * only changed there. A change of look or scale raises a counter, by which results of older tasks
 * are recognized. Names are painted directly, from pictures kept for each town.
 */
#include "controls/maps/builtinlayer.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

static constexpr int finestBuiltIn = 22;

BuiltInLayer::BuiltInLayer()
    : MapTileLayer(finestBuiltIn)
{
    m_threads.setMaxThreadCount(2);
}

BuiltInLayer::~BuiltInLayer()
{
    // Tasks that haven't started are dropped. Running ones use this object, so it must outlive
    // them.
    m_threads.clear();
    m_threads.waitForDone();
}

void BuiltInLayer::setLook(MapLook look, double scale)
{
    if (look == m_look && scale == m_scale)
        return;
    m_look = look;
    m_scale = scale;
    // Running tasks can't be stopped, but they carry the old number. Emptying m_drawn lets the
    // same tiles be requested again at once.
    ++m_looks;
    m_drawn.clear();
    m_townLabels.clear();
    clear();
}

void BuiltInLayer::want(const QList<MapTile> &missing)
{
    if (missing.isEmpty())
        return;
    if (m_map) {
        // Only the first request starts reading. Later ones do nothing until m_map is set.
        for (const MapTile &tile : missing)
            draw(tile);
    } else if (!std::exchange(m_isReading, true)) {
        m_threads.start([this] {
            // Shared by all maps.
            static const std::shared_ptr<const BuiltInMap> map =
                BuiltInMap::read(BuiltInMap::installedFolder());
            // Runs in the layer's thread, so m_map needs no lock.
            QMetaObject::invokeMethod(this, [this] {
                m_map = map;
                Q_EMIT changed();
            });
        });
    }
}

void BuiltInLayer::draw(const MapTile &tile)
{
    constexpr int mostAtOnce = 8; // so that tiles of a place that people have left don't delay others
    // Tiles over the limit aren't queued; they have to be requested again.
    if (m_drawn.size() >= mostAtOnce || m_drawn.contains(tile))
        return;
    m_drawn.insert(tile);
    // The task gets copies, because setLook() may change the members while it runs.
    m_threads.start([this, tile, map = m_map, look = m_look, scale = m_scale, looks = m_looks] {
        // The image is drawn while this capture is set up, still on the pool's thread. Only the
        // finished image is passed on.
        QMetaObject::invokeMethod(this, [=, this, image = map->tile(tile, look, scale)] {
            // This must come before the removal: m_drawn may already contain the same tile for the
            // new look.
            if (looks != m_looks)
                return;
            m_drawn.remove(tile);
            add(tile, image);
        });
    });
}

static constexpr double townDot = 2.5, townMargin = 4; // next to its dot and around its name
static constexpr double nameLeft = townMargin + 2 * townDot + townMargin;

// The dot is in the middle of the left edge, inside the margin.
QPixmap BuiltInLayer::pictureOfTown(const QString &name, const QSizeF &size, const QFont &font) const
{
    const QColor ink(m_look == MapLook::Light ? 0xff3a3d42
            : m_look == MapLook::Dark         ? 0xffd6d8da
                                              : 0xffffffff);
    const QColor halo = m_look == MapLook::Light ? QColor(255, 255, 255, 110) : QColor(0x22, 0x25, 0x29, 110);
    // The picture is in device pixels, while the painter's scale lets the code below use the same
    // units as size.
    QPixmap picture((size * m_scale).toSize());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(m_scale, m_scale);
    painter.setFont(font);
    painter.setPen(halo);
    const QPointF base(nameLeft, 1 + QFontMetricsF(font).ascent());
    // Eight faint copies around the name form its halo. The name itself is drawn last, on top.
    for (const QPointF &away :
        {QPointF(-1, -1), {0, -1.4}, {1, -1}, {1.4, 0}, {1, 1}, {0, 1.4}, {-1, 1}, {-1.4, 0}})
        // This is ten times faster than drawing an outline of the letters.
        painter.drawText(base + away, name);
    painter.setBrush(ink);
    painter.drawEllipse(QPointF(townMargin + townDot, size.height() / 2), townDot, townDot);
    painter.setPen(ink);
    painter.drawText(base, name);
    return picture;
}

void BuiltInLayer::paintTowns(
    QPainter &painter, const MapFrame &frame, const std::function<bool(const QPointF &)> &isFree)
{
    if (!m_map)
        return;
    // Smaller towns would fill the map with names before people can recognize the country.
    const double leastPopulation = 4e6 / std::exp2(std::max(0.0, frame.zoom - 2) * 1.4);
    constexpr double air = 8, widestName = 250;
    constexpr size_t mostNames = 150;
    constexpr qsizetype mostKept = 2000;
    if (m_townLabels.size() > mostKept)
        m_townLabels.clear();
    const QFontMetricsF metrics(painter.font());
    // Names extend to the right of their dots, so a town this far beyond the left edge can still
    // reach into view.
    const QPointF first = frame.worldPointAt({-widestName, -air});
    const QPointF last = frame.worldPointAt({frame.size.width() + air, frame.size.height() + air});
    std::vector<QRectF> taken;
    painter.save();
    // In pixels, because Qt copies pictures faster if it needn't transform them.
    painter.scale(1 / m_scale, 1 / m_scale);
    for (const auto &[name, place, population] : m_map->towns()) {
        // Towns come largest first, so all that follow are too small as well. The limit is 4
        // million up to zoom 2 and 31,250 at zoom 7, where it is divided by 2^7.
        if (population < leastPopulation || taken.size() >= mostNames)
            break;
        if (place.y() < first.y() || place.y() > last.y())
            continue;
        // In each visible copy of the world.
        for (double x = place.x() + std::ceil(first.x() - place.x()); x < last.x(); x += 1) {
            // The place is the same for every copy of the world, so one answer settles them all.
            if (!isFree(place))
                break;
            TownLabel &label = m_townLabels[name];
            // A new entry has an empty size. The size is needed to look for room, but the picture
            // is only drawn once there is some.
            if (label.size.isEmpty())
                label.size = {nameLeft + metrics.horizontalAdvance(name) + townMargin, metrics.height() + 2};
            const QPointF dot = frame.pointOf({x, place.y()});
            const QRectF room(dot - QPointF(townMargin + townDot, label.size.height() / 2), label.size);
            // Only the new name is widened, which leaves gaps of 8 beside and 4 above and below
            // its neighbors.
            const QRectF wide = room.adjusted(-air, -air / 2, air, air / 2);
            if (std::ranges::any_of(taken, [&](const QRectF &other) { return other.intersects(wide); }))
                continue;
            taken.push_back(room);
            if (label.picture.isNull())
                label.picture = pictureOfTown(name, label.size, painter.font());
            painter.drawPixmap((room.topLeft() * m_scale).toPoint(), label.picture);
        }
    }
    painter.restore();
}
