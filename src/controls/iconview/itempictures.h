#pragma once

#include "controls/iconview/icongridlayout.h"
#include "controls/iconview/iconviewprotocols.h"
#include "controls/models/thumbnailcache.h"

// The pictures of the items in a view, to be asked for while it paints: thumbnails, which are decoded on
// other threads for the items that are or will soon be in sight, and the icons of all others.
class ItemPictures : public QObject {
public:
    using Picture = MVXIconViewDataSourceProtocol::Picture;

    struct View {
        std::function<ItemRef(int index)> itemAt; // null when there is none
        std::function<IndexRange()> visibleItems;
        std::function<void(int index)> redraw;
    };

    explicit ItemPictures(View view);

    Picture pictureOf(const VextalItem &item, const QSize &room, double scale);
    static Picture pictureNow(const VextalItem &item, const QSize &room, double scale); // for paper
    // In the middle of its room, with a hairline that parts a white photo from a white ground.
    static void draw(QPainter &painter, const QRect &room, const Picture &picture, double scale);

    void itemChanged(const pmrToken &item) { m_thumbnails.itemChanged(item); }
    void allItemsChanged() { m_thumbnails.allItemsChanged(); }
    void clear() { m_thumbnails.clear(); }

private:
    void redrawItem(const pmrToken &item);
    void wantThumbnailsSoon();
    void wantThumbnails();

    const View m_view;
    ThumbnailCache m_thumbnails;
    bool m_willWantThumbnails = false;
    bool m_skipsCache = false;
};
