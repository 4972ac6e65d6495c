#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QCache>
#include <QPixmap>
#include <QThreadPool>
#include <functional>
#include <memory>
#include <optional>

// The thumbnails of a view, scaled to the exact size in pixels that they have on the screen. Other threads
// read and decode them in the order in which the view wants them. If the memory limit is reached, those that
// haven't been used for the longest time are removed. Items are identified by identityOf(). Main thread only.
class ThumbnailCache : public QObject {
public:
    static constexpr qsizetype defaultByteLimit = 64 << 20;

    // Thumbnails that are wanted now are always kept, whatever the limit.
    explicit ThumbnailCache(
        std::function<void(const pmrToken &)> arrived, qsizetype byteLimit = defaultByteLimit);
    ~ThumbnailCache() override;

    // Decodes it immediately, on the calling thread.
    static QImage decode(const VextalItem &item, const QSize &room, double scale);

    // The room for one picture in points, and the number of pixels per point. Pictures of another size are
    // shown until new ones are ready. If the width changes by more than 40 points, only the wanted pictures
    // are kept.
    void setRoom(const QSize &room, double scale);
    // Empty if it isn't ready yet; a null picture if the thumbnail can't be read. Those are tried again every
    // few seconds, because the server that holds the catalog may come back.
    std::optional<QPixmap> picture(const pmrToken &item);
    bool isUpToDate(const pmrToken &item) const;
    void want(ItemList items); // most urgent first; replaces the previous list

    void itemChanged(const pmrToken &item); // makes its picture again and shows the old one until then
    void allItemsChanged();
    void clear();
    qsizetype bytes() const { return m_pictures.totalCost(); }

private:
    struct Picture {
        QPixmap pixmap;
        bool isWhole; // true if the picture is smaller than its room, so it was not reduced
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
    QHash<pmrToken, quint64> m_jobs; // results of jobs that are no longer in this list are dropped
    quint64 m_lastJob = 0;
    int m_running = 0;
    std::unique_ptr<QThreadPool> m_threads;
};
