#pragma once

#include "catalog/items/itemref.h"
#include "metadata/client/helperpicture.h"

#include <QList>
#include <QObject>
#include <memory>

// Loads pictures ahead while people go through items one by one, as in the viewer and in slide shows. Other
// threads decode them, each with its own Glintwick, in sRGB and no larger than the screen. If a file is
// offline or cannot be decoded, the thumbnail from its catalog is used instead.
//
//     PictureCache pictures(screen->size() * screen->devicePixelRatio());
//     pictures.arrived = [this](const ItemRef &item) { ... };
//     pictures.want({shown, next, afterThat});
//     if (const PictureCache::Picture *picture = pictures.find(*shown)) ...
//
// Use it on the main thread only. No function waits for a decoder or a slow volume, not even the destructor.
class PictureCache : public QObject {
public:
    struct Picture : FilePicture { // null if neither the file nor the catalog has a picture
        bool isThumbnail = false; // fileSize is then the size stored in the catalog, if any
    };

    explicit PictureCache(const QSize &largest); // in physical pixels
    ~PictureCache() override;

    // Called when a wanted picture has been loaded or reloaded.
    std::function<void(const ItemRef &item)> arrived;

    void setLargest(const QSize &largest); // drops pictures of another size
    // The item to show now, then those that come next, up to limit(). Replaces the previous list.
    void want(const ItemList &items);
    // Null if it isn't loaded yet; valid until the next call.
    const Picture *find(const VextalItem &item) const;
    qsizetype limit() const; // maximum number of pictures in memory
    void clear();

    static bool showsFile(const VextalItem &item); // the file is available and can be decoded

private:
    struct Record {
        ItemRef item;
        quint64 number = 0; // results with another number are dropped
        bool isToBeLoaded = true;
        std::optional<Picture> picture = {}; // an outdated picture is used until the new one arrives
    };
    class Workers;

    void observeModel();
    void forgetCatalog(quint32 catalog);
    void loadAgain(const std::function<bool(const Record &)> &isOutdated);
    void take(quint64 number, const Picture &picture);

    QSize m_largest;
    ItemList m_wanted;
    QList<Record> m_records; // most recently wanted first
    quint64 m_lastNumber = 0;
    std::shared_ptr<Workers> m_workers;
};
