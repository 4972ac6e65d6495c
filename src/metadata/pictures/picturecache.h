#pragma once

#include "catalog/items/itemref.h"
#include "metadata/client/helperpicture.h"

#include <QList>
#include <QObject>
#include <memory>

// The pictures of items through which people go one by one, such as in the viewer and in a slide show. They
// are decoded ahead on other threads, each with its own Glintwick, in sRGB and no larger than the screen.
// A file that is away or cannot be decoded is stood in for by the thumbnail in its catalogue.
//
//     PictureCache pictures(screen->size() * screen->devicePixelRatio());
//     pictures.arrived = [this](const ItemRef &item) { ... };
//     pictures.want({shown, next, afterThat});
//     if (const PictureCache::Picture *picture = pictures.find(*shown)) ...
//
// Main thread only, where nothing waits: neither for a decoder nor for a slow volume, also when it ends.
class PictureCache : public QObject {
public:
    struct Picture : FilePicture { // null: neither the file nor the catalogue has one
        bool isThumbnail = false; // fileSize is what the catalogue knows of the file, if it does
    };

    explicit PictureCache(const QSize &largest); // in pixels of the screen
    ~PictureCache() override;

    std::function<void(const ItemRef &item)> arrived; // a picture that is wanted, also a newer one

    void setLargest(const QSize &largest); // forgets those of another size
    // The picture to be shown, and then those that come next, up to limit(). Takes the place of what was
    // wanted before.
    void want(const ItemList &items);
    const Picture *find(const VextalItem &item) const; // null: not yet. Valid until the next call
    qsizetype limit() const; // the most pictures that are held
    void clear();

    static bool showsFile(const VextalItem &item); // its file is there, and of a kind that is decoded

private:
    struct Record {
        ItemRef item;
        quint64 number = 0; // an answer to another one is dropped
        bool isToBeLoaded = true;
        std::optional<Picture> picture = {}; // an outdated one serves until the new one is there
    };
    class Workers;

    void observeModel();
    void forgetCatalog(quint32 catalog);
    void loadAgain(const std::function<bool(const Record &)> &isOutdated);
    void take(quint64 number, const Picture &picture);

    QSize m_largest;
    ItemList m_wanted;
    QList<Record> m_records; // those wanted last come first
    quint64 m_lastNumber = 0;
    std::shared_ptr<Workers> m_workers;
};
