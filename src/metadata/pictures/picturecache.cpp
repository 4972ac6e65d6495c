/*
 * Keeps a small set of decoded pictures around the item on the screen. `want` sorts the records on
 * the main thread and passes a list of numbered wishes to the workers; a thread picks one, loads
 * the file or else the thumbnail, and posts the result back to `take`. The number ties a result to
 * its request, so a result is dropped when its record has gone or has been given a newer number.
 * m_mutex guards the wishes and the workers' progress, while the records are used on the main
 * thread only.
 */
#include "metadata/pictures/picturecache.h"

#include "catalog/items/vextalitem.h"
#include "catalog/media/filekinds.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/formats/jpegdata.h"

#include <QElapsedTimer>
#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

// The cache and its threads share this object. It outlives the cache, so that nobody has to wait for a thread
// that a slow volume blocks.
class PictureCache::Workers : public std::enable_shared_from_this<Workers> {
public:
    struct Wish {
        quint64 number = 0;
        ItemRef item;
        bool isShown = false; // people are looking at this one, so load it first
    };

    explicit Workers(PictureCache *asker)
        : m_asker(asker)
    {
    }

    void want(std::vector<Wish> wishes, const QSize &largest)
    {
        const std::lock_guard lock(m_mutex);
        m_largest = largest;
        m_wishes = std::move(wishes);
        // Numbers that aren't wanted now are forgotten, so a record that returns with the same
        // number is loaded again.
        std::erase_if(m_begun, [this](quint64 number) { return !isAmongWishes(number); });
        if (m_isStarted || m_wishes.empty())
            return m_news.notify_all();
        m_isStarted = true;
        constexpr int readingAhead = 2; // plus one thread for the picture on the screen
        // Thread 0 takes only the shown picture, so reading ahead can't keep it waiting. Threads 1
        // and 2 take any wish. Each holds a shared pointer, which keeps this object alive after
        // the cache has gone.
        for (int thread = 0; thread <= readingAhead; ++thread)
            std::thread([self = shared_from_this(), thread] { self->run(thread > 0); }).detach();
    }

    void end()
    {
        m_asker = nullptr;
        const std::lock_guard lock(m_mutex);
        m_isEnded = true;
        m_wishes.clear();
        m_news.notify_all();
    }

private:
    void run(bool readsAhead)
    {
        std::unique_lock lock(m_mutex);
        for (;;) {
            const Wish *wish = nullptr;
            // nextWish() returns a pointer into m_wishes, which is valid only while the mutex is
            // locked, so the values are copied before unlocking.
            m_news.wait(lock, [&] { return m_isEnded || (wish = nextWish(readsAhead)); });
            if (m_isEnded)
                return;
            const quint64 number = wish->number;
            ItemRef item = wish->item;
            const QSize largest = m_largest;
            // Marked before unlocking, or another thread could pick the same wish.
            m_begun.insert(number);
            lock.unlock();
            const Picture picture = load(*item, largest, number);
            item.reset();
            RunLoop::onMain(
                [self = shared_from_this(), number, picture] {
                    if (self->m_asker)
                        self->m_asker->take(number, picture);
                },
                false);
            lock.lock();
        }
    }

    const Wish *nextWish(bool readsAhead) const
    {
        for (const Wish &wish : m_wishes) {
            if ((readsAhead || wish.isShown) && !m_begun.contains(wish.number))
                return &wish;
        }
        return nullptr;
    }

    Picture load(const VextalItem &item, const QSize &largest, quint64 number)
    {
        // Canceling ends the helper, and starting another one takes longer than decoding most pictures. So
        // don't cancel in the first second.
        constexpr qint64 patience = 1000; // milliseconds
        QElapsedTimer timer;
        timer.start();
        // If the wish goes away after 0.3 seconds, loading continues; a check after 1.2 seconds
        // stops it.
        const auto isWanted = [&] { return !timer.hasExpired(patience) || isStillWanted(number); };

        Picture picture;
        if (const QString path = showsFile(item) ? item.POSIXPathIfOnline() : QString(); !path.isNull())
            static_cast<FilePicture &>(picture) = loadImageFromURL(path, largest, isWanted);
        // A canceled load also leaves a null image, so this asks again before fetching a thumbnail
        // nobody needs.
        if (picture.image.isNull() && isStillWanted(number)) {
            picture.isThumbnail = true;
            picture.image = item.thumbnail();
            picture.fileSize = QSize(int(item.mediaWidth()), int(item.mediaHeight()));
        }
        picture.image = inSRgb(picture.image);
        if (picture.image.hasAlphaChannel())
            picture.image.convertTo(QImage::Format_ARGB32_Premultiplied); // the fastest format to paint
        return picture;
    }

    bool isStillWanted(quint64 number)
    {
        const std::lock_guard lock(m_mutex);
        return isAmongWishes(number);
    }

    bool isAmongWishes(quint64 number) const
    {
        return std::ranges::any_of(m_wishes, [number](const Wish &wish) { return wish.number == number; });
    }

    PictureCache *m_asker; // main thread only; null after the cache has been deleted

    std::mutex m_mutex; // protects all members below
    std::condition_variable m_news;
    std::vector<Wish> m_wishes;
    std::set<quint64> m_begun; // numbers of wishes that are in progress or done
    QSize m_largest;
    bool m_isStarted = false;
    bool m_isEnded = false;
};

PictureCache::PictureCache(const QSize &largest)
    : m_largest(largest)
    , m_workers(std::make_shared<Workers>(this))
{
    observeModel();
}

PictureCache::~PictureCache()
{
    m_workers->end();
}

void PictureCache::observeModel()
{
    Notifications &center = Notifications::center();
    center.observe(Notify::MetadataChanged, this, [this](const pmrToken &changed) {
        loadAgain([changed](const Record &record) {
            return sameToken(record.item->realToken(), changed) || sameToken(record.item->token(), changed);
        });
    });
    center.observe(Notify::MountsChanged, this, [this] {
        // A file that was offline may be readable now, so only records that fell back to a
        // thumbnail are loaded again.
        loadAgain([](const Record &record) { return record.picture && record.picture->isThumbnail; });
    });
    center.observe(Notify::CatalogFileReturned, this, [this](const pmrToken &catalog) {
        loadAgain([catalog](const Record &record) {
            return record.picture && record.picture->image.isNull()
                && record.item->catalogID() == catalog.catID;
        });
    });
    // Loading another database changes the items' IDs.
    center.observe(Notify::DatabaseWillLoad, this, [this] { clear(); });
    for (const auto &name : {Notify::CatalogWillUpdate, Notify::CatalogUpdated})
        center.observe(name, this, [this](const pmrToken &catalog) { forgetCatalog(catalog.catID); });
}

bool PictureCache::showsFile(const VextalItem &item)
{
    const quint32 kinds = fileKinds(item.fileName());
    return kinds & (FileKind::Decoded | FileKind::Photoshop) && !item.itemIsFolder()
        && !item.fileIsInsideArchive() && (item.isLooseFile() || item.isOnlineNow());
}

qsizetype PictureCache::limit() const
{
    constexpr qint64 mostBytes = 400'000'000, bytesOfPixel = 4;
    constexpr qint64 fewest = 2, most = 40;
    // The minimum of 1 prevents a division by zero for an empty size. For 2560 by 1600 pixels, a
    // picture takes 16,384,000 bytes, so 24 fit; for 800 by 600 it would be 208, which is cut to
    // 40.
    const qint64 bytes = std::max(qint64(1), qint64(m_largest.width()) * m_largest.height() * bytesOfPixel);
    return std::clamp(mostBytes / bytes, fewest, most);
}

void PictureCache::setLargest(const QSize &largest)
{
    if (std::exchange(m_largest, largest) != largest)
        clear();
}

void PictureCache::want(const ItemList &items)
{
    m_wanted = items.first(std::min(items.size(), limit()));
    QList<Record> records;
    std::vector<Workers::Wish> wishes;
    for (const ItemRef &item : m_wanted) {
        // After {A, B, C}, a call with {B, C, D} moves the records of B and C with their pictures
        // and numbers and gives D a new number. Only the first record in the list is marked as
        // shown.
        const auto known = std::ranges::find_if(
            m_records, [&](const Record &record) { return record.item->sameItem(*item); });
        if (known != m_records.end()) {
            records.append(*known);
            m_records.erase(known);
        } else {
            records.append({item, ++m_lastNumber});
        }
        if (records.last().isToBeLoaded)
            wishes.push_back({records.last().number, item, records.size() == 1});
    }
    // What is left of the old records fills the room up to limit(). Those without a picture are
    // dropped, and take() then ignores their results.
    for (const Record &record : std::as_const(m_records)) {
        if (record.picture && records.size() < limit())
            records.append(record);
    }
    m_records = records;
    m_workers->want(std::move(wishes), m_largest);
}

const PictureCache::Picture *PictureCache::find(const VextalItem &item) const
{
    const auto found =
        std::ranges::find_if(m_records, [&](const Record &record) { return record.item->sameItem(item); });
    return found != m_records.end() && found->picture ? &*found->picture : nullptr;
}

void PictureCache::clear()
{
    // Emptied first, because want() would keep old pictures as long as there is room.
    m_records.clear();
    want({});
}

void PictureCache::forgetCatalog(quint32 catalog)
{
    const auto isInside = [catalog](const ItemRef &item) { return item->catalogID() == catalog; };
    m_records.removeIf([&](const Record &record) { return isInside(record.item); });
    m_wanted.removeIf(isInside);
    // A copy, because want() takes a reference and assigns to m_wanted.
    want(ItemList(m_wanted));
}

void PictureCache::loadAgain(const std::function<bool(const Record &)> &isOutdated)
{
    for (Record &record : m_records) {
        if (isOutdated(record)) {
            // A new number makes take() ignore a load that began before the change, and lets a
            // thread begin another, since m_begun doesn't contain it. Records that aren't wanted
            // are marked, too, and loaded when they are wanted again.
            record.isToBeLoaded = true;
            record.number = ++m_lastNumber;
        }
    }
    want(ItemList(m_wanted));
}

void PictureCache::take(quint64 number, const Picture &picture)
{
    const auto record = std::ranges::find(m_records, number, &Record::number);
    if (record == m_records.end())
        return;
    record->picture = picture;
    record->isToBeLoaded = false;
    // Copied because `arrived` may call want(), which replaces m_records and makes `record`
    // invalid.
    const ItemRef item = record->item;
    if (arrived)
        arrived(item);
}
