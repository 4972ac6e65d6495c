/*
 * Walks over the thumbnails of a sample catalog and checks which pictures are looked at, which
 * comments are stored and which hits are found. The look function runs for one picture at a time
 * and returns a PictureNews, whose store function is applied to the item later, on the main
 * thread. Some tests lock, replace or delete the catalog or cancel the walk in between.
 */
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemreads.h"
#include "catalog/library/catalogactions.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "mediatools/analysis/picturewalk.h"
#include "mediatools/pictures.h"
#include "search/findengine.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"

class PictureWalks : public testing::Test {
protected:
    PictureWalks()
    {
        QList<PictureFile> files;
        for (int i = 0; i < count; ++i)
            files.append({QString("photo %1").arg(i), i == broken ? QImage() : square});
        disk = addPictures(library, "Disk", files);
        initFindEngine();
    }
    ~PictureWalks() override
    {
        disposeFindEngine();
        dbFoundItemsDeleteAll();
    }

    // The look function that most tests share. It captures nothing in "store", so that can still
    // run after the picture is gone. An unreadable picture yields neither a hit nor a comment.
    static PictureNews comment(WalkedPicture &picture)
    {
        if (picture.image().isNull())
            return {};
        const auto store = [](ItemEditor &item) {
            EXPECT_TRUE(RunLoop::isMainThread());
            item.setFlag(ItemFlag::HasComment, true);
            return item.setField(ItemField::Comment, "seen");
        };
        return {.isHit = picture.item().id() % 2 == 1, .similarity = 0.5, .store = store};
    }
    int commented() const
    {
        int seen = 0;
        for (quint32 id = 1; id <= count; ++id)
            seen += dbGetCatItemString(disk, id, ItemString::Comment) == "seen";
        return seen;
    }

    // Ids start at 1, so the broken picture at index 7 has the id 8. Hits are the odd ids, 1 to
    // 599, which makes 300. The broken one isn't among them and is missing only from the comments,
    // of which there are 599.
    static constexpr int count = 600, broken = 7;
    const QImage square = [] {
        QImage image(16, 16, QImage::Format_RGB32);
        image.fill(Qt::red);
        return image;
    }();
    SampleLibrary library;
    quint32 disk = 0;
};

TEST_F(PictureWalks, VisitEveryPictureOnceAndStoreOnTheMainThread)
{
    std::atomic<int> looks = 0;
    findPictures({disk}, {}, {.look = [&](WalkedPicture &picture) {
        ++looks;
        return comment(picture);
    }});
    EXPECT_EQ(looks, count);
    EXPECT_EQ(commented(), count - 1);
    EXPECT_EQ(dbFoundItemsGetAmount(), count / 2);
    EXPECT_EQ(fdFoundItemsVextalItemList().value(0)->similarity(), 0.5f);
}

TEST_F(PictureWalks, VisitLockedCatalogsWithoutStoring)
{
    CatalogList::singleton()
        .find(disk)
        ->editFields([](dbmemCatBlock &block, CatalogFields &) {
            block.mCatalogStatus = CatalogStatus::Locked;
            return 0;
        })
        .logFailure("lock");
    findPictures({disk}, {}, {.look = comment});
    EXPECT_EQ(commented(), 0);
    EXPECT_EQ(dbFoundItemsGetAmount(), count / 2);
}

// The results would belong to other files or to none.
TEST_F(PictureWalks, DropResultsFromBeforeAnUpdateOrDeletion)
{
    const std::function<void()> changes[] = {
        [&] {
            NewCatalog fresh;
            // The new items have the same ids as the old ones, so a late result would find an item
            // to settle on, but the wrong one.
            fresh.data = sampleItems(std::vector<SampleFile>(count, {"other"}));
            lsDoAnUpdate(std::move(fresh), disk).logFailure("update");
        },
        [&] { killCatalog(disk, false); },
    };
    for (const auto &change : changes) {
        std::once_flag changed;
        findPictures({disk}, {}, {.look = [&](WalkedPicture &picture) {
            // call_once holds back the other threads until the first one has returned, so no look
            // hands over its result before that.
            std::call_once(changed, [&] { RunLoop::onMain(change, true); });
            return comment(picture);
        }});
        EXPECT_EQ(commented(), 0);
        EXPECT_EQ(dbFoundItemsGetAmount(), 0);
    }
}

TEST_F(PictureWalks, LeaveADeletedCatalogEvenWithoutNewResults)
{
    int looks = 0;
    const auto look = [&](WalkedPicture &) {
        if (++looks == 1)
            RunLoop::onMain([&] { killCatalog(disk, false); }, true);
        // At this pace, 600 pictures take at least 1.2 seconds, which leaves the walk time to
        // notice the deletion. It can't learn of it by storing, as there are no results.
        QThread::msleep(2);
        return PictureNews();
    };
    findPictures({disk}, {}, {.look = look, .threads = 1});
    EXPECT_LT(looks, count);
}

TEST_F(PictureWalks, KeepTheirResultsWhenStopped)
{
    std::atomic<int> looks = 0;
    UnseenProgress progress;
    const PictureTask task = {.look = [&](WalkedPicture &picture) {
        if (++looks == 50)
            progress.cancel();
        return comment(picture);
    }};
    const std::vector<PictureSource> all = {PictureSource(CatalogList::singleton().find(disk))};
    EXPECT_EQ(
        runJob(progress, [&](Progress &shown) { return walkPictures(all, task, shown); }), Result::Cancelled);
    EXPECT_LT(looks, 100);
    // Whatever was looked at must also be stored, even after canceling. Only the broken picture
    // may lack its comment.
    EXPECT_GE(commented(), looks - 1);
}
