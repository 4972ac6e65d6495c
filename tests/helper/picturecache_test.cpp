/*
 * Asks a picture cache for photos on disk and checks what it holds while its threads load them.
 * Pictures are requested with want() and arrive later, so the tests run the event loop until
 * find() returns something. Notifications about changed files and catalogs are posted by hand to
 * see which pictures are replaced or dropped. The last test destroys a cache whose threads can't
 * finish.
 */
#include "metadata/pictures/picturecache.h"

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "metadata/ondisk/finderitem.h"
#include "support/pictures.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

class PictureCacheTest : public testing::Test {
protected:
    ItemRef photo(const QString &name, const QByteArray &content) const
    {
        writeFile(folder.filePath(name), content);
        return VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(folder.filePath(name)));
    }

    // Runs the event loop until the picture is there, for at most a minute, and returns null if it
    // never came. A picture that is already there is returned at once, even if a newer one is
    // being loaded.
    const PictureCache::Picture *waitFor(const ItemRef &item)
    {
        [[maybe_unused]] const bool isThere = QTest::qWaitFor([&] { return cache.find(*item); }, 60'000);
        return cache.find(*item);
    }

    const QTemporaryDir folder;
    const QByteArray upright = savedAs(quarteredPicture(300, 200), "jpg");
    // Declared last, so that the cache is destroyed before the folder with its files.
    PictureCache cache{{150, 150}};
};

TEST_F(PictureCacheTest, LoadsRequestedPicturesAndKeepsThoseThatWereShown)
{
    ItemList items;
    for (const char *name : {"a.jpg", "b.jpg", "c.jpg"})
        items.append(photo(name, upright));
    // Starts like a JPEG but has no picture. The cache still has to answer for it, with an entry
    // marked as a thumbnail, or a caller would wait forever.
    const ItemRef broken = photo("broken.jpg", "\xFF\xD8 no photo");
    QStringList arrived;
    cache.arrived = [&](const ItemRef &item) { arrived.append(item->name()); };

    cache.want({items[0], items[1], broken});
    for (const ItemRef &item : {items[0], items[1]}) {
        const PictureCache::Picture *picture = waitFor(item);
        ASSERT_TRUE(picture);
        EXPECT_EQ(picture->image.size(), QSize(150, 100));
        EXPECT_EQ(picture->fileSize, QSize(300, 200));
        EXPECT_FALSE(picture->isThumbnail);
    }
    ASSERT_TRUE(waitFor(broken));
    EXPECT_TRUE(cache.find(*broken)->isThumbnail);
    EXPECT_FALSE(cache.find(*items[2]));

    cache.want({items[2]});
    // A new request doesn't drop the pictures of the one before while there is room.
    EXPECT_TRUE(cache.find(*items[0]));
    ASSERT_TRUE(waitFor(items[2]));
    // The threads may finish in any order. The comparison also shows that no picture arrived
    // twice.
    arrived.sort();
    EXPECT_EQ(arrived, (QStringList{"a.jpg", "b.jpg", "broken.jpg", "c.jpg"}));

    // Pictures this large leave room for two, so the three items don't fit together. When c is
    // requested alone, it takes the place of b, and a stays.
    cache.setLargest({7000, 7000});
    EXPECT_EQ(cache.limit(), 2);
    cache.want(items);
    EXPECT_TRUE(waitFor(items[0]) && waitFor(items[1]));
    cache.want({items[2]});
    EXPECT_TRUE(waitFor(items[2]));
    EXPECT_TRUE(cache.find(*items[0]));
    EXPECT_FALSE(cache.find(*items[1]));
}

TEST_F(PictureCacheTest, ShowsThePhotoOfADuplicateWithCopiesBelowIt)
{
    // An item that has a file of its own and can also be expanded like a folder.
    struct FirstOfDuplicates : VextalFinderItem {
        explicit FirstOfDuplicates(const QString &path)
            : VextalFinderItem(DiskFile::at(path))
        {
            setCanExpand(true);
        }
    };
    photo("a.jpg", upright);
    EXPECT_TRUE(PictureCache::showsFile(FirstOfDuplicates(folder.filePath("a.jpg"))));
    // A folder named like a photo must not count as one.
    ASSERT_TRUE(QDir(folder.path()).mkdir("folder.jpg"));
    EXPECT_FALSE(PictureCache::showsFile(FirstOfDuplicates(folder.filePath("folder.jpg"))));
}

TEST_F(PictureCacheTest, LoadsChangedFilesAgain)
{
    const ItemRef item = photo("turned.jpg", upright);
    cache.want({item});
    ASSERT_TRUE(waitFor(item));
    setTags(folder.filePath("turned.jpg"), {"-Orientation=6"});
    Notifications::center().post(Notify::MetadataChanged, item->token());
    // Checked before the event loop runs again, so the new picture can't have arrived yet.
    EXPECT_TRUE(cache.find(*item)) << "the old one is used until the new one is ready";
    EXPECT_TRUE(QTest::qWaitFor([&] { return quarterColors(cache.find(*item)->image) == "brwg"; }, 60'000));
}

TEST_F(PictureCacheTest, ForgetsOnlyPicturesOfAnUpdatedCatalog)
{
    constexpr quint32 updated = 7;
    const ItemRef item = photo("a.jpg", upright);
    // An item known just by its numbers, in catalog 7. It has no file in the folder, but the cache
    // must have an entry for it that can be dropped.
    const ItemRef renumbered = VextalItem::itemWithPMRToken({ItemClass::Item, updated, 1});
    cache.want({renumbered, item});
    ASSERT_TRUE(waitFor(renumbered));
    Notifications::center().post(Notify::CatalogWillUpdate, pmrToken{ItemClass::Catalog, updated, 0});
    EXPECT_FALSE(cache.find(*renumbered));
    // The photo on disk may still be loading, so this waits instead of looking once.
    EXPECT_TRUE(waitFor(item));
}

TEST_F(PictureCacheTest, CanBeDestroyedWhileItsThreadsHang)
{
    QElapsedTimer timer;
    ItemList items;
    for (int i = 0; i < 9; ++i) {
        items.append(photo(QString("%1.jpg").arg(i), upright));
        // Opening a pipe blocks until somebody writes to it, like a volume that has stopped responding.
        items.append(photo(QString("stuck%1.jpg").arg(i), {}));
        const QString path = folder.filePath(QString("stuck%1.jpg").arg(i));
        // The item was made from an empty file, which is now replaced by a pipe of the same name.
        QFile::remove(path);
        ASSERT_EQ(platform::runChild("mkfifo", {path}, 30'000).exitCode, 0);
    }
    auto shortLived = std::make_unique<PictureCache>(QSize(100, 100));
    shortLived->want(items);
    // Gives the threads time to start and block on the pipes. The time is measured from after this
    // wait, so it covers the destructor alone, which must not wait for them.
    QTest::qWait(20);
    timer.start();
    shortLived.reset();
    EXPECT_LT(timer.elapsed(), 1000);
}
