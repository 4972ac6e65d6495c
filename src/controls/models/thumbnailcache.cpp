/*
 * Turns a list of wanted items into scaled pictures on a few threads and stores them in a cache
 * that counts bytes. startDecoding() walks the list from m_nextWanted, skips items that are up to
 * date or already being decoded, and starts jobs. take() receives each result on the main thread,
 * stores and reports it, and starts further jobs. Whatever can make pictures outdated sets
 * m_nextWanted back to 0; setRoom() does just that, so new sizes are made with the next want(),
 * change or result.
 */
#include "controls/models/thumbnailcache.h"

#include "catalog/items/vextalitem.h"
#include "controls/models/itemtreemodel.h"
#include "core/base/runloop.h"

#include <QPointer>
#include <QSet>
#include <tuple>

static constexpr int toleratedWidthChange = 40;
static constexpr int mostThreads = 4;
static constexpr int jobsPerThread = 3; // enough to keep the threads busy until the main thread adds more
static constexpr double secondsBetweenTries = 3;
static constexpr int bytesPerPixel = 4, bytesPerEntry = 256;

static qsizetype costOf(const QSize &pixels)
{
    // The first factor is converted so that the product can't overflow an int. 200 x 100 pixels
    // cost 80,256 bytes, and a null picture still costs 256.
    return qsizetype(pixels.width()) * pixels.height() * bytesPerPixel + bytesPerEntry;
}

ThumbnailCache::ThumbnailCache(std::function<void(const pmrToken &)> arrived, qsizetype byteLimit)
    : m_arrived(std::move(arrived))
    , m_byteLimit(byteLimit)
    , m_pictures(byteLimit)
    , m_threads(std::make_unique<QThreadPool>())
{
    m_threads->setMaxThreadCount(std::clamp(QThread::idealThreadCount() - 1, 1, mostThreads));
}

ThumbnailCache::~ThumbnailCache()
{
    constexpr int patienceMs = 100;
    m_threads->clear();
    // The destructor of QThreadPool waits without a limit, so a pool that is still busy after this
    // time is given up instead of deleted.
    if (!m_threads->waitForDone(patienceMs))
        std::ignore = m_threads.release(); // the server with the catalog may hang
}

QImage ThumbnailCache::decode(const VextalItem &item, const QSize &room, double scale)
{
    QImage image = item.thumbnail();
    if (image.isNull())
        return image;
    // An image of 160 x 120 in a room of 100 x 100 at scale 2 gets 200 x 150 pixels. One of 40 x
    // 30 gets 80 x 60, so it isn't shown larger than 40 x 30 points. The lower limit keeps a very
    // narrow image from losing its width.
    const QSize pixels =
        image.size().scaled(room.boundedTo(image.size()) * scale, Qt::KeepAspectRatio).expandedTo({1, 1});
    image = image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    image.setDevicePixelRatio(scale);
    return image;
}

void ThumbnailCache::setRoom(const QSize &room, double scale)
{
    if (room == m_room && scale == m_scale)
        return;
    m_room = room;
    m_scale = scale;
    m_nextWanted = 0;
    // Compares with the width at the last cleanup, not with the previous one, so that small steps
    // add up: from 100 to 130 nothing is removed, but then at 145 it is.
    if (std::abs(room.width() - m_filledForWidth) > toleratedWidthChange) {
        m_filledForWidth = room.width();
        keepOnlyWanted();
    }
}

void ThumbnailCache::keepOnlyWanted()
{
    QSet<pmrToken> wanted;
    for (const ItemRef &item : std::as_const(m_wanted))
        wanted.insert(identityOf(*item));
    for (const pmrToken &item : m_pictures.keys()) {
        if (!wanted.contains(item))
            m_pictures.remove(item);
    }
}

std::optional<QPixmap> ThumbnailCache::picture(const pmrToken &item)
{
    const Picture *picture = m_pictures.object(item);
    return picture ? std::optional(picture->pixmap) : std::nullopt;
}

bool ThumbnailCache::isUpToDate(const pmrToken &item) const
{
    const Picture *picture = m_pictures.object(item);
    if (!picture || picture->isOutdated)
        return false;
    // If a picture fills its room in one direction, it still has the right size, even if the room has changed
    // in the other direction.
    const QPixmap &pixmap = picture->pixmap;
    const QSize spare = m_room * m_scale - pixmap.size();
    // 0 means that the picture fills its room in one direction, and a negative number that it is
    // too large. A null picture counts as up to date, or else it would be tried again without a
    // pause.
    const int least = std::min(spare.width(), spare.height());
    return pixmap.isNull()
        || (pixmap.devicePixelRatio() == m_scale && (least == 0 || (least > 0 && picture->isWhole)));
}

void ThumbnailCache::want(ItemList items)
{
    m_wanted = std::move(items);
    m_nextWanted = 0;
    for (const ItemRef &item : std::as_const(m_wanted))
        m_pictures.object(identityOf(*item)); // counts as a use, so that others are removed first
    // Raises the limit if the wanted pictures need more: 1000 pictures of 200 x 200 pixels need
    // about 160 MB.
    m_pictures.setMaxCost(std::max(m_byteLimit, m_wanted.size() * costOf(m_room * m_scale)));
    startDecoding();
}

void ThumbnailCache::startDecoding()
{
    while (!m_room.isEmpty() && m_nextWanted < m_wanted.size()
        && m_running < jobsPerThread * m_threads->maxThreadCount()) {
        const ItemRef &item = m_wanted.at(m_nextWanted++);
        const pmrToken token = identityOf(*item);
        if (m_jobs.contains(token) || isUpToDate(token))
            continue;
        ++m_running;
        m_jobs.insert(token, ++m_lastJob);
        // Passes a copy without the children and the parent, because these belong to the main thread.
        m_threads->start([self = QPointer(this), token, item = item->copyWithParent({}), job = m_lastJob,
                             room = m_room, scale = m_scale] {
            // The image is decoded while this lambda is created, so still on the thread of the
            // pool. Its body runs on the main thread, where the cache can't be deleted between the
            // check and the call.
            const auto take = [=, image = decode(*item, room, scale)] {
                if (self)
                    self->take(token, job, room * scale, image);
            };
            RunLoop::onMain(take, false);
        });
    }
}

void ThumbnailCache::take(const pmrToken &item, quint64 job, const QSize &roomPixels, QImage image)
{
    // Comes before the check, because a job whose result is dropped has taken up a place too.
    --m_running;
    // Job numbers start at 1, so the 0 for a missing entry doesn't match. An older job for the
    // same item has another number.
    if (m_jobs.value(item) == job) {
        m_jobs.remove(item);
        if (image.isNull())
            RunLoop::after(secondsBetweenTries, this, [this, item] { itemChanged(item); });
        // The cost and isWhole must be calculated before the image is moved away.
        const qsizetype cost = costOf(image.size());
        const bool isWhole = image.width() < roomPixels.width() && image.height() < roomPixels.height();
        m_pictures.insert(item, new Picture{QPixmap::fromImage(std::move(image)), isWhole}, cost);
        if (!isUpToDate(item)) // the room has changed since then
            m_nextWanted = 0;
        m_arrived(item);
    }
    startDecoding();
}

void ThumbnailCache::itemChanged(const pmrToken &item)
{
    // Lets a new job start for this item even if the old one is still running with the old
    // content.
    m_jobs.remove(item);
    if (Picture *picture = m_pictures.object(item))
        picture->isOutdated = true;
    m_nextWanted = 0;
    startDecoding();
}

void ThumbnailCache::allItemsChanged()
{
    keepOnlyWanted();
    m_jobs.clear();
    for (const pmrToken &item : m_pictures.keys())
        m_pictures.object(item)->isOutdated = true;
    m_nextWanted = 0;
    startDecoding();
}

void ThumbnailCache::clear()
{
    m_wanted.clear();
    m_jobs.clear();
    m_pictures.clear();
}
