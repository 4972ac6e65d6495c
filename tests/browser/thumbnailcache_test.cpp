#include "catalog/items/vextalitem.h"
#include "controls/models/thumbnailcache.h"
#include "core/base/runloop.h"
#include "core/formats/jpegdata.h"

#include <QSemaphore>
#include <QTest>
#include <atomic>
#include <gtest/gtest.h>

namespace {
// Where the pictures come from.
struct Film {
    std::atomic<int> reads = 0, readsOnMainThread = 0;
    std::atomic<QRgb> color = qRgb(255, 255, 255);
    std::atomic<bool> isHeld = false; // then a read waits for `go`
    QSemaphore go;
};

// 300 by 200 pixels; number 0 is damaged.
class Photo final : public VextalItem {
public:
    Photo(quint32 number, Film &film)
        : VextalItem({ItemClass::code("test"), number}, {}, false)
        , m_film(film)
    {
    }
    ItemRef copyWithParent(const ItemRef &) const override
    {
        return std::make_shared<Photo>(itemID(), m_film);
    }
    QByteArray photoThumbnailData() const override
    {
        QImage image(300, 200, QImage::Format_RGB32);
        image.fill(m_film.color);
        const bool waits = m_film.isHeld;
        m_film.readsOnMainThread += RunLoop::isMainThread();
        ++m_film.reads;
        if (waits)
            m_film.go.acquire();
        return itemID() ? jpegData(image, 0.5) : "no picture";
    }

private:
    Film &m_film;
};

struct Thumbnails : testing::Test {
    Thumbnails() { cache.setRoom({150, 150}, 2); }

    ItemList photos(quint32 first, quint32 count)
    {
        ItemList items;
        while (count--)
            items << std::make_shared<Photo>(first++, film);
        return items;
    }
    void waitFor(const ItemList &items)
    {
        const auto isThere = [&](const ItemRef &item) { return cache.isUpToDate(item->token()); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return std::ranges::all_of(items, isThere); }, 30'000));
    }
    void load(const ItemList &items)
    {
        cache.want(items);
        waitFor(items);
    }
    QSize sizeOf(const ItemRef &item) { return cache.picture(item->token()).value_or(QPixmap()).size(); }

    static constexpr qsizetype limit = 2'000'000; // eight pictures
    Film film;
    int arrivals = 0;
    ThumbnailCache cache{[this](const pmrToken &) { ++arrivals; }, limit};
};
}

TEST_F(Thumbnails, AreDecodedOnceOffTheMainThreadForDevicePixels)
{
    const ItemList items = photos(0, 4);
    EXPECT_FALSE(cache.picture(items[1]->token()));
    load(items);
    load(items);
    EXPECT_EQ(film.reads, 4);
    EXPECT_EQ(arrivals, 4);
    EXPECT_EQ(film.readsOnMainThread, 0);
    EXPECT_EQ(cache.picture(items[1]->token())->deviceIndependentSize(), QSizeF(150, 100));
    EXPECT_EQ(sizeOf(items[1]), QSize(300, 200));
    EXPECT_TRUE(cache.picture(items[0]->token())->isNull());
}

TEST_F(Thumbnails, StayWithinTheirMemoryUnlessMoreIsInSight)
{
    for (quint32 first = 1; first < 40; first += 4) {
        load(photos(first, 4));
        ASSERT_LE(cache.bytes(), limit);
    }
    EXPECT_FALSE(cache.picture(photos(1, 1)[0]->token()));
    load(photos(100, 30));
    EXPECT_EQ(film.reads, 70);
}

TEST_F(Thumbnails, WhatWasScrolledPastIsNotDecoded)
{
    cache.want(photos(1, 500));
    load(photos(1000, 2));
    EXPECT_LT(film.reads, 20);
}

TEST_F(Thumbnails, ServeInAnotherRoomUntilSharpOnesArrive)
{
    const ItemList past = photos(1, 1), inSight = photos(2, 1);
    load(past);
    load(inSight);
    cache.setRoom({150, 120}, 2);
    EXPECT_TRUE(cache.isUpToDate(inSight[0]->token()));
    cache.setRoom({190, 190}, 2);
    EXPECT_EQ(sizeOf(past[0]), QSize(300, 200));
    cache.setRoom({191, 191}, 2);
    EXPECT_FALSE(cache.picture(past[0]->token()));
    EXPECT_EQ(sizeOf(inSight[0]), QSize(300, 200));
    load(inSight);
    EXPECT_EQ(sizeOf(inSight[0]), QSize(382, 254));
}

TEST_F(Thumbnails, APictureReadBeforeAChangeNeverWins)
{
    const ItemList items = photos(1, 1);
    film.isHeld = true;
    cache.want(items);
    EXPECT_TRUE(QTest::qWaitFor([&] { return film.reads == 1; }));
    film.isHeld = false;
    film.color = qRgb(0, 0, 0);
    cache.itemChanged(items[0]->token());
    film.go.release();
    waitFor(items);
    QTest::qWait(50);
    EXPECT_EQ(arrivals, 1);
    EXPECT_LT(cache.picture(items[0]->token())->toImage().pixelColor(5, 5).value(), 10);
}
