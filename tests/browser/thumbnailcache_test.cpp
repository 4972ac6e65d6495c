/*
 * Feeds a thumbnail cache with made-up photos whose reading can be counted, held up or made to
 * fail, and checks what the cache keeps, scales, throws away and reads again. A test passes items
 * to want, lets the event loop run until they are up to date, and then looks at the pictures. The
 * photos and the test share one Reading across threads, hence its atomics and its semaphore.
 */
#include "catalog/items/vextalitem.h"
#include "controls/models/thumbnailcache.h"
#include "core/base/runloop.h"
#include "core/formats/jpegdata.h"

#include <QSemaphore>
#include <QTest>
#include <atomic>
#include <gtest/gtest.h>

namespace {
// Controls and counts the reading of thumbnails.
struct Reading {
    std::atomic<int> reads = 0, readsOnMainThread = 0;
    std::atomic<QRgb> color = qRgb(255, 255, 255);
    std::atomic<bool> isHeld = false; // while true, reads wait for `go`
    std::atomic<bool> isAway = false; // the server that holds the catalog
    QSemaphore go;
};

// 300 by 200 pixels; number 0 is damaged.
class Photo final : public VextalItem {
public:
    Photo(quint32 number, Reading &reading)
        : VextalItem({ItemClass::code("test"), number}, {}, false)
        , m_reading(reading)
    {
    }
    ItemRef copyWithParent(const ItemRef &) const override
    {
        // The copy refers to the same Reading, so reads through it are counted as well.
        return std::make_shared<Photo>(itemID(), m_reading);
    }
    QByteArray photoThumbnailData() const override
    {
        QImage image(300, 200, QImage::Format_RGB32);
        image.fill(m_reading.color);
        // This is fetched before `reads` goes up. A test waits for that count and then clears
        // isHeld, so a later look could miss the hold and never wait for `go`.
        const bool waits = m_reading.isHeld;
        m_reading.readsOnMainThread += RunLoop::isMainThread();
        ++m_reading.reads;
        if (waits)
            m_reading.go.acquire();
        if (m_reading.isAway)
            return {};
        // Number 0 gives bytes that are no picture, which differs from the empty data of a server
        // that is away.
        return itemID() ? jpegData(image, 0.5) : "no picture";
    }

private:
    Reading &m_reading;
};

struct CachedThumbnails : testing::Test {
    // 150 by 150 at a pixel ratio of 2 is room for 300 by 300 device pixels, so a photo of 300 by
    // 200 just fits in its full size.
    CachedThumbnails() { cache.setRoom({150, 150}, 2); }

    ItemList photos(quint32 first, quint32 count)
    {
        ItemList items;
        while (count--)
            items << std::make_shared<Photo>(first++, reading);
        return items;
    }
    void waitFor(const ItemList &items)
    {
        const auto isThere = [&](const ItemRef &item) { return cache.isUpToDate(item->token()); };
        // Waiting this way keeps the event loop of the main thread running, for up to 30 seconds.
        ASSERT_TRUE(QTest::qWaitFor([&] { return std::ranges::all_of(items, isThere); }, 30'000));
    }
    void load(const ItemList &items)
    {
        cache.want(items);
        waitFor(items);
    }
    // A missing picture and a null one both give an empty size.
    QSize sizeOf(const ItemRef &item) { return cache.picture(item->token()).value_or(QPixmap()).size(); }

    // A picture takes 300 * 200 * 4 = 240,000 bytes. Eight make 1,920,000, and a ninth would
    // exceed the limit.
    static constexpr qsizetype limit = 2'000'000; // eight pictures
    // Declared before the cache and so destroyed after it, because photos that are still being
    // read refer to it.
    Reading reading;
    int arrivals = 0;
    ThumbnailCache cache{[this](const pmrToken &) { ++arrivals; }, limit};
};
}

TEST_F(CachedThumbnails, AreDecodedOnceOffTheMainThreadForDevicePixels)
{
    const ItemList items = photos(1, 4), damaged = photos(0, 1);
    EXPECT_FALSE(cache.picture(items[1]->token()));
    load(items);
    // The second round must find everything in the cache, so the counts below stay at 4.
    load(items);
    EXPECT_EQ(reading.reads, 4);
    EXPECT_EQ(arrivals, 4);
    EXPECT_EQ(reading.readsOnMainThread, 0);
    EXPECT_EQ(cache.picture(items[1]->token())->deviceIndependentSize(), QSizeF(150, 100));
    EXPECT_EQ(sizeOf(items[1]), QSize(300, 200));
    // A damaged photo counts as up to date too: the cache then holds a null picture, not the
    // missing value it gives for an unknown token.
    load(damaged);
    EXPECT_TRUE(cache.picture(damaged[0]->token())->isNull());
}

TEST_F(CachedThumbnails, StayWithinTheirMemoryLimitUnlessMoreAreVisible)
{
    for (quint32 first = 1; first < 40; first += 4) {
        load(photos(first, 4));
        ASSERT_LE(cache.bytes(), limit);
    }
    EXPECT_FALSE(cache.picture(photos(1, 1)[0]->token()));
    // These 30 pictures need 7,200,000 bytes but are wanted together, so they must be kept
    // together. With the 10 * 4 photos from the loop that makes 70 reads, none of them repeated.
    load(photos(100, 30));
    EXPECT_EQ(reading.reads, 70);
}

TEST_F(CachedThumbnails, ThoseThatWereScrolledPastAreNotDecoded)
{
    // The next call of want replaces this one, so few of the 500 may have been read by then.
    cache.want(photos(1, 500));
    load(photos(1000, 2));
    EXPECT_LT(reading.reads, 20);
}

TEST_F(CachedThumbnails, AreScaledUntilSharperOnesArrive)
{
    const ItemList past = photos(1, 1), inSight = photos(2, 1);
    load(past);
    load(inSight);
    // In 300 by 240 device pixels the photo still measures 300 by 200, so nothing has to be read
    // again.
    cache.setRoom({150, 120}, 2);
    EXPECT_TRUE(cache.isUpToDate(inSight[0]->token()));
    cache.setRoom({190, 190}, 2);
    EXPECT_EQ(sizeOf(past[0]), QSize(300, 200));
    // One step further the picture that is no longer wanted is dropped, while the wanted one stays
    // at its old size until its successor arrives.
    cache.setRoom({191, 191}, 2);
    EXPECT_FALSE(cache.picture(past[0]->token()));
    EXPECT_EQ(sizeOf(inSight[0]), QSize(300, 200));
    load(inSight);
    // 200 * 382 / 300 is 254.67, which loses its fraction.
    EXPECT_EQ(sizeOf(inSight[0]), QSize(382, 254));
}

TEST_F(CachedThumbnails, APictureReadBeforeAChangeIsDiscarded)
{
    const ItemList items = photos(1, 1);
    reading.isHeld = true;
    cache.want(items);
    EXPECT_TRUE(QTest::qWaitFor([&] { return reading.reads == 1; }));
    // Cleared before the change is announced, so the second read doesn't wait and the single
    // release frees the first.
    reading.isHeld = false;
    reading.color = qRgb(0, 0, 0);
    cache.itemChanged(items[0]->token());
    reading.go.release();
    waitFor(items);
    // Leaves time for the outdated white picture to turn up, which would raise `arrivals` to 2.
    QTest::qWait(50);
    EXPECT_EQ(arrivals, 1);
    // JPEG is lossy, so black may come back slightly lighter than 0.
    EXPECT_LT(cache.picture(items[0]->token())->toImage().pixelColor(5, 5).value(), 10);
}

TEST_F(CachedThumbnails, AppearWhenTheServerIsBack)
{
    const ItemList items = photos(1, 1);
    reading.isAway = true;
    load(items);
    EXPECT_TRUE(cache.picture(items[0]->token())->isNull());
    // Nothing calls want again here, so the cache has to retry by itself.
    reading.isAway = false;
    EXPECT_TRUE(QTest::qWaitFor([&] { return !sizeOf(items[0]).isEmpty(); }, 30'000));
}
