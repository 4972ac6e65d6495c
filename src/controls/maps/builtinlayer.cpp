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
    m_threads.clear();
    m_threads.waitForDone();
}

void BuiltInLayer::setLook(bool isDark, double scale)
{
    if (isDark == m_isDark && scale == m_scale)
        return;
    m_isDark = isDark;
    m_scale = scale;
    ++m_look;
    m_drawn.clear();
    m_townPictures.clear();
    clear();
}

void BuiltInLayer::want(const QList<MapTile> &missing)
{
    if (missing.isEmpty())
        return;
    if (m_map) {
        for (const MapTile &tile : missing)
            draw(tile);
    } else if (!std::exchange(m_isReading, true)) {
        m_threads.start([this] {
            // All maps share it.
            static const std::shared_ptr<const BuiltInMap> map =
                BuiltInMap::read(BuiltInMap::installedFolder());
            QMetaObject::invokeMethod(this, [this] {
                m_map = map;
                Q_EMIT changed();
            });
        });
    }
}

void BuiltInLayer::draw(const MapTile &tile)
{
    constexpr int mostAtOnce = 8; // so that those of a place that was left hold nobody up
    if (m_drawn.size() >= mostAtOnce || m_drawn.contains(tile))
        return;
    m_drawn.insert(tile);
    m_threads.start([this, tile, map = m_map, isDark = m_isDark, scale = m_scale, look = m_look] {
        QMetaObject::invokeMethod(this, [=, this, image = map->tile(tile, isDark, scale)] {
            if (look != m_look)
                return;
            m_drawn.remove(tile);
            add(tile, image);
        });
    });
}

static constexpr double townDot = 2.5, townMargin = 4; // beside its dot and around its name

// The dot lies in the middle of the left edge, a margin inside. Drawing letters with a halo takes long.
const QPixmap &BuiltInLayer::pictureOfTown(const QString &name, const QFont &font)
{
    constexpr qsizetype mostKept = 2000;
    if (m_townPictures.size() > mostKept)
        m_townPictures.clear();
    QPixmap &picture = m_townPictures[name];
    if (!picture.isNull())
        return picture;
    const QColor ink = m_isDark ? QColor(0xd6d8da) : QColor(0x3a3d42);
    const QColor halo = m_isDark ? QColor(0x22, 0x25, 0x29, 200) : QColor(255, 255, 255, 200);
    const QFontMetricsF metrics(font);
    const double left = townMargin + 2 * townDot + townMargin;
    const QSizeF size(left + metrics.horizontalAdvance(name) + townMargin, metrics.height() + 2);
    picture = QPixmap((size * m_scale).toSize());
    picture.setDevicePixelRatio(m_scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath letters;
    letters.addText(QPointF(left, 1 + metrics.ascent()), font, name);
    painter.strokePath(letters, QPen(halo, 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(letters, ink);
    painter.setPen(QPen(halo, 1));
    painter.setBrush(ink);
    painter.drawEllipse(QPointF(townMargin + townDot, size.height() / 2), townDot, townDot);
    return picture;
}

void BuiltInLayer::paintTowns(
    QPainter &painter, const MapFrame &frame, const std::function<bool(const QPointF &)> &isFree)
{
    if (!m_map)
        return;
    // Smaller ones would fill the map with names before one knows the country.
    const double leastPopulation = 4e6 / std::exp2(std::max(0.0, frame.zoom - 2) * 1.4);
    constexpr double air = 8, widestName = 250;
    constexpr size_t mostNames = 150;
    const QRectF view = QRectF(QPointF(0, 0), frame.size).adjusted(-widestName, -air, air, air);
    const double west = frame.worldPointAt(view.topLeft()).x();
    std::vector<QRectF> taken;
    for (const BuiltInMap::Town &town : m_map->towns()) {
        if (town.population < leastPopulation || taken.size() >= mostNames)
            break;
        QPointF place = town.place;
        for (place.rx() += std::ceil(west - place.x());; place.rx() += 1) { // each copy of the world
            const QPointF point = frame.pointOf(place);
            if (point.x() > view.right() || point.y() < view.top() || point.y() > view.bottom())
                break;
            if (!isFree(town.place))
                break;
            const QPixmap &picture = pictureOfTown(town.name, painter.font());
            const QSizeF size = picture.deviceIndependentSize();
            const QRectF room(point - QPointF(townMargin + townDot, size.height() / 2), size);
            const QRectF wide = room.adjusted(-air, -air / 2, air, air / 2);
            if (std::ranges::any_of(taken, [&](const QRectF &other) { return other.intersects(wide); }))
                continue;
            taken.push_back(room);
            painter.drawPixmap(room.topLeft(), picture);
        }
    }
}
