/*
 * Tests the search for similar photos from the bottom up: comparisons of gray pixels and of
 * feature prints, the colors found in a picture, whole searches by likeness, tags and colors, and
 * last the window that starts a search. The whole searches share a fixture whose found() runs a
 * SimilarPhotos task over one sample catalog and counts the pictures that had to be read. That
 * count shows how much a search could reuse from the one before. A test has to set disk before it
 * calls found().
 */
#include "catalog/entries/itemedits.h"
#include "mediatools/pictures.h"
#include "mediatools/similarity/colorfinder.h"
#include "mediatools/similarity/imagecomparison.h"
#include "mediatools/similarity/picturecolors.h"
#include "mediatools/similarity/similarphotos.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "search/findengine.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "vision/photos.h"

#include <QPainter>
#include <QPushButton>
#include <QTest>
#include <gmock/gmock.h>

static QImage plain(const QColor &color)
{
    QImage image(64, 64, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

// Stripes in these colors.
static QImage striped(const QList<QColor> &colors)
{
    // Each stripe is 16 pixels wide, so three colors give 48 by 16 pixels, and a color listed
    // twice covers two thirds of them.
    QImage image(int(colors.size()) * 16, 16, QImage::Format_RGB32);
    QPainter painter(&image);
    for (int stripe = 0; stripe < colors.size(); ++stripe)
        painter.fillRect(stripe * 16, 0, 16, 16, colors[stripe]);
    return image;
}

TEST(ImageComparison, CountsDifferentGrayPixels)
{
    QImage spotted = plain(Qt::black);
    // The temporary painter ends with this statement, so the image is complete before it is
    // compared. 10 * 10 = 100 of the 4096 pixels change.
    QPainter(&spotted).fillRect(0, 0, 10, 10, QColor(21, 21, 21));
    const auto black = KVImageComparison::comparisonForImage(plain(Qt::black));
    const auto other = KVImageComparison::comparisonForImage(spotted);
    // The number of different pixels must stay below the second argument: 0 differences fail at 0
    // and pass at 1, 100 differences fail at 100 and pass at 101.
    EXPECT_FALSE(black.sameImage(black, 0));
    EXPECT_TRUE(black.sameImage(black, 1));
    EXPECT_FALSE(black.sameImage(other, 100));
    EXPECT_TRUE(black.sameImage(other, 101));
}

TEST(ImageComparison, RecognizesCopiesByTheirPrints)
{
    const auto print = FeaturePrint::of(photo("astronaut.png"));
    const auto other = FeaturePrint::of(photo("coffee.png"));
    ASSERT_TRUE(print && other);
    const KVImageComparisonVision astronaut(*print), coffee(*other);
    float similarity = 0;
    // A print that was encoded and decoded must still score 100 against its source, or stored
    // prints would rank below fresh ones.
    EXPECT_TRUE(
        astronaut.sameImage(KVImageComparisonVision(*FeaturePrint::decode(print->encode())), 1, &similarity));
    EXPECT_EQ(similarity, 100);
    EXPECT_FALSE(astronaut.sameImage(coffee, SimilarPhotos().factor, &similarity));
    EXPECT_LT(similarity, 60);
}

TEST(ColorFinder, ReturnsTheMostCommonColorsFirst)
{
    const QColor sand(250, 200, 100);
    const QList<RgbColor> used = TavColorFinder::mostUsedColorsForImage(striped({sand, Qt::white, sand}), 10);
    // The expected values are sixteenths, rounded down: 250 / 16 gives 15, and 15 / 16 = 0.9375;
    // 200 gives 12 / 16 = 0.75 and 100 gives 6 / 16 = 0.375. White ends at 0.9375 too, not at 1.
    EXPECT_EQ(used, (QList<RgbColor>{{0.9375, 0.75, 0.375}, {0.9375, 0.9375, 0.9375}}));
    EXPECT_EQ(TavColorFinder::mostUsedColorsForImage(striped({sand, Qt::white, sand}), 1).size(), 1);
    const RgbColor mean = TavColorFinder::primaryColorInImage(striped({Qt::red, Qt::black}));
    // The mean is taken over squares: half the pixels have red 1 and half 0, so it is sqrt((1 + 0)
    // / 2), about 0.71, where a plain average would be 0.5.
    EXPECT_NEAR(mean.red, std::sqrt(0.5), 1e-9);
    EXPECT_EQ(mean.green, 0);
    // Each channel may differ by 1 / 16 = 0.0625, in either direction; 0.07 in a single channel is
    // too much.
    EXPECT_TRUE(colorsAreSimilar({0.5, 0.5, 0.5}, {0.5625, 0.4375, 0.5}));
    EXPECT_FALSE(colorsAreSimilar({0.5, 0.5, 0.5}, {0.57, 0.5, 0.5}));
}

TEST(PictureColors, AreFoundOnceForEachPicture)
{
    int decoded = 0;
    const auto colorsOf = [&](const QByteArray &encoded, const QImage &picture) {
        return colorsOfPicture(encoded, [&] { return ++decoded, picture; });
    };
    const QImage mixed = striped({QColor(250, 200, 100), Qt::white, QColor(250, 200, 100)});
    for (int time = 0; time < 2; ++time) {
        const std::optional<PictureColors> colors = colorsOf("mixed", mixed);
        ASSERT_TRUE(colors);
        EXPECT_EQ(colors->primary, TavColorFinder::primaryColorInImage(mixed));
        EXPECT_EQ(colors->mostUsed, TavColorFinder::mostUsedColorsForImage(mixed, 10));
    }
    // The second pass was answered from what the first one found for the same bytes. This is
    // checked before the calls below, which bring other bytes.
    EXPECT_EQ(decoded, 1);
    EXPECT_EQ(colorsOf("other", plain(Qt::black))->mostUsed, QList<RgbColor>{RgbColor()});
    EXPECT_FALSE(colorsOf("damaged", {}));
}

class SimilarPhotoSearch : public testing::Test {
protected:
    SimilarPhotoSearch() { initFindEngine(); }
    ~SimilarPhotoSearch() override
    {
        // The body runs before the members are destroyed, so the engine is gone before its
        // library. The found items are deleted so that the next test starts with none.
        disposeFindEngine();
        dbFoundItemsDeleteAll();
    }

    // Returns the sorted names of the hits, or one fixed text if the reference gives nothing to
    // search for. In that case pictures keeps the count of the search before.
    QStringList found(const SimilarPhotos &wanted)
    {
        std::optional<PictureTask> task = wanted.task();
        if (!task)
            return {"nothing to search for"};
        pictures = 0;
        // Wraps the look function of the task to count along. wasRead() is asked after look() has
        // run, so that a read made by look() counts.
        findPictures({disk}, {}, {.look = [&, look = task->look](WalkedPicture &picture) {
            const PictureNews news = look(picture);
            pictures += picture.wasRead();
            return news;
        }});
        return sorted(namesOf(fdFoundItemsVextalItemList()));
    }
    static QStringList sorted(QStringList names) // the order in which they are found can change
    {
        names.sort();
        return names;
    }

    SampleLibrary library;
    quint32 disk = 0;
    std::atomic<int> pictures = 0; // read by the last search
};

TEST_F(SimilarPhotoSearch, FindsAlteredCopiesAndReadsEachPictureOnce)
{
    const QImage astronaut = photo("astronaut.png"), coffee = photo("coffee.png");
    disk = addPictures(library, "Disk",
        {{"broken", {}}, {"coffee", coffee}, {"mirrored", astronaut.mirrored(true, false)},
            {"rocket", photo("rocket.jpg")}, {"small", astronaut.scaledToWidth(160)}});
    const SimilarPhotos wanted = {.reference = astronaut};
    EXPECT_EQ(found(wanted), QStringList({"mirrored", "small"}));
    // Nothing is stored yet, so all five are read, even the one that turns out to be broken.
    EXPECT_EQ(pictures, 5);
    for (const ItemRef &hit : fdFoundItemsVextalItemList())
        EXPECT_GT(hit->similarity().value_or(0), hit->name() == "small" ? 80 : 50);
    EXPECT_EQ(found(wanted), QStringList({"mirrored", "small"}));
    EXPECT_EQ(pictures, 1); // the damaged one
    EXPECT_EQ(found({.reference = coffee, .factor = 100}), QStringList("coffee"));

    // Values that other programs stored in place of a print.
    dbChangeCatItemDetailsData(disk, 2, ItemDetail::AnalysisCache, "bytes").logFailure("change");
    EXPECT_EQ(found({.reference = coffee}), QStringList("coffee"));
    // The damaged picture again, and coffee, item 2, whose stored bytes are no print. It is still
    // found, so its print was made anew from the picture.
    EXPECT_EQ(pictures, 2);
}

TEST_F(SimilarPhotoSearch, FindsPhotosWithTheSameTags)
{
    disk = addPictures(library, "Disk",
        {{"camera", photo("camera.png")}, {"rocket", photo("rocket.jpg")}, {"known", photo("rocket.jpg")}});
    // Item 3 is "known", which shows the rocket. Only these stored tags can make it a hit, as
    // "rocket" has the same picture and isn't found.
    dbReplaceCatItemDetailsString(disk, 3, ItemDetail::AutomaticTags, "dog\t0.9\nperson\t0.6")
        .logFailure("change");
    const SimilarPhotos wanted = {
        .reference = photo("astronaut.png"), .kind = SimilarPhotos::Tags, .tagMatches = 10};
    EXPECT_EQ(found(wanted), QStringList({"camera", "known"}));
    // "known" isn't read because it has tags already. The next search reads none, so the tags of
    // the other two were kept, even those of "rocket", which was no hit.
    EXPECT_EQ(pictures, 2);
    EXPECT_EQ(found(wanted), QStringList({"camera", "known"}));
    EXPECT_EQ(pictures, 0);
    EXPECT_EQ(found({.reference = plain(Qt::gray), .kind = SimilarPhotos::Tags}),
        QStringList("nothing to search for"));
}

TEST_F(SimilarPhotoSearch, FindsPhotosWithTheSameColors)
{
    const QList<QColor> six = {Qt::red, Qt::green, Qt::blue, Qt::yellow, Qt::cyan, Qt::black};
    disk = addPictures(library, "Disk",
        {{"blue", plain(Qt::blue)}, {"dark red", plain(QColor(245, 5, 5))}, {"red", plain(Qt::red)},
            {"stripes", striped(six)}});
    const auto colors = [](const QImage &reference, bool mostUsed, bool exact) {
        return SimilarPhotos{.reference = reference,
            .kind = SimilarPhotos::Colors,
            .mostUsedColors = mostUsed,
            .exactColors = exact};
    };
    // 245 / 255 is about 0.96 and 5 / 255 about 0.02, both within 0.0625 of pure red. The mean of
    // the stripes is far from it.
    EXPECT_EQ(found(colors(plain(Qt::red), false, false)), QStringList({"dark red", "red"}));
    EXPECT_EQ(found(colors(plain(Qt::red), true, false)), QStringList({"dark red", "red", "stripes"}));
    // One shared color isn't enough when the reference has six: the plain blue and red pictures
    // are left out.
    EXPECT_EQ(found(colors(striped(six), true, false)), QStringList("stripes"));
}

TEST_F(SimilarPhotoSearch, CanStartInItsWindowOnceThereIsAPicture)
{
    disk = addPictures(library, "Disk", {{"coffee", photo("coffee.png")}, {"rocket", photo("rocket.jpg")}});
    VXFindSimilarPhotos window;
    const QList<QPushButton *> buttons = window.findChildren<QPushButton *>();
    const auto find = std::ranges::find_if(buttons, [](auto *button) { return button->text() == "Find"; });
    ASSERT_NE(find, buttons.end());
    // This file holds no picture, so the button has to stay disabled.
    window.findPhotosSimilarToFile("/dev/null");
    EXPECT_FALSE((*find)->isEnabled());
    window.findPhotosSimilarToFile(photoPath("coffee.png"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return (*find)->isEnabled(); }, 60'000));
    QTest::keyClick(&window, Qt::Key_Return);
    // Both conditions are needed: just after the key press no search may be running yet, and the
    // first hit can arrive before the search is over.
    ASSERT_TRUE(QTest::qWaitFor([] { return dbFoundItemsGetAmount() > 0 && !findIsRunning(); }, 60'000));
    EXPECT_EQ(namesOf(fdFoundItemsVextalItemList()), QStringList("coffee"));
}
