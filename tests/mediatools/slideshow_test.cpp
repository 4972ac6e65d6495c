/*
 * Tests which photos a slide show gets and how it plays them. The first part checks slidesOf() and
 * sortSlides() on a sample catalog and on an album whose contents change. The second part runs a
 * real TavSlideShow over three pictures of one plain color each, so that the pixel in the middle
 * of the window tells which slide is on. The show deletes itself when it ends, which the tests see
 * through a QPointer that becomes null.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "mediatools/slideshow/slides.h"
#include "mediatools/windows/slideshow.h"
#include "metadata/ondisk/finderitem.h"

#include <QApplication>
#include <QPointer>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>
#include <gtest/gtest.h>

TEST(Slides, AreThePhotosInTheSelectionEachOnce)
{
    SampleLibrary library;
    const ItemRef disk =
        library.add("Disk", {{"b.jpg", 3}, {"a.txt"}, {"in/c10.png", 1}, {"in/c9.png", 2}, {"in/film.mov"}},
            {}, [&](NewCatalog &catalog) {
                catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(library.path(), true);
                // All six items, the folder included, get a thumbnail, but only the three photos
                // get the flag below. The text and the film must stay out of the slides.
                for (quint32 item = 1; item <= 6; ++item)
                    catalog.blocks->dbBlockStoreAddBlock(item, BlockType::Thumbnail, sampleThumbnail(item));
            });
    for (const char *photo : {"b.jpg", "in/c10.png", "in/c9.png"})
        storeFlags(itemAt(disk, photo), ItemFlag::HasBlocks);
    // c10.png is selected itself, through its disk and through its folder, yet may appear only
    // once, at the place where it came first.
    ItemList slides = slidesOf({itemAt(disk, "in/c10.png"), disk, itemAt(disk, "in"), itemAt(disk, "a.txt")});
    const QString asChosen = namesOf(slides).join(' ');
    EXPECT_EQ(slides.size(), 3) << qPrintable(asChosen);
    EXPECT_TRUE(asChosen.startsWith("c10.png"));

    constexpr int byName = 0, bySize = 1, separator = 11, listed = 12, random = 13;
    for (const int order : {separator, listed}) {
        sortSlides(slides, order);
        EXPECT_EQ(namesOf(slides).join(' '), asChosen);
    }
    sortSlides(slides, byName);
    // Numbers in names are compared by value: 9 comes before 10, though "c10" precedes "c9" letter
    // by letter.
    EXPECT_EQ(namesOf(slides).join(' '), "b.jpg c9.png c10.png");
    sortSlides(slides, bySize);
    EXPECT_EQ(namesOf(slides).join(' '), "c10.png c9.png b.jpg");
    sortSlides(slides, random);
    EXPECT_EQ(slides.size(), 3);
}

namespace {
// The photos are static so that the test can change them while the album item, which the
// registered function creates, stays the same.
struct Album : VextalItem {
    using VextalItem::VextalItem;
    std::optional<ItemList> loadSubNodes() override { return photos; }
    static inline ItemList photos;
};
}

TEST(Slides, AreThePhotosThatAnAlbumHasNow)
{
    VextalItem::registerKind(ItemClass::Album, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
        return std::make_shared<Album>(token, parent);
    });
    const ItemRef album = VextalItem::itemWithPMRToken({ItemClass::Album, 1, 0});
    for (const char *photo : {"/1.jpg", "/2.jpg"}) {
        Album::photos << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(photo));
        // Expects 1, then 2: a list kept from the first pass would fail in the second.
        EXPECT_EQ(slidesOf({album}).size(), Album::photos.size());
    }
    // Both outlive the test, so they are reset for the tests that follow.
    Album::photos.clear();
    VextalItem::registerKind(ItemClass::Album, nullptr);
}

class SlideShow : public testing::Test {
protected:
    ~SlideShow() override { delete m_show; }

    // Returns nothing because ASSERT_TRUE needs a void function. The show is started only after
    // its first picture has loaded.
    void run(const SlideShowSettings &settings)
    {
        ItemList slides;
        for (const char *color : {"red", "lime", "blue"}) {
            const QString path = m_folder.filePath(QString(color) + ".png");
            QImage picture(160, 100, QImage::Format_RGB32);
            picture.fill(QColor(color));
            picture.save(path);
            slides << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
        }
        m_show = new TavSlideShow(slides, settings, QApplication::primaryScreen());
        ASSERT_TRUE(QTest::qWaitFor([&] { return m_show->hasFirstPicture(); }, 60'000));
        m_show->runTheSlideShow();
    }
    bool shows(const char *color)
    {
        // The show can delete itself while qWaitFor handles events, so the pointer is checked each
        // time.
        const auto isShown = [&] {
            return m_show && m_show->grab().toImage().pixelColor(m_show->rect().center()) == QColor(color);
        };
        return QTest::qWaitFor(isShown, 60'000);
    }
    void press(Qt::Key key) { QTest::keyClick(m_show, key); }

    QTemporaryDir m_folder;
    QPointer<TavSlideShow> m_show;
};

TEST_F(SlideShow, RunsToItsEnd)
{
    run({.transition = SlideShowSettings::FromRight, .displayTime = 1});
    for (const char *color : {"red", "lime", "blue"})
        EXPECT_TRUE(shows(color)) << color;
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_show; }, 60'000));
}

TEST_F(SlideShow, CanBeControlledWithKeys)
{
    // With a display time of 600 no slide changes by itself during the waits, so each change comes
    // from a key or the mouse.
    run({.transition = SlideShowSettings::None,
        .afterwards = SlideShowSettings::StayOnLast,
        .displayTime = 600});
    EXPECT_TRUE(shows("red"));
    press(Qt::Key_Left); // this is the first photo
    press(Qt::Key_Right);
    // Left had no effect: had it wrapped around to blue, Right would have led back to red.
    EXPECT_TRUE(shows("lime"));
    press(Qt::Key_Space);
    EXPECT_EQ(m_show->windowTitle(), "lime.png    2 of 3     <PAUSED>");
    QTest::mouseClick(m_show, Qt::LeftButton);
    EXPECT_TRUE(shows("blue"));
    press(Qt::Key_Right); // this is the last photo
    QTest::mousePress(m_show, Qt::LeftButton);
    // A press held this long goes back one photo, where the short click above went forward.
    QTest::qWait(1100);
    QTest::mouseRelease(m_show, Qt::LeftButton);
    EXPECT_TRUE(shows("lime"));
    press(Qt::Key_Space); // continues at once
    EXPECT_TRUE(shows("blue"));
    EXPECT_EQ(m_show->windowTitle(), "blue.png    3 of 3");
    press(Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_show; }, 60'000));
}

TEST_F(SlideShow, ContinuesAfterAClickThatWasHeldLongerThanAPicture)
{
    run({.transition = SlideShowSettings::None, .displayTime = 1});
    EXPECT_TRUE(shows("red"));
    QTest::mousePress(m_show, Qt::LeftButton);
    // Longer than the display time of 1 second. The photo must stay while the button is down, and
    // the show must go on after the release.
    QTest::qWait(1500);
    EXPECT_TRUE(shows("red"));
    QTest::mouseRelease(m_show, Qt::LeftButton);
    EXPECT_TRUE(shows("lime"));
}

TEST_F(SlideShow, EndsWhenTheDatabaseIsClosed)
{
    run({});
    Notifications::center().post(Notify::DatabaseWillLoad);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_show; }, 60'000));
}
