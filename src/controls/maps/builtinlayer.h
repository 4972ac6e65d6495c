#pragma once

#include "controls/maps/builtinmap.h"
#include "controls/maps/maptilelayer.h"

#include <QThreadPool>

// Draws the tiles of the built-in map on other threads.
class BuiltInLayer : public MapTileLayer {
    Q_OBJECT

public:
    BuiltInLayer();
    ~BuiltInLayer() override;

    void setLook(MapLook look, double scale);
    const BuiltInMap *map() const { return m_map.get(); } // null until it has been read
    void paintTowns(
        QPainter &painter, const MapFrame &frame, const std::function<bool(const QPointF &)> &isFree);

protected:
    void want(const QList<MapTile> &missing) override;

private:
    void draw(const MapTile &tile);
    QPixmap pictureOfTown(const QString &name, const QSizeF &size, const QFont &font) const;

    std::shared_ptr<const BuiltInMap> m_map;
    QSet<MapTile> m_drawn; // tiles that are being drawn
    struct TownLabel {
        QSizeF size;
        QPixmap picture; // null until it is first drawn
    };
    QHash<QString, TownLabel> m_townLabels;
    QThreadPool m_threads;
    double m_scale = 1;
    MapLook m_look = MapLook::Light;
    int m_looks = 0; // counts changes of appearance; tiles drawn for an earlier one are dropped
    bool m_isReading = false;
};
