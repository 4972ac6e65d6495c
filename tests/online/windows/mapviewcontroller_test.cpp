#include "online/windows/positions/mapviewcontroller.h"

#include "browser/standinwindow.h"
#include "catalog/records/catalogprefs.h"
#include "controls/maps/mapprefs.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "online/services/onlineprefs.h"
#include "photoswithpositions.h"
#include "search/query/findquery.h"
#include "support/dialogs.h"
#include "support/hitoflivesearch.h"
#include "support/standinserver.h"

#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QTest>
#include <gtest/gtest.h>

namespace {
class MapPane : public PhotosWithPositions {
protected:
    MapPane()
    {
        Prefs::mapTileAddress.set({});
        window.layout()->addWidget(&pane);
        window.show();
    }
    // addWidget() makes the window the Qt parent of the pane, and a parent deletes its children.
    // The pane is a member of the fixture, so it is detached before the members are destroyed.
    ~MapPane() override { pane.setParent(nullptr); }

    static bool eventually(const std::function<bool()> &isSo) { return QTest::qWaitFor(isSo, 30'000); }
    bool showsPins(int count) const
    {
        return eventually([&] { return map->pins().size() == count; });
    }
    // The number of pins is that of the items with a position, so it can be smaller than the
    // number of items: the three photos of the volume give 2 at first.
    void select(const ItemList &items, int pins)
    {
        pane.mapUpdateSelection(items);
        EXPECT_TRUE(showsPins(pins));
    }
    bool tells(const QString &text) const
    {
        return std::ranges::any_of(window.findChildren<QLabel *>(),
            [&](const QLabel *label) { return label->text().contains(text); });
    }
    // An entry of the context menu at this place, or null.
    QAction *entry(const QString &title, const QPoint &at) const
    {
        // The menu is made for an artificial event and isn't opened, so a test can trigger an
        // entry directly. Disabled entries are returned as well, which lets a test check their
        // state.
        QContextMenuEvent event(QContextMenuEvent::Mouse, at, map->mapToGlobal(at));
        for (QAction *action : map->contextMenuForEvent(&event)->actions()) {
            if (action->text() == title)
                return action;
        }
        return nullptr;
    }

    // The pane is built with the window, and the map is looked up inside the pane, so these three
    // have to stay in this order.
    StandInWindow window;
    VXMapViewController pane{window};
    TavMapView *map = pane.findChild<TavMapView *>();
};
}

TEST_F(MapPane, FollowsTheSelectionAndChangesOfPositions)
{
    select(disk.catalog->subNodes(), 2);
    place("nowhere.jpg", {.latitude = 1, .longitude = 2});
    // There was no new selection in between: the pane notices the change of an item that it
    // already shows and adds the third pin.
    EXPECT_TRUE(showsPins(3));
    select({disk.at("south.jpg")}, 1);
    EXPECT_NEAR(map->centerCoordinate().latitude, -33.5, 0.1);

    pane.hide();
    pane.mapUpdateSelection(disk.catalog->subNodes());
    // The short wait gives an unwanted reading time to happen. The one pin left is that of
    // south.jpg; the selection made meanwhile is read once the pane is shown again.
    QTest::qWait(20);
    EXPECT_EQ(map->pins().size(), 1) << "a hidden map reads nothing";
    pane.show();
    EXPECT_TRUE(showsPins(3));
    Notifications::center().post(Notify::DatabaseWillLoad);
    // There is no waiting here, because the pins have to be gone by the time post() returns.
    EXPECT_TRUE(map->pins().isEmpty());
}

TEST_F(MapPane, MovesAllPositionsInOneStep)
{
    select(disk.catalog->subNodes(), 2);
    const QPoint place(40, 60);
    const MapPosition there = map->positionAtPoint(place);
    // nowhere.jpg has no position yet and gets one along with the others. Undo then has to take it
    // away again, not just set it to some earlier value.
    entry("Move GPS positions here", place)->trigger();
    for (const char *name : {"north.jpg", "nowhere.jpg", "south.jpg"}) {
        EXPECT_NEAR(positionOf(name).latitude, there.latitude, 1e-4) << name;
        EXPECT_NEAR(positionOf(name).longitude, there.longitude, 1e-4) << name;
    }
    // A move replaces latitude and longitude but leaves altitude and direction as they were.
    EXPECT_EQ(positionOf("south.jpg").altitude, 120);
    EXPECT_EQ(positionOf("south.jpg").azimuth, 90);

    UndoManager::singleton().undo();
    EXPECT_NEAR(positionOf("north.jpg").longitude, 13, 1e-4);
    EXPECT_NEAR(positionOf("south.jpg").latitude, -33.5, 1e-4);
    EXPECT_FALSE(disk.at("nowhere.jpg")->hasGeotag());
}

TEST_F(MapPane, MovesADroppedPinBackIfItsFileCannotBeWritten)
{
    select({disk.at("north.jpg")}, 1);
    ASSERT_TRUE(map->pins()[0].isMovable);
    EXPECT_TRUE(map->pinDropped(0, {-12, -44.25}));
    EXPECT_TRUE(eventually([&] { return positionOf("north.jpg").latitude < 0; }));
    EXPECT_NEAR(positionOf("north.jpg").longitude, -44.25, 1e-4);

    tool->answer = {.error = Result::WritePermission};
    QList<MapPin> dropped = map->pins();
    // pinDropped() is called directly, so the pin is first put where a real drag would have left
    // it. After the refused write, it has to return to the stored latitude of -12, which the test
    // recognises as being below 0.
    dropped[0].position = {60, 60};
    map->setPins(dropped);
    EXPECT_TRUE(map->pinDropped(0, {60, 60}));
    EXPECT_TRUE(eventually([&] { return map->pins()[0].position.latitude < 0; }));
    EXPECT_FALSE(people.shown.isEmpty()) << "the reason is reported";
}

TEST_F(MapPane, ADoubleClickSetsThePosition)
{
    select({disk.at("nowhere.jpg")}, 0);
    // There is no pin for the map to go to, so the view is set by hand. The expected position is
    // read before the click, so that no later movement of the map can change it.
    map->setCenterCoordinate({-20, -50}, 4, false);
    const QPoint place(50, 70);
    const MapPosition there = map->positionAtPoint(place);
    pane.startGeotaggingButtonAction();
    QTest::mouseDClick(map, Qt::LeftButton, {}, place);
    EXPECT_TRUE(eventually([&] { return disk.at("nowhere.jpg")->hasGeotag(); }));
    EXPECT_NEAR(positionOf("nowhere.jpg").latitude, there.latitude, 1e-4);
    EXPECT_NEAR(positionOf("nowhere.jpg").longitude, there.longitude, 1e-4);
    EXPECT_FALSE(pane.isGeotagging());

    ASSERT_TRUE(eventually([&] { return tells("The GPS position was set."); }));
    // Another photo is selected before the button is clicked, to show that the button still
    // belongs to the photo that has just got its position.
    select({disk.at("south.jpg")}, 1);
    QStringList shown;
    // The texts are collected while the editor is open and compared afterwards, since Cancel
    // closes it.
    inNextDialog([&](const QWidget &editor) {
        for (const QLabel *label : editor.findChildren<QLabel *>())
            shown << label->text();
        control(editor, "Cancel").click();
    });
    control(window, "View direction...").click();
    EXPECT_TRUE(eventually([&] { return !shown.isEmpty(); }));
    EXPECT_TRUE(shown.contains("nowhere.jpg")) << "whatever is selected by then";
}

TEST_F(MapPane, StillWaitsForADoubleClickAfterAnUnsuccessfulSearch)
{
    select({disk.at("nowhere.jpg")}, 0);
    StandInServer server([](const QByteArray &) { return StandInServer::page("<searchresults/>"); });
    Prefs::nominatimAddress.set(server.address());
    pane.startGeotaggingButtonAction();
    auto *field = pane.findChild<QLineEdit *>();
    field->setText("nowhere");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(eventually([this] { return tells("No place was found."); }));
    // A search without a result must not end the mode. Its message and the hint about the
    // double-click are found side by side, so neither replaces the other.
    EXPECT_TRUE(pane.isGeotagging());
    EXPECT_TRUE(tells("Double-click"));
}

TEST_F(MapPane, RefreshingInterruptsNeitherScrollingNorDragging)
{
    const ItemRef north = disk.at("north.jpg"), south = disk.at("south.jpg");
    // The number of pins is 2 before and after, so it can't tell when the new selection has been
    // read. The entry that appears in the context menu serves as the sign instead.
    const auto readAgainWith = [this](const ItemList &items, const QString &newEntry) {
        pane.mapUpdateSelection(items);
        EXPECT_TRUE(eventually([&] { return entry(newEntry, {40, 60}); }));
    };
    select({north, south}, 2);
    map->setCenterCoordinate({60, -170}, 5, false);
    readAgainWith({disk.at("nowhere.jpg"), north, south}, "Add GPS position here");
    EXPECT_NEAR(map->centerCoordinate().longitude, -170, 0.1);

    map->setCenterCoordinate({52, 13}, 5, false);
    // The map is centred on the position of north.jpg, so its pin points at the middle of the map
    // and a press 12 pixels higher hits the pin itself.
    const QPoint head = map->rect().center() - QPoint(0, 12);
    QTest::mousePress(map, Qt::LeftButton, {}, head);
    QTest::mouseMove(map, head + QPoint(20, 0));
    readAgainWith({north, south}, "Move GPS positions here");
    // The button is still held down while the items are read again. The pin has to stay where it
    // was dragged, 20 pixels to the right, instead of jumping back to 13; the release then writes
    // the new longitude.
    EXPECT_GT(map->pins()[0].position.longitude, 13.1);
    QTest::mouseRelease(map, Qt::LeftButton, {}, head + QPoint(20, 0));
    EXPECT_TRUE(eventually([this] { return positionOf("north.jpg").longitude > 13.1; }));
}

TEST_F(MapPane, ChangesNothingWhileChangesAreForbidden)
{
    Prefs::forbidChanges.set(true);
    select(disk.catalog->subNodes(), 2);
    // The entry is still there but disabled, so entry() doesn't return null.
    EXPECT_FALSE(entry("Move GPS positions here", {40, 60})->isEnabled());
    EXPECT_FALSE(map->pins()[0].isMovable);
    pane.startGeotaggingButtonAction();
    EXPECT_FALSE(pane.isGeotagging());
    Prefs::forbidChanges.reset();
    EXPECT_TRUE(takesPositionNow(*disk.at("north.jpg")));
    // The preference is reset by now, so the refusal is due to the kind of item: a hit of the live
    // search takes no position even if it stands for the same file.
    EXPECT_FALSE(takesPositionNow(HitOfLiveSearch(disk.at("north.jpg")->realFinderPath())));
}

TEST_F(MapPane, ShowsEachPlaceFoundByASearch)
{
    // Replies with no place to the term "nowhere" and with two places otherwise. Their latitudes,
    // -12 and 41, are far enough apart for isAt() to tell which one is shown.
    StandInServer server([](const QByteArray &path) {
        return StandInServer::page(path.contains("q=nowhere") ? "<searchresults/>"
                                                              : "<searchresults><place lat='-12' lon='-77'/>"
                                                                "<place lat='41' lon='29'/></searchresults>");
    });
    Prefs::nominatimAddress.set(server.address());
    auto *field = pane.findChild<QLineEdit *>();
    const auto isAt = [this](double latitude) {
        return eventually([=, this] { return std::abs(map->centerCoordinate().latitude - latitude) < 0.1; });
    };
    field->setFocus();
    QTest::keyClicks(field, "10.5, 20");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(isAt(10.5));
    EXPECT_TRUE(server.requests.isEmpty()) << "nothing needs to be looked up for a position";

    field->setText("harbour");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(isAt(-12));
    // Return has shown the first place found; the arrow key moves on to the second, and the map
    // follows.
    QTest::keyClick(field, Qt::Key_Down);
    EXPECT_TRUE(isAt(41));

    field->setText("nowhere");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(eventually([this] { return tells("No place was found."); }));
    // The list with the two earlier places has to be gone, or they would seem to be results of the
    // new search.
    EXPECT_FALSE(window.findChild<QListWidget *>());
}

TEST_F(MapPane, SearchesOnBothSidesOfTheDateLine)
{
    // The edges are given as south, west, north and east. If east is less than west, the area
    // crosses the date line: 170 to -160 becomes the rows 170 to 180 and -180 to -160. They are
    // joined by OR, since a photo lies in one part or the other.
    const findQueryRecord near = photosInArea(-20, 10, 30, 40), divided = photosInArea(-20, 170, 30, -160);
    ASSERT_EQ(near.rows.size(), 1);
    ASSERT_EQ(divided.rows.size(), 2);
    EXPECT_FALSE(divided.isAND);
    EXPECT_EQ(divided.rows[0].longitude, 170);
    EXPECT_EQ(divided.rows[0].longitude2, 180);
    EXPECT_EQ(divided.rows[1].longitude, -180);
    EXPECT_EQ(divided.rows[1].longitude2, -160);
    EXPECT_EQ(photosInArea(-85.06, 0, 30, 10).rows[0].latitude, -90) << "the South Pole is on the lower edge";
}
