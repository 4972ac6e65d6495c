/*
 * Looks up film ratings against a local server that plays both databases, and checks the line that
 * comes back for each file name. A lookup goes through up to three requests: a search by title,
 * the film's details for its other ID, and the page with the rating. The last test instead moves a
 * stored key from the settings to the keyring and reads it back.
 */
#include "online/services/webscraper.h"

#include "core/preferences/pref.h"
#include "online/services/moviedatabasekey.h"
#include "online/services/onlineprefs.h"
#include "support/keyring.h"
#include "support/standinserver.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {
// Imitates both databases. They know movies whose names start with a letter, and give each its own number.
QByteArray movieServices(const QByteArray &asked)
{
    const auto after = [&](const char *words) {
        return asked.mid(asked.indexOf(words) + qsizetype(strlen(words)), 1);
    };
    // The key "a&b" has to arrive encoded, otherwise the request falls through to the refusal at
    // the end.
    if (asked.startsWith("/3/search/movie?api_key=a%26b&query=")) {
        const QByteArray film = after("query=");
        // The first letter's code serves as the ID: A is 65, B 66 and C 67. "?" arrives as "%3F",
        // so its first character is the percent sign and nothing is found. The second result must
        // be ignored.
        return StandInServer::page(film == "%" ? "{\"results\":[]}"
                                               : "{\"results\":[{\"id\":" + QByteArray::number(film[0])
                    + ",\"title\":\"Film " + film + "\"},{\"id\":1}]}");
    }
    // The slash in "tt/65" has to come back as "%2F" in the next request.
    if (asked.startsWith("/3/movie/"))
        return StandInServer::page("{\"imdb_id\":\"tt/" + asked.mid(9, 2) + "\"}");
    if (asked == "/title/tt%2F65")
        return StandInServer::page(
            R"(<script>{"aggregateRating":{"ratingCount":9,"ratingValue":8.7,"bestRating":10},"x":{}}</script>)");
    return asked == "/title/tt%2F66" ? StandInServer::page("<p>ratingValue</p>")
                                     : StandInServer::page("", "403 Forbidden");
}

class MovieRatings : public testing::Test {
protected:
    MovieRatings()
    {
        Prefs::movieDatabaseAddress.set(services.address());
        Prefs::ratedFilmsAddress.set(services.address());
        MovieDatabaseKey::singleton().set("a&b");
    }
    void lookUp(const QString &name)
    {
        // The callback writes to the fixture, so a test should wait with answers() before it ends.
        TavWebScraper::findIMDBRatingForVideoFilename(
            name, &services, [this, name](const QString &line) { lines.insert(name, line); });
    }
    bool answers(qsizetype count) const
    {
        // Lines are kept by name, so each lookup in a test needs a name of its own to be counted.
        return QTest::qWaitFor([&] { return lines.size() == count; }, 60'000);
    }

    StandInServer services{movieServices};
    QMap<QString, QString> lines;
};
}

TEST(MovieTitles, AreFoundInFileNames)
{
    const std::pair<const char *, const char *> names[] = {
        {"Some.Movie.2010.1080p.BluRay.x264", "Some%20Movie"},
        {"Some Movie 2010", "Some%20Movie%202010"},
        {"R&D=a+b", "R%26D%3Da%2Bb"},
    };
    for (const auto &[name, words] : names)
        EXPECT_EQ(TavWebScraper::filteredFileName(name), words);
}

TEST_F(MovieRatings, CanBeRequestedForSeveralMoviesAtOnce)
{
    for (const char *name : {"A.1080p", "B", "C", "?"})
        lookUp(name);
    ASSERT_TRUE(answers(4));
    EXPECT_EQ(lines["A.1080p"], "rating for Film A = 8.7");
    EXPECT_EQ(lines["B"], "No rating was found for Film B.");
    EXPECT_EQ(lines["C"], "The server refused the request (403 Forbidden).");
    EXPECT_TRUE(lines["?"].startsWith("The Movie Database has no movie")) << qPrintable(lines["?"]);
}

TEST_F(MovieRatings, DoNotRevealTheKeyWhenTheyFail)
{
    services.close();
    lookUp("A");
    ASSERT_TRUE(answers(1));
    EXPECT_EQ(lines["A"], "The service did not answer.");
    Prefs::movieDatabaseAddress.set("http://api.example.org"); // would send the key unencrypted
    lookUp("C");
    ASSERT_TRUE(answers(2));
    EXPECT_EQ(lines["C"], "The service did not answer.");
    MovieDatabaseKey::singleton().set("");
    lookUp("B");
    ASSERT_TRUE(answers(3));
    EXPECT_TRUE(lines["B"].contains("Online Services"));
}

TEST(MovieDatabaseKeys, AreMovedFromTheSettingsToTheKeyring)
{
    if (!TestKeyring::isInstalled())
        GTEST_SKIP() << "gnome-keyring is not installed";
    TestKeyring keyring;
    ASSERT_TRUE(keyring.start());
    QObject context;
    const auto keyAfterRestart = [&] {
        MovieDatabaseKey key;
        // Tells an empty key from a callback that has not run yet.
        std::optional<QString> loaded;
        EXPECT_TRUE(key.isThere());
        key.load(false, &context, [&](const QString &stored) { loaded = stored; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return loaded.has_value(); }, 60'000));
        return loaded.value_or(QString());
    };
    const Pref<QString> former{"movieDatabaseKey"};
    former.set("0a1b");
    MovieDatabaseKey key;
    key.moveFromSettings();
    // The move finishes later; the setting disappears once it is done.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !former.isStored(); }, 60'000));
    EXPECT_EQ(keyAfterRestart(), "0a1b");

    // The locked key still counts as there, but loading it yields nothing.
    ASSERT_TRUE(keyring.lock());
    EXPECT_EQ(keyAfterRestart(), QString()) << "nobody is asked to unlock it";
}
