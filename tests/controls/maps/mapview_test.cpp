#include "controls/maps/mapview.h"

#include <QDataStream>
#include <QFile>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <cmath>
#include <gtest/gtest.h>

TEST(MapProjection, PlacesLieInTheTilesOfThePublicFormula)
{
    const struct {
        MapPosition position;
        MapTile tile;
    } cases[] = {
        {{52.5163, 13.3777}, {12, 2200, 1343}},
        {{-33.8568, 151.2153}, {10, 942, 614}},
        {{40.6892, -74.0445}, {15, 9644, 12322}},
    };
    for (const auto &[position, tile] : cases) {
        const QPointF place = worldPoint(position) * std::exp2(tile.z);
        EXPECT_EQ(int(place.x()), tile.x);
        EXPECT_EQ(int(place.y()), tile.y);
        const MapPosition back = positionAt(worldPoint(position));
        EXPECT_NEAR(back.latitude, position.latitude, 1e-9);
        EXPECT_NEAR(back.longitude, position.longitude, 1e-9);
    }
}

TEST(MapView, PixelSpaceIsThatOfStoredLevels)
{
    EXPECT_EQ(TavMapView::longitudeToPixelSpaceX(0), 268435456);
    EXPECT_EQ(TavMapView::longitudeToPixelSpaceX(180), 536870912);
    EXPECT_EQ(TavMapView::pixelSpaceXToLongitude(268435456), 0);
    EXPECT_EQ(TavMapView::latitudeToPixelSpaceY(0), 268435456);
    EXPECT_LT(TavMapView::latitudeToPixelSpaceY(50), 268435456);
}

struct ShownMap : TavMapView {
    ShownMap()
    {
        resize(600, 400);
        show();
    }
};

TEST(MapView, ALevelShowsItsSpanAndReadsBackOneLower)
{
    ShownMap map;
    const MapPosition center{48.2, 16.37};
    map.setCenterCoordinate(center, 9, false);
    const TavMapView::Span span = TavMapView::coordinateSpan(map.size(), center, 9);
    EXPECT_NEAR(map.positionAtPoint({600, 200}).longitude - map.positionAtPoint({0, 200}).longitude,
        span.longitude, 1e-5);
    EXPECT_NEAR(map.positionAtPoint({300, 0}).latitude - map.positionAtPoint({300, 400}).latitude,
        span.latitude, 1e-3);
    EXPECT_EQ(map.getZoomLevel(), 8);
    EXPECT_EQ(map.zoomLevelToKeep(), 9u);
    map.setCenterCoordinate(center, 30, false);
    EXPECT_EQ(map.zoomLevelToKeep(), 28u);
}

TEST(MapView, ZoomsAroundThePointerAndMovesByDraggingAcrossTheDateLine)
{
    ShownMap map;
    map.setCenterCoordinate({0, 179}, 4, false);
    const QPoint pointer(450, 120);
    const MapPosition before = map.positionAtPoint(pointer);
    QTest::mouseDClick(&map, Qt::LeftButton, {}, pointer);
    EXPECT_TRUE(QTest::qWaitFor([&] { return map.zoomLevelToKeep() == 5; }));
    EXPECT_NEAR(map.positionAtPoint(pointer).latitude, before.latitude, 1e-6);
    EXPECT_NEAR(map.positionAtPoint(pointer).longitude, before.longitude, 1e-6);

    map.setCenterCoordinate({0, 179}, 4, false);
    const MapPosition held = map.positionAtPoint({500, 200});
    QTest::mousePress(&map, Qt::LeftButton, {}, {500, 200});
    QTest::mouseMove(&map, {300, 200});
    QTest::mouseRelease(&map, Qt::LeftButton, {}, {300, 200});
    EXPECT_NEAR(map.centerCoordinate().longitude, held.longitude, 1e-6);
    EXPECT_LT(held.longitude, 0);
}

TEST(MapView, APinGoesBackWhenItsPlaceCannotBeWritten)
{
    ShownMap map;
    map.setCenterCoordinate({10, 20}, 8, false);
    for (const bool canWrite : {false, true}) {
        map.setPins({{{10, 20}, "photo", true}});
        map.pinDropped = [=](int, const MapPosition &) { return canWrite; };
        QTest::mousePress(&map, Qt::LeftButton, {}, {300, 190});
        QTest::mouseMove(&map, {400, 190});
        QTest::mouseRelease(&map, Qt::LeftButton, {}, {400, 190});
        const QPointF tip = map.pointOf(map.pins().first().position);
        EXPECT_NEAR(tip.x(), canWrite ? 400 : 300, 0.01);
        EXPECT_NEAR(map.centerCoordinate().longitude, 20, 1e-6);
    }
}

TEST(MapView, ADoubleClickTellsTheGeotaggerItsPlaceAndDoesNotZoom)
{
    struct : MKMapViewGeotaggingDelegate {
        void mapViewWasDoubleClicked(TavMapView &map, const MapPosition &found) override
        {
            position = found;
            map.endGeotagging();
        }
        MapPosition position;
    } geotagger;
    ShownMap map;
    map.setCenterCoordinate({10, 20}, 8, false);
    map.startGeotaggingWithDelegate(&geotagger);
    QTest::mouseDClick(&map, Qt::LeftButton, {}, {300, 200});
    EXPECT_NEAR(geotagger.position.latitude, 10, 1e-6);
    EXPECT_NEAR(geotagger.position.longitude, 20, 1e-6);
    EXPECT_EQ(map.zoomLevelToKeep(), 8u);
}

TEST(MapView, PinsOnBothSidesOfTheDateLineAreShownTogether)
{
    ShownMap map;
    map.setPins({{{-17, 179}}, {{-18, -179}}});
    map.showAllPins();
    EXPECT_GT(map.zoomLevelToKeep(), 4u);
    for (const MapPin &pin : map.pins())
        EXPECT_TRUE(map.rect().contains(map.pointOf(pin.position).toPoint()));
}

// One island of 20 by 20 degrees around the middle of the world, in a group; then a second one that is cut
// off.
static QString folderWithIsland()
{
    static const QTemporaryDir folder;
    QDir(folder.path()).mkpath("naturalearth");
    QFile file(folder.filePath("naturalearth/ne_50m_land.pn2"));
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    QDataStream stream(&file);
    stream << quint8(2) << quint32(2) << quint8(0);
    stream << quint8(4) << quint32(1) << quint8(1);
    stream << quint8(2) << quint32(1) << quint32(4);
    for (const auto &[latitude, longitude] : {std::pair(10, -10), {10, 10}, {-10, 10}, {-10, -10}})
        stream << qint16(latitude * 120) << qint16(longitude * 120) << qint16(0);
    stream << quint8(2) << quint32(1) << quint32(4'000'000'000) << qint16(1);
    return folder.path();
}

TEST(BuiltInMap, DrawsItsShapesWhereTheyLieUpToADamagedOne)
{
    const auto map = BuiltInMap::read(folderWithIsland());
    ASSERT_FALSE(map->isEmpty());
    for (const bool isDark : {false, true}) {
        const QImage world = map->tile({0, 0, 0}, isDark, 2);
        EXPECT_EQ(world.width(), 512);
        const QRgb land = world.pixel(256, 256), sea = world.pixel(100, 256);
        EXPECT_NE(land, sea);
        // Longitude 10 is at 270.2 of 512 pixels; the same edge in the tile east of the middle, much
        // enlarged.
        EXPECT_EQ(world.pixel(268, 256), land);
        EXPECT_EQ(world.pixel(273, 256), sea);
        const QImage near = map->tile({5, 16, 16}, isDark, 1);
        EXPECT_EQ(near.pixel(220, 5), land);
        EXPECT_EQ(near.pixel(230, 5), sea);
    }
    EXPECT_TRUE(BuiltInMap::read("/nowhere")->isEmpty());
}
