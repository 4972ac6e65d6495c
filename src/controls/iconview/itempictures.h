#pragma once

#include "controls/iconview/icongridlayout.h"
#include "controls/iconview/iconviewprotocols.h"
#include "controls/models/thumbnailcache.h"

// Supplies the pictures of a view's items while it paints. Thumbnails are decoded on other threads for items
// that are visible or soon will be. All other items get their icons.
class ItemPictures : public QObject {
public:
    using Picture = MVXIconViewDataSourceProtocol::Picture;

    struct View {
        std::function<ItemRef(int index)> itemAt; // null if there is no item
        std::function<IndexRange()> visibleItems;
        std::function<void(int index)> redraw;
    };

    explicit ItemPictures(View view);

    Picture pictureOf(const VextalItem &item, const QSize &room, double scale);
    static Picture pictureNow(const VextalItem &item, const QSize &room, double scale); // for printing
    // Draws the picture in the center, with a hairline that separates white photos from a white background.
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
