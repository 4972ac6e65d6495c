/*
 * Tests how the map loads tiles from a web service, keeps them on disk and behaves when the
 * service is slow, down or broken. A local server plays the service and records the requests; its
 * address goes into the preferences before the map is shown. The tests then wait until the tile
 * color has reached the corners of the map, and count or compare the requests. Stored tiles
 * outlive a map, so a second map with the same address can find them.
 */
#include "controls/maps/mapprefs.h"
#include "controls/maps/mapview.h"
#include "controls/maps/tilestore.h"
#include "support/pictures.h"
#include "support/standinserver.h"

#include <QDialog>
#include <QLabel>
#include <QTest>
#include <gtest/gtest.h>

// Fully opaque, as `QImage::pixel` returns it for a picture without transparency. PNG keeps the
// color exactly, so tests can compare for equality.
static constexpr QRgb tileColor = 0xff20c040;

// Each of the given header lines must bring its own line end. The empty line that separates the
// headers from the picture is added here.
static QByteArray tileReply(const QByteArray &headers)
{
    QImage tile(256, 256, QImage::Format_RGB32);
    tile.fill(tileColor);
    const QByteArray png = savedAs(tile, "png");
    return "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + QByteArray::number(png.size())
        + "\r\n" + headers + "\r\n" + png;
}

struct TileMap : TavMapView {
    // The base class is constructed before the address is set, so this works only as long as the
    // map reads the preference later. No request can be missed, since the map is still hidden.
    explicit TileMap(const QString &server)
    {
        Prefs::mapTileAddress.set(server + "/{z}/{x}/{y}.png");
        resize(300, 200);
        setCenterCoordinate({48.2, 16.37}, 9, false);
    }
    // Preferences are shared by the whole program; the address must not reach the tests that
    // follow.
    ~TileMap() override { Prefs::mapTileAddress.set(""); }

    bool isCovered()
    {
        const QImage shown = grab().toImage();
        // These corners belong to three different tiles. At the left edge only about 6 pixels of a
        // tile are visible, hence the small distance of 2.
        return shown.pixel(2, 2) == tileColor && shown.pixel(297, 2) == tileColor
            && shown.pixel(2, 197) == tileColor;
    }
};

static QByteArrayList pathsOf(const StandInServer &server)
{
    QByteArrayList paths;
    // A request starts like "GET /10/557/354.png HTTP/1.1", so its second word is the path.
    // Sorting makes the result independent of the order in which the requests arrive.
    for (const QByteArray &request : server.requests)
        paths << request.split(' ').value(1);
    std::ranges::sort(paths);
    return paths;
}

TEST(MapTiles, AreRequestedOnceAndOnlyIfVisibleAndAreKeptWhenTheServiceIsDown)
{
    QString address;
    {
        // The server lives only in this block, while its address is kept for the second map. With
        // `max-age=0` the tiles expire at once, so that map finds only outdated ones.
        StandInServer server(
            [](const QByteArray &) { return tileReply("Cache-Control: max-age=0\r\nETag: \"a\"\r\n"); });
        address = server.address();
        TileMap map(address);
        QTest::qWait(50);
        EXPECT_TRUE(server.requests.isEmpty()) << "a hidden map requests nothing";
        map.show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return map.isCovered(); }, 30'000));
        // The middle is at 558.57, 355.2 on level 10.
        EXPECT_EQ(pathsOf(server),
            (QByteArrayList{"/10/557/354.png", "/10/557/355.png", "/10/558/354.png", "/10/558/355.png",
                "/10/559/354.png", "/10/559/355.png"}));
        for (const QByteArray &request : server.requests)
            EXPECT_TRUE(request.contains("user-agent: Tavrolind ") && request.contains(" Linux ("));
        EXPECT_TRUE(map.findChild<QLabel *>()->text().contains("OpenStreetMap"));
    }
    // The tiles on the disk have expired, but the server no longer answers.
    TileMap map(address);
    map.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return map.isCovered(); }, 30'000));
}

TEST(MapTiles, WaitUntilPeopleHaveAnsweredADialog)
{
    StandInServer server([](const QByteArray &) { return tileReply(""); });
    TileMap map(server.address());
    map.show();
    QDialog question;
    question.setModal(true);
    // The dialog opens before the event loop runs again, so the map has had no chance to send its
    // requests.
    question.show();
    QTest::qWait(50);
    EXPECT_TRUE(server.requests.isEmpty());
    question.close();
    // Closing the dialog is enough; nobody has to move the map to make it load.
    EXPECT_TRUE(QTest::qWaitFor([&] { return map.isCovered(); }, 30'000));
}

TEST(MapTiles, ThatHaveExpiredAreRequestedByTheirETag)
{
    // The lambda refers to the server that is being constructed, which is fine because it runs
    // only when a request arrives. The last entry of `requests` is the one being answered.
    StandInServer server([&](const QByteArray &) {
        return server.requests.last().contains("if-none-match: \"a\"")
            ? QByteArray(
                "HTTP/1.1 304 Not Modified\r\nConnection: close\r\nCache-Control: max-age=1000\r\n\r\n")
            : tileReply("Cache-Control: max-age=0\r\nETag: \"a\"\r\n");
    });
    qsizetype tiles = 0;
    // Each round is a new map. With six tiles, the first sends 6 requests, the second asks 6 times
    // whether they have changed, which makes 12, and the third sends none, so it stays at 12.
    for (const int timesAsked : {1, 2, 2}) { // the second answer says that they stay valid for a while
        TileMap map(server.address());
        map.show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return map.isCovered(); }, 30'000));
        tiles = tiles ? tiles : server.requests.size();
        EXPECT_TRUE(QTest::qWaitFor([&] { return server.requests.size() >= tiles * timesAsked; }, 30'000));
        const auto isStored = [&](const QByteArray &path) {
            const std::optional<StoredTile> tile = StoredTile::read(server.address() + path);
            // After the first round the tiles have already expired, so only their presence counts.
            // Later, the 304 answer must have moved their expiry into the future.
            return tile && (timesAsked == 1 || tile->expires > QDateTime::currentSecsSinceEpoch());
        };
        // The next map may be created only when the tiles are on the disk; otherwise it would
        // request them anew.
        EXPECT_TRUE(QTest::qWaitFor([&] { return std::ranges::all_of(pathsOf(server), isStored); }, 30'000));
        QTest::qWait(200); // for requests that must not come
        EXPECT_EQ(server.requests.size(), tiles * timesAsked);
    }
}

TEST(MapTiles, AFailingServiceIsNotAskedAgain)
{
    // One bit per pixel keeps this file small although the picture is far larger than a tile.
    const QByteArray huge = savedAs(QImage(5000, 3000, QImage::Format_Mono), "png");
    // An error status, something that is not a tile picture, a picture of the wrong size and one
    // that is cut off must each make the map give up.
    for (const QByteArray &answer : {StandInServer::page("no", "503 Busy"), StandInServer::page("<svg/>"),
             StandInServer::page(huge), StandInServer::page(huge.left(100))}) {
        StandInServer server([=](const QByteArray &) { return answer; });
        TileMap map(server.address());
        map.show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !server.requests.isEmpty(); }, 30'000));
        // Until the map has read the first answer, it may ask for more tiles.
        double longitude = 20;
        const auto isLeftAlone = [&] {
            const qsizetype asked = server.requests.size();
            // A tile on level 10 is 0.35 degrees wide, so a step of 5 degrees shows only new
            // tiles. If they cause no request within 300 ms, the map has given up.
            map.setCenterCoordinate({10, longitude += 5}, 9, false);
            QTest::qWait(300);
            return server.requests.size() == asked;
        };
        EXPECT_TRUE(QTest::qWaitFor(isLeftAlone, 20'000));
        const QByteArrayList paths = pathsOf(server);
        // The paths are sorted, so equal ones would be neighbors.
        EXPECT_EQ(std::ranges::adjacent_find(paths), paths.end()) << "no tile is requested twice";
    }
}

TEST(MapTiles, SatelliteTilesNeedAnAttribution)
{
    StandInServer server([](const QByteArray &) { return tileReply(""); });
    Prefs::mapSatelliteTileAddress.set(server.address() + "/{z}/{x}/{y}.jpg");
    // This server is gone at the end of the line, so the ordinary tiles can't be what covers the
    // map later.
    TileMap map(StandInServer([](const QByteArray &) { return QByteArray(); }).address());
    map.setSatellite(true);
    map.show();
    QTest::qWait(200);
    EXPECT_TRUE(server.requests.isEmpty());
    // The attribution arrives while the map is visible, and the map must start to load without
    // being shown again.
    Prefs::mapSatelliteTileAttribution.set("A <satellite>");
    EXPECT_TRUE(QTest::qWaitFor([&] { return map.isCovered(); }, 30'000));
    // The label contains markup of its own, so the attribution has to be escaped to appear as it
    // was entered.
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return map.findChild<QLabel *>()->text().startsWith("A &lt;satellite&gt;"); }, 30'000));
    Prefs::mapSatelliteTileAddress.reset();
    Prefs::mapSatelliteTileAttribution.reset();
}
