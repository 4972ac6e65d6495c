/*
 * Writes places into the catalog for four of five sample files, reads them back as one list and
 * hands that list to the places engine. The read has to skip the file without a place and merge
 * equal ones, and the engine then applies its own, looser idea of equality.
 */
#include "online/places/placesofitems.h"

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "online/places/placesengine.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(PlacesOfItems, AreListedOnceInTheOrderOfTheItems)
{
    SampleLibrary library;
    const SampleVolume disk{library, {{"a.jpg"}, {"b.jpg"}, {"c.jpg"}, {"d.jpg"}, {"e.jpg"}}};
    const Installed<NotedWrites> tool;
    const auto give = [&](const QString &name, const TavOnePlace &place) {
        ItemChange change;
        for (const auto &[text, code] : placeTexts)
            change.texts.insert(code, place.*text);
        if (place.latitude)
            change.position = ExifPosition{.latitude = *place.latitude, .longitude = *place.longitude};
        // ASSERT_EQ leaves only this lambda when it fails, so the test itself goes on.
        ASSERT_EQ(changeItem(*disk.at(name), change, ChangeWhere::CatalogOnly), 0);
    };
    const TavOnePlace harbour{"Harbour", "Köln", "", "Germany", 50.5, -7.25};
    const TavOnePlace germany{.country = "Germany"}, rome{.city = "Rome", .country = "Italy"};
    give("a.jpg", harbour);
    give("b.jpg", germany);
    // Same texts as a.jpg but no position: it adds no entry, and the first one keeps its
    // coordinates. As d.jpg has no place, five items give three places.
    give("c.jpg", {"Harbour", "Köln", "", "Germany"});
    give("e.jpg", rome);

    UnseenProgress progress;
    const QList<TavOnePlace> places = placesOfItems(CatalogList::singleton().all(), progress);
    ASSERT_EQ(places.size(), 3);
    EXPECT_EQ(places.first().city, "Köln");
    EXPECT_NEAR(places.first().latitude.value_or(0), 50.5, 1e-6);
    EXPECT_NEAR(places.first().longitude.value_or(0), -7.25, 1e-6);
    EXPECT_THAT(places.mid(1), ElementsAre(germany, rome));
    EXPECT_TRUE(places.last().state.isNull()) << "it is missing, not empty";

    TavPlacesEngine &list = TavPlacesEngine::singleton();
    EXPECT_EQ(list.addPlacesNoDuplicate(places), 2) << "Germany counts as equal to the first";
    EXPECT_EQ(list.addPlacesNoDuplicate(places), 0);
    // A cancelled run returns nothing rather than a partial list.
    progress.cancel();
    EXPECT_TRUE(placesOfItems(CatalogList::singleton().all(), progress).isEmpty());
}
