/*
 * Drives the one shared picture viewer with keys, calls and notices, first over a small window and
 * view with four files, then over a main window with a catalog of thumbnails. The viewer takes its
 * item and its neighbors from the window it was opened for, and has to follow or close when they
 * change. Pictures load in the background, so checks on them wait, while checks on the current
 * item are made at once. The last test is separate and checks the bar heights of a histogram.
 */
#include "browser/mainwindowfixture.h"
#include "browser/standinview.h"
#include "browser/standinwindow.h"
#include "browser/viewer/histogram.h"
#include "browser/viewer/tavquicklook.h"
#include "browser/viewer/viewer.texts.h"
#include "catalog/entries/itemedits.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/announce.h"
#include "controls/displays/zoomview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "metadata/ondisk/finderitem.h"
#include "support/pictures.h"

#include <QAbstractButton>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

class ViewerTest : public testing::Test {
protected:
    ViewerTest()
    {
        window.root = VextalItem::itemCreateMetaItem(ItemClass::FoundSet);
        // Pictures stand at indexes 0 and 2, each followed by a file without one, so that stepping
        // has something to skip.
        window.root->setSubNodes(
            {file("1.jpg", savedAs(quarteredPicture(6000, 4000), "jpg")), file("2.txt", "no picture"),
                file("3.png", savedAs(quarteredPicture(40, 30), "png")), file("4.txt", "no picture")});
        view = std::make_unique<StandInView>();
        window.load(*view);
        window.show();
    }
    // The viewer is a singleton that outlives the test, so it is closed while the window and the
    // items it shows still exist.
    ~ViewerTest() override { viewer.close(); }

    ItemRef file(const QString &name, const QByteArray &content) const
    {
        writeFile(folder.filePath(name), content);
        return VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(folder.filePath(name)));
    }
    // Returns as soon as the condition holds; the minute is the longest it waits.
    static bool eventually(const std::function<bool()> &isSo) { return QTest::qWaitFor(isSo, 60'000); }
    bool showsWhole(const QString &name) const
    {
        // The title alone isn't enough, since the picture must also take up some room in its view.
        return viewer.windowTitle().startsWith(name) && !picture.imageRect().isEmpty();
    }

    const QTemporaryDir folder;
    StandInWindow window;
    std::unique_ptr<StandInView> view;
    TavQuickLook &viewer = TavQuickLook::singleton();
    // The result of findChild is dereferenced unchecked, so the viewer must have made this child
    // by now. It has to stay below `viewer`, as members are initialized in this order.
    KVSuperQLView &picture = *viewer.findChild<KVSuperQLView *>();
};

TEST_F(ViewerTest, StepsThroughItemsThatHaveAPicture)
{
    viewer.showItem(view->tavrolindItemAtIndex(0), &window);
    EXPECT_TRUE(eventually([&] { return showsWhole("1.jpg ("); }));
    // The second Right stays at "3.png", because after it comes just a text file. Left then skips
    // "2.txt" on its way back.
    const struct {
        Qt::Key key;
        const char *name;
    } steps[] = {{Qt::Key_Right, "3.png"}, {Qt::Key_Right, "3.png"}, {Qt::Key_Left, "1.jpg"},
        {Qt::Key_Right, "3.png"}};
    for (const auto &step : steps) {
        QTest::keyClick(&picture, step.key);
        EXPECT_EQ(viewer.currentItem()->name(), step.name);
        EXPECT_TRUE(eventually([&] { return showsWhole(step.name); }));
    }
    // Arrow keys have to step through the pictures even when a button has the focus.
    viewer.findChild<QAbstractButton *>()->setFocus();
    QTest::keyClick(viewer.findChild<QAbstractButton *>(), Qt::Key_Left);
    EXPECT_EQ(viewer.currentItem()->name(), "1.jpg");
    QTest::keyClick(&picture, Qt::Key_Right);
    QTest::keyClick(&picture, Qt::Key_Escape);
    EXPECT_FALSE(viewer.isVisible());
    // Closing with Escape selects the item shown last, "3.png" at index 2.
    EXPECT_EQ(view->indexOfFirstSelectedItem(), 2);
}

TEST_F(ViewerTest, KeysInTheLabelMenuDoNotChangeThePictureBehindIt)
{
    viewer.showItem(view->tavrolindItemAtIndex(0), &window);
    // If the menu let the key through, the viewer would go on to "3.png".
    QTest::keyClick(viewer.findChild<QMenu *>(), Qt::Key_Right);
    EXPECT_EQ(viewer.currentItem()->name(), "1.jpg");
}

TEST_F(ViewerTest, GraysOutWhatTheSettingsForbid)
{
    for (const bool isForbidden : {false, true}) {
        Prefs::forbidChanges.set(isForbidden);
        // The second round shows another picture, so the viewer gets a new item after the setting
        // has changed.
        viewer.showItem(view->tavrolindItemAtIndex(isForbidden ? 2 : 0), &window);
        for (const QString &name : {Text::TrashPicture(), Text::LabelOfPicture()}) {
            const QList<QAbstractButton *> buttons = viewer.findChildren<QAbstractButton *>();
            const auto button = std::ranges::find(buttons, name, &QWidget::accessibleName);
            ASSERT_NE(button, buttons.end()) << name.toStdString();
            EXPECT_TRUE(eventually([&] { return (*button)->isEnabled() == !isForbidden; }))
                << name.toStdString();
        }
    }
    // The setting would otherwise stay in force for the tests that follow.
    Prefs::forbidChanges.reset();
}

TEST_F(ViewerTest, StaysWithItsWindowWhenAnotherHasNothingToShow)
{
    StandInWindow other;
    other.root = VextalItem::itemCreateMetaItem(ItemClass::FoundSet);
    other.root->setSubNodes({file("5.txt", "no picture")});
    StandInView otherView;
    other.load(otherView);
    viewer.showItem(view->tavrolindItemAtIndex(0), &window);
    // The item of the other window has no picture, so this call must change nothing. If the viewer
    // had switched to that window, nextItem couldn't reach "3.png".
    viewer.showItem(otherView.tavrolindItemAtIndex(0), &other);
    viewer.nextItem();
    EXPECT_EQ(viewer.currentItem()->name(), "3.png");
}

TEST_F(ViewerTest, ShowsTheFilesOwnPixelsWhenPeopleZoomIn)
{
    viewer.showItem(view->tavrolindItemAtIndex(0), &window);
    EXPECT_TRUE(eventually([&] { return showsWhole("1.jpg"); }));
    EXPECT_LT(picture.scale(), 0.5);
    QTest::keyClick(&picture, Qt::Key_X);
    // X shows one pixel of the file per device pixel, so on a screen with ratio 2 the picture
    // measures 3000 by 2000.
    EXPECT_EQ(picture.imageRect().size(), QSizeF(6000, 4000) / picture.devicePixelRatio());
    // At first the smaller version is stretched to this size. It gives way once the file's own
    // pixels have been read.
    EXPECT_TRUE(picture.isShownEnlarged());
    EXPECT_TRUE(eventually([&] { return !picture.isShownEnlarged(); }));
    EXPECT_EQ(viewer.windowTitle(), "1.jpg (100%)");
}

TEST_F(ViewerTest, ClosesWithTheItemItShows)
{
    const auto show = [&] { viewer.showItem(view->tavrolindItemAtIndex(0), &window); };
    show();
    // The viewer has to close during the post itself, as nothing here waits for it.
    Notifications::center().post(Notify::DatabaseWillLoad);
    EXPECT_FALSE(viewer.isVisible());
    show();
    // This time no notice is posted: the viewer must let go of its item because the view is
    // unloaded and destroyed.
    view->unloadVXView();
    view.reset();
    EXPECT_FALSE(viewer.isVisible());
    EXPECT_FALSE(viewer.currentItem());
}

class ViewerOverMainWindow : public MainWindowFixture {
protected:
    // The disk isn't connected, so the viewer can show only thumbnails.
    ItemRef addDisk() const
    {
        const std::vector<SampleFile> files = {
            {"a/1.jpg"}, {"a/2.txt"}, {"a/3.jpg"}, {"a/4.jpg"}, {"top.jpg"}};
        const ItemRef disk = library->add("Disk", files, {}, [&](NewCatalog &catalog) {
            catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(library->path(), true);
            // IDs run from 1 to the number of entries, so the text file and the folder get a
            // thumbnail as well.
            for (quint32 id = 1; id <= catalog.data.count(); ++id)
                catalog.blocks->dbBlockStoreAddBlock(
                    id, BlockType::Thumbnail, savedAs(quarteredPicture(90, 60), "jpg"));
        });
        // This flag, set for the four photos alone, decides what counts as having a picture.
        // "a/2.txt" lacks it and is skipped despite its stored thumbnail.
        for (const char *photo : {"a/1.jpg", "a/3.jpg", "a/4.jpg", "top.jpg"})
            storeFlags(itemAt(disk, photo), ItemFlag::HasBlocks);
        return disk;
    }
    static std::string viewed()
    {
        // The viewer has no current item once it is closed, which this turns into a word that can
        // be compared like a name.
        const ItemRef item = TavQuickLook::singleton().currentItem();
        return item ? item->name().toStdString() : "closed";
    }
};

TEST_F(ViewerOverMainWindow, EntersAFolderAndStaysWithWhatIsLeft)
{
    const ItemRef disk = addDisk();
    show(disk);
    // Given a folder, the viewer starts with the first photo in it, and the window behind it
    // enters the folder too.
    window->showTavQuickLookForContentView(itemAt(disk, "a"));
    EXPECT_EQ(viewed(), "1.jpg");
    EXPECT_EQ(shown(), "1.jpg 2.txt 3.jpg 4.jpg");
    EXPECT_TRUE(TavQuickLook::singleton().windowTitle().endsWith("(Tavrolind)"));

    const auto remove = [&](const char *path) {
        // The path is looked up anew at each call, and the token is taken while the item still
        // exists.
        const pmrToken item = itemAt(disk, path)->token();
        ASSERT_EQ(dbDeleteCatalogItem(item.catID, item.catItemID), 0);
        settle();
    };
    remove("a/1.jpg");
    EXPECT_EQ(viewed(), "3.jpg");
    // Goes on to "4.jpg", the last photo. When that is deleted there is nothing after it, so the
    // viewer falls back to "3.jpg".
    TavQuickLook::singleton().nextItem();
    remove("a/4.jpg");
    EXPECT_EQ(viewed(), "3.jpg");
    announce(Notify::CatalogWillUpdate, disk->token());
    EXPECT_EQ(viewed(), "closed");
}

TEST_F(ViewerOverMainWindow, ClosesWhenItsItemGoesWithAFolderOrHasAnotherID)
{
    const ItemRef disk = addDisk();
    // Opens the viewer afresh for each case, because the case before has closed it.
    const auto view = [&] {
        show(disk);
        window->showTavQuickLookForContentView(itemAt(disk, "a"));
        EXPECT_EQ(viewed(), "1.jpg");
    };
    view();
    announce(Notify::CatalogUpdated, disk->token()); // another computer didn't post CatalogWillUpdate
    EXPECT_EQ(viewed(), "closed");
    view();
    // The folder is deleted and not the photo itself, so the viewer has to notice that its item
    // went along with it.
    ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), itemAt(disk, "a")->itemSubID()), 0);
    settle();
    EXPECT_EQ(viewed(), "closed");
}

TEST_F(ViewerOverMainWindow, SelectsNothingByAnIDFromBeforeAnUpdate)
{
    const ItemRef disk = addDisk();
    show(disk);
    Commands::run("viewAsList"); // which selects nothing by itself
    TavQuickLook::singleton().showItem(itemAt(disk, "top.jpg"), window.get());
    EXPECT_EQ(viewed(), "top.jpg");
    announce(Notify::CatalogUpdated, disk->token());
    // Nothing may follow the colon. Closing normally selects the item shown last, but after an
    // update its old ID may belong to another item.
    EXPECT_EQ(viewed() + ": " + selected(), "closed: ");
}

TEST_F(ViewerOverMainWindow, OpensTheSelectionOfTheLibrary)
{
    const ItemRef disk = addDisk();
    show(disk);
    Commands::run("viewAsList"); // which selects nothing by itself
    // The folder is selected among the sources and the library is made active, so the command has
    // to take its item from there and not from the content list.
    window->selectSourceItemFor(itemAt(disk, "a"), true);
    Commands::run("activateLIBRARY");
    settle();
    EXPECT_TRUE(Commands::run("tavQuickLookSelection"));
    EXPECT_EQ(viewed(), "1.jpg");
    TavQuickLook::singleton().close();

    window->selectContentItemByName("2.txt");
    EXPECT_FALSE(Commands::state("tavQuickLookSelection").enabled) << "it has no picture";
}

TEST(Histogram, CountsEachColorAndReachesTheTopEarly)
{
    QImage image(100, 1, QImage::Format_RGB32);
    image.fill(QColor(255, 7, 0));
    // Red now has 99 pixels at 255 and one at 10, while green is 7 and blue is 0 in all 100.
    image.setPixelColor(0, 0, QColor(10, 7, 0));
    const Histogram histogram = Histogram::of(image);
    EXPECT_EQ(histogram.barHeight(histogram.red, 255), 100);
    // One pixel against 99 would give a bar of about 1 if heights were proportional. The expected
    // 25 keeps rare values visible.
    EXPECT_EQ(histogram.barHeight(histogram.red, 10), 25);
    EXPECT_EQ(histogram.barHeight(histogram.green, 7), 100);
    EXPECT_EQ(histogram.barHeight(histogram.blue, 1), 0);
}
