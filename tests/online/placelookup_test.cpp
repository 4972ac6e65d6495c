/*
 * Looks up the position of a named place at a local server that stands in for GeoNames. The
 * server's constructor points the preferences to itself, then ask() starts a lookup and runs the
 * event loop until the callback comes. The tests compare the position with the answer and check
 * which requests the server recorded.
 */
#include "online/placelookup.h"

#include "core/preferences/preferences.h"
#include "support/standinserver.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {
// Gives every request the same answer; none when that is null.
struct PlaceService : StandInServer {
    explicit PlaceService(const QByteArray &answer)
        : StandInServer([=](const QByteArray &) { return answer.isNull() ? answer : page(answer); })
    {
        VXPrefsManager::singleton().setString("me", "geoNamesUserName");
        VXPrefsManager::singleton().setString(address(), "geoNamesAddress");
    }

    std::optional<PlacePosition> ask(const QString &name, int timeLimitMs = 60'000)
    {
        // The outer optional tells whether the callback ran, the inner one whether it brought a
        // position.
        std::optional<std::optional<PlacePosition>> result;
        gpsGetLocationForName(
            name, this, [&](std::optional<PlacePosition> position) { result = position; }, timeLimitMs);
        EXPECT_FALSE(result) << "the caller was kept waiting";
        EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
        return result.value_or(std::nullopt);
    }
};
}

TEST(PlaceLookup, AsksForOnePlaceAndReadsItsPosition)
{
    PlaceService service("<geonames><geoname><lat>-33.9</lat><lng>18.4</lng></geoname></geonames>");
    const auto position = service.ask("Kap &+städt");
    ASSERT_TRUE(position);
    EXPECT_EQ(position->latitude, -33.9);
    EXPECT_EQ(position->longitude, 18.4);
    ASSERT_EQ(service.requests.size(), 1);
    // The blank after "me" ends the path, so this also shows that no further parameter follows.
    EXPECT_TRUE(
        service.requests[0].startsWith("GET /search?q=Kap%20%26%2Bst%C3%A4dt&maxRows=1&username=me "))
        << service.requests[0].toStdString();
}

TEST(PlaceLookup, NoPlaceDiffersFromNoAnswer)
{
    const auto nowhere = PlaceService("<geonames></geonames>").ask("Nowhere");
    ASSERT_TRUE(nowhere);
    EXPECT_EQ(nowhere->latitude, 0);
    // Without an answer the callback comes when the limit of 100 ms is over.
    EXPECT_FALSE(PlaceService({}).ask("Anywhere", 100));
}

TEST(PlaceLookup, SendsNothingWithoutAnAccount)
{
    PlaceService service("<geonames></geonames>");
    // This must follow the constructor, which sets a user name.
    VXPrefsManager::singleton().setString("", "geoNamesUserName");
    EXPECT_FALSE(service.ask("Secret"));
    EXPECT_TRUE(service.requests.isEmpty());
}
