/*
 * Searches a sample library for faces and automatic tags. The searches put their hits into a
 * global list, which found() reads as names, or into an album, and flags stored with each item
 * tell what was already looked for. The last two tests check tag matching and photo comparison
 * without a library.
 */
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemreads.h"
#include "core/base/runloop.h"
#include "mediatools/analysis/contentsearch.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/pictures.h"
#include "organize/albums/albumsmanager.h"
#include "search/findengine.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "vision/photos.h"
#include "vision/seen.h"

class ContentSearch : public testing::Test {
protected:
    ContentSearch()
    {
        // "broken" has no content, so it can't be analyzed and its flag must stay unset.
        disk = addPictures(library, "Disk",
            {{"astronaut.png", photo("astronaut.png")}, {"coffee.png", photo("coffee.png")}, {"broken", {}},
                {"camera.png", photo("camera.png")}, {"rocket.jpg", photo("rocket.jpg")}});
        initFindEngine();
    }
    ~ContentSearch() override
    {
        disposeFindEngine();
        // The list is global and would otherwise carry its hits into the next test.
        dbFoundItemsDeleteAll();
    }
    static QStringList found()
    {
        QStringList names = namesOf(fdFoundItemsVextalItemList());
        names.sort();
        return names;
    }
    bool has(quint32 item, quint64 flag) const { return dbCatItemGetMoreFlag(disk, item, flag); }

    SampleLibrary library;
    quint32 disk = 0;
    // Item numbers follow the order in which the pictures are added above, from 1 for the
    // astronaut to 5 for the rocket.
    enum { astronaut = 1, coffee, broken, camera, rocket };
};

TEST_F(ContentSearch, FindsFacesAndAnalyzesEachPhotoOnce)
{
    dbFindFacesForCatalogItems(disk);
    EXPECT_EQ(found(), (QStringList{"astronaut.png", "camera.png"}));
    EXPECT_TRUE(has(coffee, Seen::LookedForFaces));
    EXPECT_FALSE(has(broken, Seen::LookedForFaces));

    // The second search uses what the catalog stores.
    dbCatItemSetMoreFlag(disk, coffee, Seen::AFace, true).logFailure("flag");
    // The coffee shows no face, so finding it proves that the stored flag was used and the picture
    // not analyzed again.
    dbFindFacesForCatalogItems(disk);
    EXPECT_EQ(found(), (QStringList{"astronaut.png", "camera.png", "coffee.png"}));
}

TEST_F(ContentSearch, FindsStoredTagsTheSameWay)
{
    // The first round has to analyze the photos, the second can use the stored tags; both must
    // agree.
    for (int i = 0; i < 2; ++i) {
        dbFindAutoKeywordsForCatalogs({disk}, "PERS", {}, 0.5);
        EXPECT_EQ(found(), (QStringList{"astronaut.png", "camera.png"}));
        dbFindAutoKeywordsForCatalogs({disk}, "person", {}, 1);
        EXPECT_EQ(found(), QStringList());
    }
    EXPECT_TRUE(has(rocket, Seen::LookedForTags)); // even though nothing in it has a tag
}

TEST_F(ContentSearch, CollectsTaggedPhotosInAnAlbum)
{
    const Installed<VXAlbumsManager> albums;
    albums->load();
    pmrToken people;
    albums->newAlbum("People", 0, {}, &people).logFailure("album");
    dbFindAutoKeywordsForCatalogs({disk}, "person", "people", 0.5);
    // "people" above finds the album "People" despite its case, while "Others" doesn't exist yet
    // and is created by the search.
    dbFindAutoKeywordsForCatalogs({disk}, "person", "Others", 0.5);
    for (const quint32 album : {people.catID, albums->findAlbumByName("Others")}) {
        const ItemList items = albums->itemsIn(VextalItem::itemWithPMRToken({ItemClass::Album, album, 0}));
        EXPECT_EQ(items.size(), 2);
    }
    EXPECT_EQ(dbFoundItemsGetAmount(), 0);
}

TEST(PictureTags, AreFoundByAPartOfTheirNameAndAMinimumProbability)
{
    // Each line holds a name, a tab and a probability. "Dog" is part of "hotdog", whose 0.41
    // passes a minimum of 0.3 but not 0.5.
    const QString stored = "person\t0.900000\nhotdog\t0.410000";
    EXPECT_TRUE(dbCatItemHasPossibleAutoTag(stored, "Dog", 0.3));
    EXPECT_FALSE(dbCatItemHasPossibleAutoTag(stored, "dog", 0.5));
    EXPECT_FALSE(dbCatItemHasPossibleAutoTag({}, "", 0));
}

TEST(PictureComparison, ReturnsADistanceOr99)
{
    const QByteArray photos[] = {savedAs(photo("astronaut.png"), "jpg"), savedAs(photo("coffee.png"), "jpg")};
    EXPECT_EQ(imageEngineComparePhotos(photos[0], photos[0]), 0);
    EXPECT_GT(imageEngineComparePhotos(photos[0], photos[1]), 0.5f);
    // Unreadable data gives 99, so that it can't be taken for a match, which is 0.
    EXPECT_EQ(imageEngineComparePhotos(photos[0], "none"), 99);
}
