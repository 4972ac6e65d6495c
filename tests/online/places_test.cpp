/*
 * Checks how places are encoded, compared and kept in an XML file that several programs may change
 * at the same time. The first tests need no database: they cover the file format, the comparison
 * and the position. The SharedPlaces tests use the engine singleton on the file of a temporary
 * database, and often rewrite that file directly to act as another computer. The last ones start a
 * second process and compare adding many places at once with a simple reference loop.
 */
#include "online/places/placesengine.h"

#include "catalog/fixtures/samplecatalog.h"
#include "catalog/fixtures/testdatabase.h"
#include "core/files/fileengine.h"

#include <QCoreApplication>
#include <QProcess>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
TavOnePlace placeNamed(const QString &city, const QString &country = {})
{
    // A country that isn't given stays null, not empty. The comparison of places depends on that
    // difference.
    return {.city = city, .country = country};
}

class SharedPlaces : public testing::Test {
protected:
    SharedPlaces() { database.open(); }

    // Replaces the file without telling the engine, as another computer would. A failed assertion
    // here ends only this method, not the test that calls it.
    void write(const QByteArray &content)
    {
        database.makeFolder("Shared.Database.Information");
        ASSERT_EQ(feSaveFile(path, content), 0);
    }
    QByteArray file()
    {
        QByteArray content;
        feLoadFile(path, &content);
        return content;
    }
    QStringList cities()
    {
        QStringList cities;
        for (const TavOnePlace &place : engine.placesList())
            cities << place.city;
        return cities;
    }

    // Must be declared before the path, whose initializer uses it.
    TestDatabase database;
    const QString path = database.path("Shared.Database.Information/Places.xml");
    // The engine outlives each test, but every test opens a new database, so the places of an
    // earlier test don't show up.
    TavPlacesEngine &engine = TavPlacesEngine::singleton();
};
}

TEST(Places, AreStoredUnchanged)
{
    // The latitude needs all its 17 digits: written as 41.9, it would be read back as a
    // neighbouring number.
    const QList<TavOnePlace> places = {
        {"R&B <Café>", "Rome", "", "Italy", 41.900000000000006, -0.1},
        {.city = "Oslo"},
        {.latitude = 1},
    };
    const QByteArray file = encodePlaces(places);
    // Texts are written as they are, without XML entities. That is why texts that look like the
    // file's own tags have to be refused elsewhere.
    EXPECT_TRUE(file.contains("<place>\n\t<location>R&B <Café></location>\n\t<city>Rome</city>\n"));
    EXPECT_EQ(decodePlaces(file), places);
    // Only the first of these three places is read. An empty latitude or "nan" makes a place
    // unusable, and the text after the closing tag is ignored.
    const auto read =
        decodePlaces("<placesList><place><latitude>7.5</latitude></place><place><latitude/></place>"
                     "<place><longitude>nan</longitude></place></placesList> more");
    ASSERT_TRUE(read);
    ASSERT_EQ(read->size(), 1);
    EXPECT_EQ(read->first().latitude, 7.5);
    EXPECT_TRUE(read->first().city.isNull());
}

TEST(Places, AreEqualIfTheirCommonTextsAre)
{
    const TavOnePlace italy{.country = "Italy"};
    // A null text matches everything, so the missing city doesn't count here. The empty city below
    // is a value of its own and differs from "Rome".
    EXPECT_TRUE(italy.isEqual(placeNamed("Rome", "Italy")));
    EXPECT_FALSE(italy.isEqual(placeNamed("Rome", "italy")));
    EXPECT_FALSE(placeNamed("", "Italy").isEqual(placeNamed("Rome", "Italy")));
    EXPECT_TRUE(italy.placeContains("TAL", false));
    EXPECT_FALSE(italy.placeContains("TAL", true));
    // The empty state gets no tag.
    EXPECT_EQ(TavOnePlace({.city = "Rome", .state = "", .latitude = 41.5, .longitude = 12}).xmlString(),
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMLGeoTag>\n\t<city>Rome</city>\n"
        "\t<longitude>12</longitude>\n\t<latitude>41.5</latitude>\n</XMLGeoTag>\n");
}

TEST(Places, CanBeOnTheEquatorAndThePrimeMeridian)
{
    // One coordinate of 0 is an ordinary value, so a zero alone must not be taken for a missing
    // position.
    for (const auto &[latitude, longitude] : {std::pair{0.0, 32.5}, {51.5, 0.0}}) {
        const TavOnePlace place =
            TavOnePlace::of({.position = {.latitude = latitude, .longitude = longitude}});
        EXPECT_EQ(place.latitude, latitude);
        EXPECT_EQ(place.longitude, longitude);
    }
    EXPECT_FALSE(TavOnePlace::of({}).latitude) << "no position";
}

TEST_F(SharedPlaces, IncludePlacesAddedByOtherComputers)
{
    EXPECT_TRUE(engine.addPlaceNoDuplicate(placeNamed("Rome")));
    // The engine last saw a list with Rome only. It has to read the file again before it adds
    // Paris, or Oslo would be lost.
    write(encodePlaces({placeNamed("Oslo"), placeNamed("Rome"), {}}));
    EXPECT_TRUE(engine.addPlaceNoDuplicate(placeNamed("Paris"))) << "an empty row must not prevent that";
    EXPECT_FALSE(engine.addPlaceNoDuplicate(placeNamed("Oslo")));
    // The empty row has no city, and its null text compares equal to "".
    EXPECT_THAT(cities(), ElementsAre("Oslo", "Rome", "", "Paris"));
    EXPECT_EQ(decodePlaces(file()), engine.placesList());

    write(encodePlaces({placeNamed("Bonn"), placeNamed("Oslo"), placeNamed("Oslo"), placeNamed("Rome")}));
    EXPECT_EQ(engine.replacePlace(placeNamed("Rome"), placeNamed("Roma")), 0);
    // Paris was dropped from the file by the last write, so the engine must not find it in its
    // older list.
    EXPECT_EQ(engine.replacePlace(placeNamed("Paris"), placeNamed("Lyon")), Result::NotFound);
    // One given place removes one row: of the two Oslo rows, one stays.
    EXPECT_EQ(engine.removePlaces({placeNamed("Oslo")}), 0);
    EXPECT_THAT(cities(), ElementsAre("Bonn", "Oslo", "Roma"));
}

TEST_F(SharedPlaces, NeverReplaceAnotherKindOfFile)
{
    // A list that is cut off and a text that is no list are treated alike: adding fails, and the
    // bytes of the file stay as they were.
    for (const QByteArray &content :
        {QByteArray("<placesList><place><city>Rome</city></pl"), QByteArray("x")}) {
        write(content);
        EXPECT_TRUE(engine.fileIsLocked());
        EXPECT_FALSE(engine.addPlaceNoDuplicate(placeNamed("Oslo")));
        EXPECT_EQ(file(), content);
    }
    // An empty file holds nothing that could be lost, so it counts as an empty list.
    write("");
    EXPECT_FALSE(engine.fileIsLocked());
    EXPECT_TRUE(engine.addPlaceNoDuplicate(placeNamed("Oslo")));
}

TEST_F(SharedPlaces, CanContainTagsInTheirTexts)
{
    // Two of six are added. The texts with closing tags are refused, even with a capital letter,
    // "ROME" repeats "Rome" in another case, and the empty place is skipped. "Rome, Italy" is
    // added although isEqual() would match it with "Rome", so this comparison is stricter about
    // missing texts.
    EXPECT_EQ(engine.addLocations({placeNamed("Rome"), placeNamed("</placesList>"), placeNamed("a</City>"),
                  placeNamed("ROME"), {}, placeNamed("Rome", "Italy")}),
        2);
    EXPECT_THAT(cities(), ElementsAre("Rome", "Rome"));
    EXPECT_EQ(engine.replacePlace(placeNamed("Rome"), placeNamed("</place>")), Result::BadParameter);
    EXPECT_THAT(cities(), ElementsAre("Rome", "Rome"));
}

TEST_F(SharedPlaces, SurviveAWrongImportAndAFailedExport)
{
    EXPECT_TRUE(engine.addPlaceNoDuplicate(placeNamed("Rome")));
    const QString other = database.path("other.xml");
    ASSERT_EQ(feSaveFile(other, "<html/>"), 0);
    EXPECT_EQ(engine.readPlacesFileFromPath(other), Result::BadParameter);
    EXPECT_NE(engine.savePlacesToPath(database.path("missing/places.xml")), 0);
    // A failed export concerns only the other path and must not lock the shared list.
    EXPECT_FALSE(engine.fileIsLocked());
    EXPECT_THAT(cities(), ElementsAre("Rome"));
    EXPECT_EQ(engine.savePlacesToPath(other), 0);
    // Rome is removed before the import, so it can only come back from the exported file.
    EXPECT_EQ(engine.removePlaces({placeNamed("Rome")}), 0);
    EXPECT_EQ(engine.readPlacesFileFromPath(other), 0);
    EXPECT_THAT(cities(), ElementsAre("Rome"));
}

static constexpr int placesOfEachProgram = 20;

static void addPlaces(const QString &program)
{
    // The program's name is part of each city, so the two programs never add the same place, and
    // each call must succeed.
    for (int i = 0; i < placesOfEachProgram; ++i)
        EXPECT_TRUE(
            TavPlacesEngine::singleton().addPlaceNoDuplicate(placeNamed(program + QString::number(i))));
}

// TwoProgramsKeepTheirPlaces starts this as another process, with its database folder.
TEST(OtherProgram, DISABLED_AddsPlaces)
{
    // The variable is set only by the test that starts this process, which is why the prefix keeps
    // this test out of ordinary runs.
    VXCoreDatabase database;
    ASSERT_EQ(database.initWithPath(qEnvironmentVariable("TAVROLIND_TEST_DATABASE"), true), 0);
    addPlaces("other ");
}

TEST_F(SharedPlaces, TwoProgramsKeepTheirPlaces)
{
    QProcess other;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TAVROLIND_TEST_DATABASE", database.path());
    other.setProcessEnvironment(environment);
    other.setProcessChannelMode(QProcess::ForwardedChannels);
    // Runs this same executable again, limited to the one test that is otherwise disabled.
    other.start(QCoreApplication::applicationFilePath(),
        {"--gtest_also_run_disabled_tests", "--gtest_filter=OtherProgram.*"});
    // Waits for the first place of the other process, so that both are likely to write at the same
    // time. If that process ends early, the loop ends too.
    while (cities().isEmpty() && !other.waitForFinished(1)) { }
    addPlaces("own ");
    EXPECT_TRUE(other.waitForFinished(60'000));
    EXPECT_EQ(other.exitCode(), 0);
    // If one program wrote back a list it had read before the other's change, fewer than 40 places
    // would remain.
    EXPECT_EQ(cities().size(), 2 * placesOfEachProgram);
}

TEST_F(SharedPlaces, AreComparedByTheirCommonTextsEvenWhenThousandsAreAdded)
{
    // Each text is missing, empty, or one of two values, which gives all kinds of pairs.
    const QString texts[] = {{}, "", "a", "b"};
    TavPlacesEngine::Places all, expected;
    for (size_t i = 0; i < 256; ++i) {
        // As 101 is odd, the product takes each value from 0 to 255 once, in mixed order. Its four
        // base-4 digits choose the texts: i = 1 gives 101, with the digits 1, 1, 2, 1, so the
        // third text is "a" and the others are empty.
        const size_t mixed = i * 101 % 256;
        all << TavOnePlace{texts[mixed % 4], texts[mixed / 4 % 4], texts[mixed / 16 % 4], texts[mixed / 64]};
    }
    for (const TavOnePlace &place : std::as_const(all)) {
        const auto isEqual = [&](const TavOnePlace &other) {
            return other.hasName() && other.isEqual(place);
        };
        // Being equal is not transitive: a place without a country matches the same city in two
        // countries. The result depends on the order, so this loop adds the places one by one, as
        // the engine must appear to do.
        if (std::ranges::none_of(expected, isEqual))
            expected << place;
    }
    EXPECT_EQ(engine.addPlacesNoDuplicate(all), expected.size());
    EXPECT_EQ(engine.placesList(), expected);
}
