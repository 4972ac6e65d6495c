#include "controls/maps/builtinmap.h"

#include "controls/maps/satellitephoto.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"

#include <QDataStream>
#include <QPainter>
#include <QPainterPath>
#include <QStandardPaths>
#include <algorithm>
#include <cmath>
#include <numbers>

// From bottom to top. Colors are in the order of MapLook; 0 draws nothing. Where the satellite photo is
// greatly enlarged, shapes give it sharp edges: the sea is filled instead of the land.
static const struct MapLayerLook {
    const char *name;
    bool isFilled;
    QRgb colors[4];
    double width; // width of its lines
} layerLooks[] = {
    {"land", true, {0xfff4f1ea, 0xff34373b, 0xd0103c78, 0}, 0},
    {"urban_areas", true, {0xffe3ddd2, 0xff42464b, 0x50d8d0c8, 0}, 0},
    {"lakes", true, {0xffb5d3e7, 0xff1f2a35, 0xf0103c78, 0}, 0},
    {"rivers_lake_centerlines", false, {0xffa3c6de, 0xff2b3d4d, 0x902c68a8, 0}, 1},
    {"admin_0_boundary_lines_land", false, {0xffa596a8, 0xff7c7784, 0, 0xb0ffffff}, 1.2},
};
static constexpr QRgb seaColors[] = {0xffb5d3e7, 0xff1f2a35, 0xff1f2a35, 0};

QString BuiltInMap::installedFolder()
{
    return QStandardPaths::locate(
        QStandardPaths::GenericDataLocation, "marble/data", QStandardPaths::LocateDirectory);
}

std::shared_ptr<const BuiltInMap> BuiltInMap::read(const QString &folder)
{
    auto map = std::make_shared<BuiltInMap>();
    if (folder.isEmpty())
        return map;
    for (int kind = 0; kind < int(std::size(layerLooks)); ++kind) {
        Layer layer{kind, readShapes(folder + "/naturalearth/ne_50m_" + layerLooks[kind].name + ".pn2")};
        if (!layer.shapes.empty())
            map->m_layers.push_back(std::move(layer));
    }
    map->m_photoPath = folder + "/maps/earth/bluemarble/bluemarble.jpg";
    map->m_towns = readTowns(folder + "/placemarks/cityplacemarks.cache");
    return map;
}

// Big-endian: u8 version, u32 number of shapes, u8 0. Each shape: u8 kind, u32 ID, u32 number of nodes. Each
// node: i16 latitude, i16 longitude, i16 number of points that follow as pairs of i8 offsets from it. All are
// in 1/120 degree. Groups of shapes begin with a header that doesn't count as a shape: u8 4, u32 ID, u8
// number of shapes.
std::vector<BuiltInMap::Shape> BuiltInMap::readShapes(const QString &path)
{
    constexpr double unitsOfDegree = 120;
    constexpr quint8 groupOfShapes = 4;
    std::vector<Shape> shapes;
    QByteArray bytes;
    if (feLoadFile(path, &bytes) != 0)
        return shapes;
    QDataStream stream(bytes);
    quint8 version = 0, kind = 0;
    quint32 count = 0, id = 0, nodes = 0;
    stream >> version >> count >> kind;
    for (quint32 i = 0; i < count && !stream.atEnd(); ++i) {
        Shape shape;
        quint8 grouped = 0;
        for (stream >> kind >> id; kind == groupOfShapes && !stream.atEnd(); stream >> kind >> id)
            stream >> grouped;
        stream >> nodes;
        const auto add = [&](int latitude, int longitude) {
            shape.points << worldPoint({latitude / unitsOfDegree, longitude / unitsOfDegree});
        };
        for (quint32 node = 0; node < nodes && stream.status() == QDataStream::Ok; ++node) {
            qint16 latitude = 0, longitude = 0, following = 0;
            stream >> latitude >> longitude >> following;
            add(latitude, longitude);
            for (int j = 0; j < following && stream.status() == QDataStream::Ok; ++j) {
                qint8 north = 0, east = 0;
                stream >> north >> east;
                add(latitude + north, longitude + east);
            }
        }
        if (stream.status() != QDataStream::Ok) {
            TavLog("the built-in map ends early: " + path);
            break;
        }
        shape.bounds = shape.points.boundingRect();
        shapes.push_back(std::move(shape));
    }
    return shapes;
}

// A QDataStream of Qt 4.2: u32 magic, u32 version. Each town: name, longitude and latitude in radians, a
// double, four strings, a double, i64 population, i16, i8.
std::vector<BuiltInMap::Town> BuiltInMap::readTowns(const QString &path)
{
    constexpr quint32 townsMagic = 0x31415926;
    constexpr double degrees = 180 / std::numbers::pi;
    std::vector<Town> towns;
    QByteArray bytes;
    if (feLoadFile(path, &bytes) != 0)
        return towns;
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_4_2);
    quint32 magic = 0, version = 0;
    stream >> magic >> version;
    while (magic == townsMagic && !stream.atEnd()) {
        Town town;
        QString text;
        double longitude = 0, latitude = 0, number = 0;
        qint16 zone = 0;
        qint8 flag = 0;
        stream >> town.name >> longitude >> latitude >> number >> text >> text >> text >> text >> number
            >> town.population >> zone >> flag;
        if (stream.status() != QDataStream::Ok)
            break;
        town.place = worldPoint({latitude * degrees, longitude * degrees});
        if (QRectF(0, 0, 1, 1).contains(town.place)) // excludes invalid numbers
            towns.push_back(std::move(town));
    }
    std::ranges::stable_sort(towns, std::greater(), &Town::population);
    return towns;
}

// Keeps the part on one side of a line, because large outlines would be slow and exceed the range of the
// painter.
static QPolygonF cutAt(const QPolygonF &points, bool isVertical, double edge, bool keepsLess)
{
    QPolygonF kept;
    const auto along = [&](const QPointF &p) { return isVertical ? p.x() : p.y(); };
    const auto isIn = [&](const QPointF &p) { return keepsLess ? along(p) <= edge : along(p) >= edge; };
    for (qsizetype i = 0; i < points.size(); ++i) {
        const QPointF &from = points[i ? i - 1 : points.size() - 1], &to = points[i];
        if (isIn(from) != isIn(to))
            kept << from + (to - from) * ((edge - along(from)) / (along(to) - along(from)));
        if (isIn(to))
            kept << to;
    }
    return kept;
}

static void addLines(QPainterPath &path, const QPolygonF &points, const QRectF &room)
{
    for (qsizetype i = 1; i < points.size(); ++i) {
        const QPointF &from = points[i - 1], &to = points[i];
        if (std::max(from.x(), to.x()) < room.left() || std::min(from.x(), to.x()) > room.right()
            || std::max(from.y(), to.y()) < room.top() || std::min(from.y(), to.y()) > room.bottom())
            continue;
        if (path.currentPosition() != from || path.isEmpty())
            path.moveTo(from);
        path.lineTo(to);
    }
}

void BuiltInMap::paintShapes(QPainter &painter, const MapTile &tile, MapLook look, double scale) const
{
    const double side = mapTileSide * scale, world = std::ldexp(side, tile.z);
    const QPointF corner(tile.x * side, tile.y * side);
    constexpr double margin = 4; // room for the width of lines, and for edges that must not be visible
    const QRectF room = QRectF(0, 0, side, side).adjusted(-margin, -margin, margin, margin);
    const QRectF wanted((room.topLeft() + corner) / world, room.size() / world);
    for (const Layer &layer : m_layers) {
        const MapLayerLook &layerLook = layerLooks[layer.kind];
        const QColor color = QColor::fromRgba(layerLook.colors[int(look)]);
        if (color.alpha() == 0)
            continue;
        QPainterPath path;
        if (look == MapLook::Satellite && &layerLook == &layerLooks[0])
            path.addRect(room); // fills the sea: land is covered twice and stays unfilled
        for (const Shape &shape : layer.shapes) {
            if (shape.bounds.left() > wanted.right() || shape.bounds.right() < wanted.left()
                || shape.bounds.top() > wanted.bottom() || shape.bounds.bottom() < wanted.top())
                continue;
            QPolygonF points = shape.points;
            for (QPointF &point : points)
                point = point * world - corner;
            if (!layerLook.isFilled) {
                addLines(path, points, room);
                continue;
            }
            points = cutAt(points, true, room.left(), false);
            points = cutAt(points, true, room.right(), true);
            points = cutAt(points, false, room.top(), false);
            path.addPolygon(cutAt(points, false, room.bottom(), true));
            path.closeSubpath();
        }
        if (layerLook.isFilled)
            painter.fillPath(path, color);
        else
            painter.strokePath(path, QPen(color, layerLook.width * scale));
    }
}

QImage BuiltInMap::photo() const
{
    std::call_once(
        m_photoIsRead, [this] { m_photo = QImage(m_photoPath).convertToFormat(QImage::Format_RGB32); });
    return m_photo;
}

QImage BuiltInMap::tile(const MapTile &tile, MapLook look, double scale) const
{
    const int side = qRound(mapTileSide * scale);
    QImage image(
        side, side, look == MapLook::Borders ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    const bool showsPhoto = look == MapLook::Satellite && !photo().isNull();
    if (showsPhoto)
        paintSatellitePhoto(image, tile, photo());
    else
        image.fill(seaColors[int(look)]);
    constexpr double mostEnlarged = 2;
    if (showsPhoto && std::ldexp(side, tile.z) < mostEnlarged * photo().width())
        return image;
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    if (isEmpty() && look != MapLook::Borders) {
        painter.setPen(look == MapLook::Light ? 0xffa3c1d6 : 0xff2e3c4a);
        painter.drawRect(QRectF(-0.5, -0.5, side, side));
    }
    paintShapes(painter, tile, look, scale);
    return image;
}
