#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemeditor.h"
#include "core/feedback/progress.h"

#include <QImage>
#include <optional>

struct FoundPart;

// Looks at the stored pictures of many items, on all cores. What this computer has seen in a picture belongs
// to the version of the catalogue from which it was read: after an update, a deletion or a reload it is
// dropped.

// A picture that the walk has come to.
class WalkedPicture {
public:
    explicit WalkedPicture(const ItemReader &item)
        : m_item(item)
    {
    }

    const ItemReader &item() const { return m_item; } // as it was when the catalogue was opened
    quint32 catalog() const { return m_item.snapshot().block().mCatID; }
    const QByteArray &data(); // read at the first question; empty when that fails
    const QImage &image(); // null when it is damaged
    bool wasRead() const { return m_data.has_value(); }

private:
    const ItemReader &m_item;
    std::optional<QByteArray> m_data;
    std::optional<QImage> m_image;
};

// What comes of a look at a picture.
struct PictureNews {
    bool isHit = false;
    float similarity = 0; // of a hit, for a search by likeness
    // Keeps in the catalogue what was seen, and answers a result code. Not called when the catalogue is
    // locked or being updated. None: it is known already.
    std::function<int(ItemEditor &)> store = {};
};

struct PictureTask {
    std::function<PictureNews(WalkedPicture &)> look; // called on many threads at once
    std::function<void(FoundPart &&)> found = {}; // on the main thread: hits of one catalogue, some at a time
    int threads = 0; // 0: one for each core
};

// Where to look: all files of a catalogue that have a picture, or only some.
struct PictureSource {
    explicit PictureSource(const CatalogRef &catalog); // all
    PictureSource(const CatalogSnapshot &snapshot, std::vector<quint32> items);

    quint64 count() const; // of items to pass

    CatalogRef catalog;
    UpdateMark version; // that the items belong to
    std::optional<std::vector<quint32>> items; // none: all
};

// Returns when all is seen and stored: call it from runJob(), or on a thread of its own. Pause and Stop of
// the progress reach every thread within one picture. Result::Cancelled: stopped; what was seen by then is
// kept. Catalogues that cannot be loaded are passed over, and the last one's result is answered.
int walkPictures(const std::vector<PictureSource> &sources, const PictureTask &task, Progress &progress);

// The same for whole catalogues, behind the panel. Main thread.
int searchPictures(const QList<quint32> &catalogs, const ProgressLook &look, const PictureTask &task);
// And with the hits in the emptied list of found items, whatever `found` says. A search that runs is stopped
// first; called while one of its windows handles events, this one begins when that is over.
void findPictures(const QList<quint32> &catalogs, const ProgressLook &look, PictureTask task);
