/*
 * Chooses a thumbnail or an icon for each item and draws it. While the view paints, pictureOf()
 * looks into m_thumbnails and schedules one request for what is visible or near. The cache reports
 * back through redrawItem(), and the repaint calls pictureOf() again. pictureNow() decodes at once
 * instead.
 */
#include "controls/iconview/itempictures.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/iconview/iconcellpainter.h"
#include "controls/look/appearance.h"
#include "controls/look/itemicons.h"
#include "controls/look/itempainting.h"
#include "controls/models/itemtreemodel.h"
#include "core/base/runloop.h"
#include "core/preferences/pref.h"

#include <QPainter>

static const Pref<bool> skipThumbnailCache{"skipIconViewThumbnailCache", false};

ItemPictures::ItemPictures(View view)
    : m_view(std::move(view))
    , m_thumbnails([this](const pmrToken &item) { redrawItem(item); })
{
    skipThumbnailCache.follow(this, [this](bool skips) { m_skipsCache = skips; });
}

static ItemPictures::Picture iconIn(const VextalItem &item, const QSize &room, double scale)
{
    constexpr double iconShare = 0.9; // share of the room; larger icons would draw attention from the photos
    constexpr int largestIcon = 192;
    // A room of 100 by 80 gives an icon of 72; one of 300 by 300 would give 270 and is held at
    // 192.
    const int side = std::min(int(std::min(room.width(), room.height()) * iconShare), largestIcon);
    return {iconForItem(item).pixmap(QSize(side, side), scale), false};
}

ItemPictures::Picture ItemPictures::pictureNow(const VextalItem &item, const QSize &room, double scale)
{
    if (item.hasPossiblePhotoThumbnail()) {
        if (const QImage thumbnail = ThumbnailCache::decode(item, room, scale); !thumbnail.isNull())
            return {QPixmap::fromImage(thumbnail), true};
    }
    return iconIn(item, room, scale);
}

ItemPictures::Picture ItemPictures::pictureOf(const VextalItem &item, const QSize &room, double scale)
{
    if (!item.hasPossiblePhotoThumbnail())
        return iconIn(item, room, scale);
    if (m_skipsCache)
        return pictureNow(item, room, scale);
    m_thumbnails.setRoom(room, scale);
    wantThumbnailsSoon();
    // No value means not ready yet, and gives an empty picture that draw() skips. A null pixmap
    // means that there is no thumbnail, so the icon is used.
    const std::optional<QPixmap> thumbnail = m_thumbnails.picture(identityOf(item));
    // Draws nothing until the thumbnail is ready, because an icon that is replaced a moment later would
    // flicker.
    return thumbnail && thumbnail->isNull() ? iconIn(item, room, scale)
                                            : Picture{thumbnail.value_or(QPixmap()), true};
}

void ItemPictures::draw(QPainter &painter, const QRect &room, const Picture &picture, double scale)
{
    if (picture.pixmap.isNull())
        return;
    const QRectF rect = pictureRectIn(room, picture.pixmap, scale);
    painter.save();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(rect, picture.pixmap, picture.pixmap.rect());
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setPen(withAlpha(KVAppearance::singleton().textColor(), 0.15));
    // The outline runs one pixel outside the photo and covers none of it: for a photo from 0 to 9,
    // it is drawn at -1 and 10.
    if (picture.isPhoto)
        painter.drawRect(rect.toRect().adjusted(-1, -1, 0, 0));
    painter.restore();
}

void ItemPictures::wantThumbnailsSoon()
{
    // Painting asks once per item; the flag merges these calls into one request.
    if (!std::exchange(m_willWantThumbnails, true))
        RunLoop::after(
            0, this, [this] { wantThumbnails(); }, RunLoop::During::Always);
}

// Requests the visible thumbnails, then as many after and before them, so that they are ready when people
// scroll.
void ItemPictures::wantThumbnails()
{
    m_willWantThumbnails = false;
    const auto [first, end] = m_view.visibleItems();
    const int page = end - first;
    const ManyItemReads reads;
    ItemList wanted;
    const auto want = [&](int index) {
        if (const ItemRef item = m_view.itemAt(index); item && item->hasPossiblePhotoThumbnail())
            wanted << item;
    };
    // For the range 10 to 13, this wants 10, 11, 12, then 13, 9, 14, 8, 15, 7. Places beyond
    // either end have no item and are skipped.
    for (int index = first; index < end; ++index)
        want(index);
    for (int distance = 0; distance < page; ++distance) {
        want(end + distance);
        want(first - 1 - distance);
    }
    m_thumbnails.want(std::move(wanted));
}

void ItemPictures::redrawItem(const pmrToken &item)
{
    // Doesn't stop at the first match, because several shown items can share one identity.
    for (auto [index, end] = m_view.visibleItems(); index < end; ++index) {
        if (const ItemRef shown = m_view.itemAt(index); shown && identityOf(*shown) == item)
            m_view.redraw(index);
    }
}
