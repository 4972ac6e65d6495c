#include "online/placelookup.h"

#include "core/preferences/preferences.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <gtest/gtest.h>

namespace {
// Gives every request the same answer; none when that is null.
struct PlaceService : QTcpServer {
    explicit PlaceService(const QByteArray &answer)
    {
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        VXPrefsManager::singleton().setString("me", "geoNamesUserName");
        VXPrefsManager::singleton().setString(
            "http://127.0.0.1:" + QString::number(serverPort()), "geoNamesAddress");
        connect(this, &QTcpServer::newConnection, [=, this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [=, this] {
                request += socket->readAll();
                if (!request.endsWith("\r\n\r\n") || answer.isNull())
                    return;
                socket->write("HTTP/1.0 200 OK\r\n\r\n" + answer);
                socket->disconnectFromHost();
            });
        });
    }

    std::optional<PlacePosition> ask(const QString &name, int timeLimitMs = 60'000)
    {
        std::optional<std::optional<PlacePosition>> result;
        gpsGetLocationForName(
            name, this, [&](std::optional<PlacePosition> position) { result = position; }, timeLimitMs);
        EXPECT_FALSE(result) << "the caller was kept waiting";
        EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
        return result.value_or(std::nullopt);
    }

    QByteArray request;
};
}

TEST(PlaceLookup, AsksForOnePlaceAndReadsItsPosition)
{
    PlaceService service("<geonames><geoname><lat>-33.9</lat><lng>18.4</lng></geoname></geonames>");
    const auto position = service.ask("Kap &+städt");
    ASSERT_TRUE(position);
    EXPECT_EQ(position->latitude, -33.9);
    EXPECT_EQ(position->longitude, 18.4);
    EXPECT_TRUE(service.request.startsWith("GET /search?q=Kap%20%26%2Bst%C3%A4dt&maxRows=1&username=me "))
        << service.request.toStdString();
}

TEST(PlaceLookup, NoPlaceDiffersFromNoAnswer)
{
    const auto nowhere = PlaceService("<geonames></geonames>").ask("Nowhere");
    ASSERT_TRUE(nowhere);
    EXPECT_EQ(nowhere->latitude, 0);
    EXPECT_FALSE(PlaceService({}).ask("Anywhere", 100));
}

TEST(PlaceLookup, SendsNothingWithoutAnAccount)
{
    PlaceService service("<geonames></geonames>");
    VXPrefsManager::singleton().setString("", "geoNamesUserName");
    EXPECT_FALSE(service.ask("Secret"));
    EXPECT_EQ(service.request, "");
}
