#pragma once

#include "controls/maps/mapprojection.h"

#include <QImage>
#include <QPolygonF>
#include <QRectF>
#include <memory>
#include <mutex>
#include <vector>

class QPainter;

enum class MapLook {
    Light,
    Dark,
    Satellite, // the photo alone
    Borders, // alone, over a photo
};

// A map of the whole world that needs no network: the shapes, towns and satellite photo of the package
// marble-qt-data. It never changes once it is read, so any thread may draw tiles of it.
class BuiltInMap {
public:
    struct Town {
        QString name;
        QPointF place; // in the world's square
        qint64 population = 0;
    };

    // Takes a moment. A file that is missing or damaged leaves its layer empty, from the damage on.
    static std::shared_ptr<const BuiltInMap> read(const QString &folder);
    static QString installedFolder(); // null without the package

    bool isEmpty() const { return m_layers.empty(); } // then tiles are a plain grid
    const std::vector<Town> &towns() const { return m_towns; } // the largest first
    QImage tile(const MapTile &tile, MapLook look, double scale) const;

private:
    struct Shape {
        QPolygonF points; // in the world's square
        QRectF bounds;
    };
    struct Layer {
        int kind = 0;
        std::vector<Shape> shapes;
    };

    static std::vector<Shape> readShapes(const QString &path);
    static std::vector<Town> readTowns(const QString &path);
    QImage photo() const;
    void paintShapes(QPainter &painter, const MapTile &tile, MapLook look, double scale) const;

    std::vector<Layer> m_layers;
    std::vector<Town> m_towns;
    QString m_photoPath;
    mutable std::once_flag m_photoIsRead; // few people look at it
    mutable QImage m_photo;
};
