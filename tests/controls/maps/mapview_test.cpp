/*
 * Tests the map from three sides: the arithmetic between degrees and tiles, the map widget with
 * its pins, wedge and callouts, and the built-in map that is drawn from files. The widget tests
 * start with a shown window of 600 by 400 pixels, set a center and a zoom level, send mouse and
 * key events and read the outcome back through `pointOf`, `positionAtPoint` and the child widgets.
 * The center is at pixel (300, 200), from which the other pixel numbers follow. What may take
 * several turns of the event loop is awaited with a time limit. The built-in map is read from
 * temporary folders.
 */
#include "controls/maps/mapcallout.h"
#include "controls/maps/mapview.h"

#include <QContextMenuEvent>
#include <QDataStream>
#include <QFile>
#include <QLabel>
#include <QMenu>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <cmath>
#include <gtest/gtest.h>

// `worldPoint` gives a place as fractions of the square world, so multiplying by the 2^z tiles of
// one side and dropping the decimals gives the tile. Longitude 13.3777 on level 12 is (13.3777 +
// 180) / 360 * 4096 = 2200.2, which is tile 2200. The cases have different signs of latitude and
// longitude, so that a swapped direction is noticed.
TEST(MapProjection, PlacesAreInTheTilesThatMapServicesUse)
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

TEST(MapView, PixelSpaceMatchesStoredZoomLevels)
{
    // Pixel space doesn't depend on the level that is shown: the world is 2^29 wide and its middle
    // is at 2^28. Y grows towards the south, so latitude 50 has to be less than the equator.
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

// The same level has two numbers: `setCenterCoordinate` and `zoomLevelToKeep` speak of 9 where
// `getZoomLevel` returns 8. Mixing them up shifts the map by a whole level, which halves or
// doubles the span.
TEST(MapView, AZoomLevelShowsItsSpanAndIsStoredOneLower)
{
    ShownMap map;
    const MapPosition center{48.2, 16.37};
    map.setCenterCoordinate(center, 9, false);
    const TavMapView::Span span = TavMapView::coordinateSpan(map.size(), center, 9);
    // The span is measured between opposite edges of the window, through its middle. Latitude gets
    // a wider tolerance than longitude.
    EXPECT_NEAR(map.positionAtPoint({600, 200}).longitude - map.positionAtPoint({0, 200}).longitude,
        span.longitude, 1e-5);
    EXPECT_NEAR(map.positionAtPoint({300, 0}).latitude - map.positionAtPoint({300, 400}).latitude,
        span.latitude, 1e-3);
    EXPECT_EQ(map.getZoomLevel(), 8);
    EXPECT_EQ(map.zoomLevelToKeep(), 9u);
    // Levels that are too high are lowered to 28 instead of being refused.
    map.setCenterCoordinate(center, 30, false);
    EXPECT_EQ(map.zoomLevelToKeep(), 28u);
}

TEST(MapView, ZoomsAroundThePointerAndMovesByDraggingAcrossTheDateLine)
{
    ShownMap map;
    map.setCenterCoordinate({0, 179}, 4, false);
    // The pointer is away from the middle on purpose: zooming around the center would pass
    // unnoticed if both were the same point.
    const QPoint pointer(450, 120);
    const MapPosition before = map.positionAtPoint(pointer);
    QTest::mouseDClick(&map, Qt::LeftButton, {}, pointer);
    EXPECT_TRUE(QTest::qWaitFor([&] { return map.zoomLevelToKeep() == 5; }));
    EXPECT_NEAR(map.positionAtPoint(pointer).latitude, before.latitude, 1e-6);
    EXPECT_NEAR(map.positionAtPoint(pointer).longitude, before.longitude, 1e-6);

    map.setCenterCoordinate({0, 179}, 4, false);
    // The place under the pointer is carried 200 pixels to the left, into the middle, so it must
    // become the center. Level 4 shows the world 8192 pixels wide, so the place is 200 * 360 /
    // 8192 = 8.8 degrees east of 179. That is 187.8, which has to be told as about -172.2.
    const MapPosition held = map.positionAtPoint({500, 200});
    QTest::mousePress(&map, Qt::LeftButton, {}, {500, 200});
    QTest::mouseMove(&map, {300, 200});
    QTest::mouseRelease(&map, Qt::LeftButton, {}, {300, 200});
    EXPECT_NEAR(map.centerCoordinate().longitude, held.longitude, 1e-6);
    EXPECT_LT(held.longitude, 0);
}

static void drag(TavMapView &map, const QPoint &from, const QPoint &to)
{
    QTest::mousePress(&map, Qt::LeftButton, {}, from);
    QTest::mouseMove(&map, to);
    QTest::mouseRelease(&map, Qt::LeftButton, {}, to);
}

// The pin stands in the middle and is gripped 10 pixels above its tip. If it is movable but
// `pinDropped` returns false, it goes back to 300; if true, it stays at 400. A pin that can't be
// moved leaves the drag to the map, which then takes the pin along by 100 pixels.
TEST(MapView, APinCanBeMovedOnlyIfItsPositionCanBeWritten)
{
    const struct {
        bool isMovable, canWrite;
        int pinAt, mapMovedBy;
    } cases[] = {{true, false, 300, 0}, {true, true, 400, 0}, {false, true, 400, 100}};
    for (const auto &[isMovable, canWrite, pinAt, mapMovedBy] : cases) {
        ShownMap map;
        map.setCenterCoordinate({10, 20}, 8, false);
        map.setPins({{{10, 20}, "photo", isMovable}});
        map.pinDropped = [=](int, const MapPosition &) { return canWrite; };
        drag(map, {300, 190}, {400, 190});
        EXPECT_NEAR(map.pointOf(map.pins().first().position).x(), pinAt, 0.01);
        // Distinguishes a moved pin from a moved map, since the pin ends at 400 in both cases.
        EXPECT_NEAR(map.pointOf({10, 20}).x(), 300 + mapMovedBy, 0.01);
    }
}

// The square map ends near latitude 85, so 89.9 has no place of its own on it. The pin must still
// be within reach of a click 12 pixels below the upper edge, and its callout must not extend
// beyond the window.
TEST(MapView, APhotoFromTheNorthPoleIsVisible)
{
    ShownMap map;
    QSignalSpy clicked(&map, &TavMapView::pinClicked);
    map.setPins({{.position = {89.9, 0}, .title = "ice"}});
    map.setCenterCoordinate({89.9, 0}, 3, false);
    QTest::mouseClick(&map, Qt::LeftButton, {}, {300, 12});
    EXPECT_EQ(clicked.size(), 1);
    EXPECT_TRUE(map.rect().contains(map.findChild<MapCallout *>()->geometry()));
}

TEST(MapView, ACalloutFitsIntoAMapOfTheWholeWorld)
{
    ShownMap map;
    map.resize(320, 256);
    // A picture of 128 pixels takes half the height of this map, so the callout has little room
    // above or below a pin.
    map.calloutPicture = [](int) { return QPixmap(128, 128); };
    map.setPins({{.position = {70, 0}, .title = "north"}, {.position = {5, 0}, .title = "middle"},
        {.position = {-70, 0}, .title = "south"}});
    map.setCenterCoordinate({0, 0}, 0, false);
    map.showAllPins();
    for (int pin = 0; pin < 3; ++pin) {
        QTest::keyClick(&map, Qt::Key_PageDown);
        // The callout of the previous pin can still exist for a moment; the last child is the
        // newest one.
        const MapCallout *shown = map.findChildren<MapCallout *>().last();
        EXPECT_TRUE(QTest::qWaitFor([&] { return map.rect().contains(shown->geometry()); }, 30'000)) << pin;
    }
}

// The handle is 50 pixels from the pin in the direction of the wedge: 90 degrees puts it at (350,
// 200), 180 at (300, 250) and 270 at (250, 200). Each drag therefore starts where the one before
// has left the handle. Only the direction of the target counts, not its distance of 60, 40 or 80
// pixels.
TEST(MapView, TheWedgeCanBeTurnedByItsHandleAndNorthIs360)
{
    ShownMap map;
    map.setCenterCoordinate({10, 20}, 8, false);
    map.setPins({{{10, 20}, "photo", true}});
    map.setWedge({10, 20}, 90);
    QList<double> told;
    drag(map, {350, 200}, {300, 260}); // without `wedgeTurned`, this moves the map
    EXPECT_NE(map.centerCoordinate().latitude, 10);
    // The first drag has moved the map, so the pin and the handle must be brought back to their
    // pixels before the next one.
    map.setCenterCoordinate({10, 20}, 8, false);
    map.wedgeTurned = [&](double degrees) { told << degrees; };
    drag(map, {350, 200}, {300, 260});
    drag(map, {300, 250}, {260, 200});
    drag(map, {250, 200}, {300, 120});
    // One report for each drag, and north is 360 rather than 0.
    EXPECT_EQ(told, (QList<double>{180, 270, 360}));
    EXPECT_NEAR(map.centerCoordinate().latitude, 10, 1e-6);
}

TEST(MapView, AClickedPinShowsItsTitleAndAPictureToClick)
{
    ShownMap map;
    map.setCenterCoordinate({10, 20}, 8, false);
    // On level 8, one degree of longitude is about 364 pixels wide. The first pin is thus outside
    // the window, and the click can only reach the second one, whose index is 1.
    map.setPins({{{10, 21}, "first"}, {{10, 20}, "<b>second</b>"}});
    map.calloutPicture = [](int pin) {
        QPixmap picture(128, 80);
        picture.fill(Qt::green);
        return pin == 1 ? picture : QPixmap();
    };
    const QSignalSpy clicked(&map, &TavMapView::calloutPictureClicked);
    const auto callouts = [&] { return map.findChildren<MapCallout *>(Qt::FindDirectChildrenOnly).size(); };
    QTest::mouseClick(&map, Qt::LeftButton, {}, {300, 190});
    ASSERT_EQ(callouts(), 1);
    const auto *callout = map.findChild<MapCallout *>();
    EXPECT_TRUE(map.rect().contains(callout->geometry()));
    EXPECT_EQ(callout->findChild<QLabel *>()->text(), "<b>second</b>");
    // A title is shown letter by letter; tags in it must not turn into formatting.
    EXPECT_EQ(callout->findChild<QLabel *>()->textFormat(), Qt::PlainText);
    QTest::mouseClick(callout->findChild<QToolButton *>(), Qt::LeftButton);
    QTest::keyClick(&map, Qt::Key_Return);
    // The button in the callout and the Return key have the same effect, each telling the index of
    // the pin.
    EXPECT_EQ(clicked, (QList<QVariantList>{{1}, {1}}));

    QTest::keyClick(&map, Qt::Key_PageUp);
    // Page Up goes to the pin before, index 0. The old callout may take a while to leave, so the
    // count is awaited before the text is read.
    EXPECT_TRUE(QTest::qWaitFor([&] { return callouts() == 1; }, 30'000));
    EXPECT_EQ(map.findChild<MapCallout *>()->findChild<QLabel *>()->text(), "first");
    QTest::keyClick(&map, Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([&] { return callouts() == 0; }, 30'000));
}

TEST(MapView, HasItsOwnMenuUnlessItsOwnerProvidesOne)
{
    ShownMap map;
    const auto ask = [&] {
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {100, 100}, map.mapToGlobal(QPoint(100, 100)));
        QCoreApplication::sendEvent(&map, &event);
        // Taking ownership deletes the menu at the end of the lambda. Otherwise, the second call
        // would find the popup of the first one.
        const std::unique_ptr<QWidget> menu(QApplication::activePopupWidget());
        return menu != nullptr;
    };
    EXPECT_TRUE(ask());
    // A provider that returns null means no menu at all, not a return to the map's own one.
    map.contextMenuForEvent = [](QContextMenuEvent *) { return nullptr; };
    EXPECT_FALSE(ask());
}

// The delegate ends geotagging from within its own callback, so the map must not rely on the
// delegate after that call. The level stays at 8, whereas a double click without a delegate zooms
// in.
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

// From 179 to -179 it is 2 degrees across the date line but 358 the other way round. Only the
// short way allows a level above 4 in this window.
TEST(MapView, PinsOnBothSidesOfTheDateLineAreShownTogether)
{
    ShownMap map;
    map.setPins({{{-17, 179}}, {{-18, -179}}});
    map.showAllPins();
    EXPECT_GT(map.zoomLevelToKeep(), 4u);
    const auto areInSight = [&] {
        return std::ranges::all_of(map.pins(),
            [&](const MapPin &pin) { return map.rect().contains(map.pointOf(pin.position).toPoint()); });
    };
    EXPECT_TRUE(areInSight());
    map.resize(320, 260); // as small as in the inspector
    // The widest gaps between these longitudes are 135 degrees, so the three pins need at least
    // 225 degrees side by side.
    map.setPins({{{-34, 151}}, {{41, -74}}, {{48, 16}}});
    map.showAllPins();
    EXPECT_TRUE(areInSight());
}

// The file of a map with an island of 20 by 20 degrees around the middle of the world, in a group, followed
// by a second one that is cut off.
static QString islandIn(const QTemporaryDir &folder)
{
    QDir(folder.path()).mkpath("naturalearth");
    QFile file(folder.filePath("naturalearth/ne_50m_land.pn2"));
    // `ASSERT_TRUE` can't be used here, as it needs a function that returns nothing.
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    QDataStream stream(&file);
    stream << quint8(2) << quint32(2) << quint8(0);
    // The group holds one shape: the island with its four corners. Positions are stored in units
    // of 1/120 degree, so 10 degrees become 1200.
    stream << quint8(4) << quint32(1) << quint8(1);
    stream << quint8(2) << quint32(1) << quint32(4);
    for (const auto &[latitude, longitude] : {std::pair(10, -10), {10, 10}, {-10, 10}, {-10, -10}})
        stream << qint16(latitude * 120) << qint16(longitude * 120) << qint16(0);
    // This shape announces four billion points but ends after a single number. A reader that
    // reserved memory for the announced count would fail here; the island before it must survive.
    stream << quint8(2) << quint32(1) << quint32(4'000'000'000) << qint16(1);
    return folder.path();
}

TEST(BuiltInMap, DrawsItsShapesInTheRightPlacesUpToADamagedOne)
{
    const QTemporaryDir folder;
    const auto map = BuiltInMap::read(islandIn(folder));
    ASSERT_FALSE(map->isEmpty());
    for (const bool isDark : {false, true}) {
        // The last argument is the scale: 2 gives a tile of 512 instead of 256 pixels.
        const QImage world = map->tile({0, 0, 0}, isDark ? MapLook::Dark : MapLook::Light, 2);
        EXPECT_EQ(world.width(), 512);
        const QRgb land = world.pixel(256, 256), sea = world.pixel(100, 256);
        EXPECT_NE(land, sea);
        // Longitude 10 is at 270.2 of 512 pixels; the same edge in the tile east of the middle, much
        // enlarged.
        EXPECT_EQ(world.pixel(268, 256), land);
        EXPECT_EQ(world.pixel(273, 256), sea);
        // On level 5 a tile is 11.25 degrees wide and number 16 starts at longitude 0. Longitude
        // 10 is therefore at 10 / 11.25 * 256 = 227.6, between the two pixels.
        const QImage near = map->tile({5, 16, 16}, isDark ? MapLook::Dark : MapLook::Light, 1);
        EXPECT_EQ(near.pixel(220, 5), land);
        EXPECT_EQ(near.pixel(230, 5), sea);
    }
    // A missing folder gives an empty map, not a null pointer.
    EXPECT_TRUE(BuiltInMap::read("/nowhere")->isEmpty());
}

// The photo has the same height for each degree of latitude, whereas tiles are stretched towards
// the poles. The red field is checked just inside and just outside its edges, so a photo that was
// merely scaled to the tile would fail.
TEST(BuiltInMap, ThePhotoOfTheWorldMatchesTheDegrees)
{
    const QTemporaryDir folder;
    QDir(folder.path()).mkpath("maps/earth/bluemarble");
    QImage photo(
        360, 180, QImage::Format_RGB32); // one pixel per degree; red at 40 to 60 north, 90 to 180 east
    photo.fill(Qt::blue);
    for (int y = 30; y < 50; ++y) {
        for (int x = 270; x < 360; ++x)
            photo.setPixelColor(x, y, Qt::red);
    }
    // PNG data keeps the edges of the red field sharp, despite the name of the file.
    ASSERT_TRUE(photo.save(folder.filePath("maps/earth/bluemarble/bluemarble.jpg"), "png"));
    const auto map = BuiltInMap::read(folder.path());
    const auto isRed = [&](const MapPosition &position, int z) {
        const QPointF place = worldPoint(position) * (1 << z);
        const MapTile tile{z, int(place.x()), int(place.y())};
        const QPointF pixel = (place - QPointF(tile.x, tile.y)) * mapTileSide;
        return qRed(map->tile(tile, MapLook::Satellite, 1).pixel(pixel.toPoint())) > 128;
    };
    for (const int z : {0, 1, 2, 5}) {
        // A pixel of the only tile on level 0 is 1.4 degrees wide, so 1.5 degrees would be too
        // close to an edge there.
        const double near = z ? 1.5 : 4; // degrees; the pixels of the whole world are wide
        EXPECT_TRUE(isRed({60 - near, 90 + near}, z) && isRed({40 + near, 180 - near}, z)) << z;
        EXPECT_FALSE(isRed({60 + near, 120}, z) || isRed({40 - near, 120}, z)) << z;
        // West of 90 degrees, and just beyond the date line, where the photo starts again at its
        // left side.
        EXPECT_FALSE(isRed({50, 90 - near}, z) || isRed({50, -180 + near}, z)) << z;
    }
}
