/*
 * Fills the shared list with five places and checks completion in both directions: from typed
 * letters to the lines offered, and from a chosen line back to a place.
 */
#include "online/places/placecompletions.h"

#include "catalog/fixtures/testdatabase.h"
#include "online/places/placesengine.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(PlaceCompletions, IncludeCityStateAndCountry)
{
    TestDatabase database;
    database.open();
    const TavPlacesEngine::Places places = {
        {"Harbour", "Oslo", "", "Norway"},
        {.location = "Harbour"},
        {"Opera", "Oslo", "", "Norway"},
        {.city = "Como", .state = "Lombardy", .country = "Italy"},
        {"Gate | East", "Bonn", "", "Germany"},
    };
    ASSERT_EQ(TavPlacesEngine::singleton().change([&](TavPlacesEngine::Places &list) {
        list = places;
        return true;
    }),
        0);
    EXPECT_THAT(
        placeCompletions("HARB", &TavOnePlace::location), ElementsAre("Harbour|Oslo||Norway", "Harbour"));
    // A line runs from the searched field to the country, so the two places in Oslo give one line,
    // and an empty state keeps its separator.
    EXPECT_THAT(placeCompletions("o", &TavOnePlace::city),
        ElementsAre("Oslo||Norway", "Como|Lombardy|Italy", "Bonn||Germany"));
    EXPECT_THAT(placeCompletions("", &TavOnePlace::country), ElementsAre("Norway", "Italy", "Germany"));
    EXPECT_THAT(placeCompletions("Oslo", &TavOnePlace::state), ElementsAre());

    EXPECT_EQ(placeOfCompletion("Harbour|Oslo||Norway", &TavOnePlace::location),
        TavOnePlace({.location = "Harbour", .city = "Oslo", .country = "Norway"}));
    // Three parts are one too many for a state and a country, so the whole text becomes the state.
    EXPECT_EQ(placeOfCompletion("Lombardy|Italy|more", &TavOnePlace::state),
        TavOnePlace({.state = "Lombardy|Italy|more"}));
    // Here the location contains the separator itself, so counting parts can't tell where it ends,
    // but the listed place can.
    EXPECT_EQ(placeOfCompletion("Gate | East|Bonn||Germany", &TavOnePlace::location),
        TavOnePlace({.location = "Gate | East", .city = "Bonn", .country = "Germany"}))
        << "as the list shows it";
}
