#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemeditor.h"
#include "core/feedback/progress.h"

#include <QImage>
#include <optional>

struct FoundPart;

// Analyzes the stored pictures of many items on all cores. Results belong to the version of the catalog that
// the pictures came from: if the catalog is updated, deleted or reloaded meanwhile, they are dropped.

// The picture that is being analyzed, with the item it belongs to.
class WalkedPicture {
public:
    explicit WalkedPicture(const ItemReader &item)
        : m_item(item)
    {
    }

    const ItemReader &item() const { return m_item; } // as it was when the walk opened the catalog
    const QByteArray &data(); // read on the first call; empty if that fails
    const QImage &image(); // null if the picture is damaged
    bool wasRead() const { return m_data.has_value(); }

private:
    const ItemReader &m_item;
    std::optional<QByteArray> m_data;
    std::optional<QImage> m_image;
};

// The result of analyzing a picture.
struct PictureNews {
    bool isHit = false;
    float similarity = 0; // for hits in a search by similarity
    // Saves the results in the catalog and returns a result code. Not called if the catalog is locked or
    // being updated. Not set if there is nothing new to save.
    std::function<int(ItemEditor &)> store = {};
};

struct PictureTask {
    std::function<PictureNews(WalkedPicture &)> look; // called on many threads at once
    // Called on the main thread with a few hits from one catalog at a time.
    std::function<void(FoundPart &&)> found = {};
    int threads = 0; // 0 for one per core
};

// Where to look: all files in a catalog that have a picture, or only some of them.
struct PictureSource {
    explicit PictureSource(const CatalogRef &catalog); // the whole catalog
    PictureSource(const CatalogSnapshot &snapshot, std::vector<quint32> items);

    quint64 count() const; // of items to check

    CatalogRef catalog;
    UpdateMark version; // the version of the catalog that `items` refers to
    std::optional<std::vector<quint32>> items; // if not set, all items
};

// Returns after all pictures are analyzed and the results are saved, so call it from runJob() or on a worker
// thread. Pause and Stop take effect after the current pictures. Returns Result::Cancelled if stopped, and
// keeps the results so far. Skips catalogs that can't be loaded and returns the error of the last one.
int walkPictures(const std::vector<PictureSource> &sources, const PictureTask &task, Progress &progress);

// Does the same for whole catalogs and shows the progress panel. Call this on the main thread.
int searchPictures(const QList<quint32> &catalogs, const ProgressLook &look, const PictureTask &task);
// Does the same, clears the found items, and shows the hits there. Ignores `task.found`. Stops a running
// search first; if called from an event handler of that search's window, starts only after the handler has
// returned.
void findPictures(const QList<quint32> &catalogs, const ProgressLook &look, PictureTask task);
