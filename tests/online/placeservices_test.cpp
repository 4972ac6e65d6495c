/*
 * Checks the requests sent to GeoNames and Nominatim and how their XML answers become places,
 * addresses, articles or messages. A local server plays both services, and its constructor points
 * the preferences to itself, so it must exist before a question is asked. answerTo() sends one
 * question, runs the event loop until the callback comes, and returns what was found together with
 * the trouble, if there was any. The last tests cover huge answers, questions that are closed or
 * replaced, and the pause between requests to Nominatim.
 */
#include "online/services/placeservices.h"

#include "core/preferences/preferences.h"
#include "online/services/onlineprefs.h"
#include "support/standinserver.h"

#include <QElapsedTimer>
#include <QTest>
#include <gtest/gtest.h>

namespace {
// Both services, with the same answer to every request. If it is null, they don't answer.
struct PlaceService : StandInServer {
    explicit PlaceService(const QByteArray &answer, const QByteArray &status = "200 OK")
        : StandInServer([=](const QByteArray &) { return answer.isNull() ? answer : page(answer, status); })
    {
        // These preferences keep their values when the server is gone, so each test that expects a
        // request sets the address of its own server.
        Prefs::geoNamesUserName.set("me");
        Prefs::geoNamesAddress.set(address());
        Prefs::nominatimAddress.set(address());
    }

    std::optional<ExifPosition> positionOf(const QString &name, int timeLimitMs = 60'000)
    {
        // Two levels are needed, as the callback may run and still bring no position. Only the
        // outer one ends the wait below.
        std::optional<std::optional<ExifPosition>> result;
        gpsGetLocationForName(
            name, this, [&](std::optional<ExifPosition> position) { result = position; }, timeLimitMs);
        EXPECT_FALSE(result) << "the call blocked";
        EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
        return result.value_or(std::nullopt);
    }
    // Takes the path out of a request line such as "GET /search?q=x HTTP/1.1". It is empty if no
    // request came.
    QByteArray asked() const { return requests.value(0).split(' ').value(1); }
};

// Returns the answer to the request that `ask` sends.
template <typename Found>
PlaceAnswer<Found> answerTo(const std::function<void(PlaceQuestion &, PlaceQuestion::Answered<Found>)> &ask)
{
    // The question must live until the answer is there: destroying it drops the answer, and the
    // wait below would run to its limit.
    PlaceQuestion question;
    std::optional<PlaceAnswer<Found>> result;
    ask(question, [&](const PlaceAnswer<Found> &answer) { result = answer; });
    EXPECT_FALSE(result) << "the call blocked";
    EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
    EXPECT_FALSE(question.isWaiting());
    return result.value_or(PlaceAnswer<Found>());
}

PlaceAnswer<PlaceAddress> addressAt(const ExifPosition &position)
{
    // The type of the answer has to be named, as it can't be deduced from a lambda.
    return answerTo<PlaceAddress>(
        [&](PlaceQuestion &question, const auto &answered) { question.findAddress(position, answered); });
}

PlaceAnswer<FoundPlace> nearestPlace()
{
    return answerTo<FoundPlace>([](PlaceQuestion &question, const auto &answered) {
        // This needs a GeoNames account, so the tests also use it to see how that service's
        // failures are reported.
        question.findNearestPlace({.latitude = -33.9, .longitude = 18.4}, answered);
    });
}
}

TEST(PlaceLookup, AsksForOnePlaceAndReadsItsPosition)
{
    PlaceService service("<geonames><geoname><lat>-33.9</lat><lng>18.4</lng></geoname></geonames>");
    // The name has characters with a meaning in a query: a bare "&" would end the parameter, and
    // "+" may be read as a blank.
    const auto position = service.positionOf("Kap &+städt");
    ASSERT_TRUE(position);
    EXPECT_EQ(position->latitude, -33.9);
    EXPECT_EQ(position->longitude, 18.4);
    EXPECT_EQ(service.requests.size(), 1);
    EXPECT_EQ(service.asked(), "/search?q=Kap%20%26%2Bst%C3%A4dt&maxRows=1&username=me");
}

TEST(PlaceLookup, DistinguishesNoPlaceFromNoAnswer)
{
    // The temporary server lives until the end of the whole expression, and so until the answer is
    // there.
    const auto nowhere = PlaceService("<geonames></geonames>").positionOf("Nowhere");
    ASSERT_TRUE(nowhere);
    EXPECT_EQ(nowhere->latitude, 0);
    EXPECT_FALSE(PlaceService({}).positionOf("Anywhere", 100));
}

TEST(PlaceServices, SendNothingWithoutAnAccount)
{
    PlaceService service("<geonames></geonames>");
    // A blank user name counts as no account, just like an empty one.
    Prefs::geoNamesUserName.set(" ");
    EXPECT_FALSE(service.positionOf("Secret"));
    // The question must still be answered, with a reason, so that a window doesn't wait forever.
    EXPECT_FALSE(nearestPlace().trouble.isEmpty());
    EXPECT_TRUE(service.requests.isEmpty());
}

TEST(PlaceServices, FindPlacesByName)
{
    // The village is left out of the title because there is a city, while the county stands in
    // where there is none. The second result has an inner element that is also called "place": it
    // gives the name and must not count as a third result.
    PlaceService service(
        "<?xml version='1.0'?><searchresults><place place_id='1' lat='52.5' lon='-13.25'><tourism>R&amp;B "
        "&#039;Zoo&#039;</tourism><village>X</village><city>Berlin</city><country>Germany</country></place>"
        "<place lat='1' lon='2'><place>Inner</place><county>Kent</county></place></searchresults>");
    const auto answer = answerTo<QList<FoundPlace>>(
        [](PlaceQuestion &question, const auto &answered) { question.findPlaces("Zoo & more", answered); });
    EXPECT_EQ(service.asked(), "/search?q=Zoo%20%26%20more&format=xml&addressdetails=1");
    // Nominatim's usage policy asks each application to identify itself.
    EXPECT_TRUE(service.requests.value(0).contains("user-agent: Tavrolind "))
        << service.requests.value(0).data();
    ASSERT_EQ(answer.found.size(), 2);
    EXPECT_EQ(answer.found[0].title(), "R&B 'Zoo', Berlin, Germany");
    EXPECT_EQ(answer.found[0].position.latitude, 52.5);
    EXPECT_EQ(answer.found[0].position.longitude, -13.25);
    EXPECT_EQ(answer.found[1].title(), "Inner, Kent");
}

TEST(PlaceServices, ReturnTheAddressOfAPosition)
{
    // The expected texts are location, city, state, country and point of interest. In the first
    // case the county completes the town and also serves as the state, and the country code is not
    // used as a country. In the second a building takes precedence over the road as the location.
    // A neighbourhood alone gives only a point of interest.
    const struct {
        const char *parts, *expected;
    } cases[] = {
        {"<road>Mall</road><house_number>7</house_number><town>Bath</town><county>Avon</county>"
         "<country_code>gb</country_code>",
            "Mall 7|Bath, Avon|Avon||Mall"},
        {"<building>Tower</building><road>Mall</road><city>Rome</city><state>Lazio</state><country>Italy</"
         "country>",
            "Tower|Rome|Lazio|Italy|Mall"},
        {"<neighbourhood>North</neighbourhood>", "||||North"},
    };
    for (const auto &[parts, expected] : cases) {
        PlaceService service(QByteArray("<reversegeocode><result>x</result><addressparts>") + parts
            + "</addressparts></reversegeocode>");
        const auto [found, trouble] = addressAt({.latitude = 51.5, .longitude = -0.125});
        const GeotagText &names = found.names;
        EXPECT_EQ(QStringList({names.location, names.city, names.state, names.country, found.pointOfInterest})
                      .join('|'),
            expected);
        // Coordinates are sent with six decimals, so 51.5 becomes 51.500000. The value of the
        // language is left open here.
        EXPECT_TRUE(service.asked().startsWith("/reverse?lat=51.500000&lon=-0.125000&format=xml&zoom=18&"
                                               "accept-language="));
        EXPECT_TRUE(trouble.isEmpty());
    }
}

TEST(PlaceServices, ListArticlesOnlyWithLinksToTheWeb)
{
    // The second entry has a link to a local file and no distance. It stays in the list, but its
    // link is emptied and its distance is unset instead of 0.
    PlaceService service(
        "<geonames><entry><title>Zoo</title><summary>&lt;b&gt; &amp; more</summary>"
        "<wikipediaUrl>https://en.example.org/Zoo</wikipediaUrl><distance>0.5</distance></entry>"
        "<entry><title>Bad</title><wikipediaUrl>file:///bin/sh</wikipediaUrl></entry></geonames>");
    const auto answer =
        answerTo<QList<EncyclopediaArticle>>([](PlaceQuestion &question, const auto &answered) {
            question.findArticles({.latitude = 1, .longitude = 2}, "de", answered);
        });
    EXPECT_EQ(service.asked(), "/findNearbyWikipedia?lat=1.000000&lng=2.000000&lang=de&username=me");
    ASSERT_EQ(answer.found.size(), 2);
    // The entities are decoded once. The result is plain text that may look like markup, so
    // whoever shows it must not treat it as HTML.
    EXPECT_EQ(answer.found[0].summary, "<b> & more");
    EXPECT_EQ(answer.found[0].link, "https://en.example.org/Zoo");
    EXPECT_EQ(answer.found[0].kilometres, 0.5);
    EXPECT_EQ(answer.found[1].link, "");
    EXPECT_FALSE(answer.found[1].kilometres);
}

TEST(PlaceServices, SayWhyARequestFailed)
{
    // A message from the service is preferred, whether it is an attribute or an element, and its
    // line break becomes a blank. Without one, the HTTP status is quoted. With status 200, a page
    // that isn't the service's XML is reported as unreadable, even the well-formed login page of a
    // Wi-Fi network. The last case has the right root element but declares an entity, which is
    // refused as well.
    const struct {
        const char *answer, *status, *trouble;
    } cases[] = {
        {"<geonames><status message=\"user &quot;me&quot; is unknown\" value=\"10\"/></geonames>",
            "401 Unauthorized", "user \"me\" is unknown"},
        {"<error><code>400</code><message>Bad\nposition</message></error>", "400 Bad Request",
            "Bad position"},
        {"busy", "503 Service Unavailable", "The server refused the request (503 Service Unavailable)."},
        {"<html><br></html>", "200 OK", "The service's answer could not be read."},
        {"<!DOCTYPE html><html><body><form>Log in to the hotel's Wi-Fi</form></body></html>", "200 OK",
            "The service's answer could not be read."},
        {"<!DOCTYPE x [<!ENTITY a 'b'>]><geonames/>", "200 OK", "The service's answer could not be read."},
    };
    for (const auto &[answer, status, trouble] : cases) {
        const PlaceService service(answer, status);
        EXPECT_EQ(nearestPlace().trouble, trouble);
    }
    // The last three bytes of this response are missing, so the connection ends early although the
    // status was 200. The message must not quote that status as if the server had refused.
    const StandInServer cut([](const QByteArray &) { return StandInServer::page("<geonames/>").chopped(3); });
    // Only the address changes. The user name is still the one that the servers in the loop have
    // set, and without it nothing would be sent.
    Prefs::geoNamesAddress.set(cut.address());
    const QString trouble = nearestPlace().trouble;
    EXPECT_FALSE(trouble.isEmpty() || trouble.contains("200"))
        << "this wasn't refused: " << qPrintable(trouble);
}

TEST(PlaceServices, SurviveMaliciousAnswers)
{
    // A reader that calls itself for each nested element could exhaust the stack at a depth of
    // 300,000. The second answer is flat but has 50,000 entries, of which at most 500 may be
    // returned.
    const QByteArray deep =
                         QByteArray("<a>").repeated(300'000) + "Zoo" + QByteArray("</a>").repeated(300'000),
                     many = QByteArray("<entry><title>Zoo</title></entry>").repeated(50'000);
    for (const QByteArray &articles : {"<entry><title>" + deep + "</title></entry>", many}) {
        PlaceService service("<geonames>" + articles + "</geonames>");
        const auto answer =
            answerTo<QList<EncyclopediaArticle>>([](PlaceQuestion &question, const auto &answered) {
                question.findArticles({.latitude = 1, .longitude = 2}, "en", answered);
            });
        // If nothing was found, value(0) gives an empty article, so the check fails without a
        // crash.
        EXPECT_EQ(answer.found.value(0).title, "Zoo");
        EXPECT_LE(answer.found.size(), 500) << "too large for a window";
    }
}

TEST(PlaceServices, IgnoreLateAnswersAndAskNominatimOncePerSecond)
{
    QList<qint64> times;
    QElapsedTimer clock;
    clock.start();
    // The server's function uses the list and the clock by reference, so both are declared before
    // it and outlive it.
    StandInServer server([&](const QByteArray &path) {
        times << clock.elapsed();
        // "/search?q=" has ten characters, so the character at index 10 is the digit that was
        // asked for. The answer thus shows which question it belongs to.
        return StandInServer::page(
            "<searchresults><place><city>" + path.mid(10, 1) + "</city></place></searchresults>");
    });
    Prefs::nominatimAddress.set(server.address());
    PlaceQuestion window, otherWindow;
    auto closed = std::make_unique<PlaceQuestion>();
    QStringList heard;
    const auto hear = [&](const PlaceAnswer<QList<FoundPlace>> &answer) {
        // The trouble is added to the title, so a failed request would show up in the comparison
        // below.
        heard << answer.found.value(0).title() + answer.trouble;
    };
    // Question 0 loses its owner before an answer can be handled, and question 3 replaces question
    // 1 of the same window, so only 2 and 3 may be heard. The other window is an object of its
    // own, so the pause between requests has to be shared by all of them.
    closed->findPlaces("0", hear);
    window.findPlaces("1", hear);
    otherWindow.findPlaces("2", hear);
    window.findPlaces("3", hear);
    closed.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.size() == 2; }, 60'000));
    // Only which answers came matters here, not their order.
    heard.sort();
    EXPECT_EQ(heard, QStringList({"2", "3"}));
    constexpr qint64 least = 500; // on a busy machine, the earlier request may arrive late
    // The dropped questions may or may not have reached the server, so this checks the gaps
    // between however many requests came.
    for (qsizetype i = 1; i < times.size(); ++i)
        EXPECT_GE(times[i] - times[i - 1], least);
}
