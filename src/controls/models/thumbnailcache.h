#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QCache>
#include <QPixmap>
#include <QThreadPool>
#include <functional>
#include <optional>

// The thumbnails of a view, scaled to the very pixels that they cover on the screen. They are read and
// decoded on other threads, in the order in which the view wants them; those not used for longest go when the
// memory is used up. Items are known by identityOf(). Ask on the main thread.
class ThumbnailCache : public QObject {
public:
    static constexpr qsizetype defaultByteLimit = 64 << 20;

    // What is wanted at one time is always held, whatever the limit.
    explicit ThumbnailCache(
        std::function<void(const pmrToken &)> arrived, qsizetype byteLimit = defaultByteLimit);
    ~ThumbnailCache() override;

    static QImage decode(const VextalItem &item, const QSize &room, double scale); // here and now

    // The room of one picture in points, and the pixels to a point. Pictures made for another room serve
    // until better ones have arrived; beyond a difference of 40 points, only those that are wanted.
    void setRoom(const QSize &room, double scale);
    // Empty while it has not arrived; a null picture for a thumbnail that cannot be read.
    std::optional<QPixmap> picture(const pmrToken &item);
    bool isUpToDate(const pmrToken &item) const;
    void want(ItemList items); // the most urgent first; replaces what was wanted before

    void itemChanged(const pmrToken &item); // its picture is made again; the old one serves meanwhile
    void allItemsChanged();
    void clear();
    qsizetype bytes() const { return m_pictures.totalCost(); }

private:
    struct Picture {
        QPixmap pixmap;
        bool isWhole; // smaller than the room it was made for, and not enlarged
        bool isOutdated = false;
    };

    void keepOnlyWanted();
    void startDecoding();
    void take(const pmrToken &item, quint64 job, const QSize &roomPixels, QImage image);

    const std::function<void(const pmrToken &)> m_arrived;
    const qsizetype m_byteLimit;
    QCache<pmrToken, Picture> m_pictures;
    QSize m_room;
    double m_scale = 1;
    int m_filledForWidth = 0;

    ItemList m_wanted;
    qsizetype m_nextWanted = 0;
    QHash<pmrToken, quint64> m_jobs; // what a job brings that is not listed any more is dropped
    quint64 m_lastJob = 0;
    int m_running = 0;
    QThreadPool m_threads;
};
