/*
 * Prepares the items of a slideshow. slidesOf() replaces albums and other containers with their
 * contents, tests in parallel which items can be shown, and then drops repeated photos one by one
 * in the original order. sortSlides() rearranges the result by an index into slideOrders(), so
 * both must use the same list.
 */
#include "mediatools/slideshow/slides.h"

#include "catalog/items/containers.h"
#include "catalog/items/itemsorting.h"
#include "catalog/media/filekinds.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"
#include "mediatools/slideshow/slideshow.texts.h"

#include <QSet>
#include <algorithm>
#include <random>

bool canFullPreview(const VextalItem &item)
{
    if (isContainer(item) || item.fileIsInsideArchive() || !fteIsCGImageRefSuffix(item.fileName()))
        return false;
    return item.isLooseFile() || item.hasPhotoThumbnail() || item.isOnlineNow();
}

ItemList slidesOf(const ItemList &chosen)
{
    ItemList all;
    for (const ItemRef &item : chosen)
        all += item->isAlbum() ? contentsOf(*item) : isContainer(*item) ? item->allFiles() : ItemList{item};
    // Bytes rather than bool, because std::vector<bool> packs several elements into one byte, and
    // threads writing neighboring ones would interfere.
    std::vector<quint8> isSlide(size_t(all.size()));
    runInStretches(isSlide.size(), [&](size_t, size_t begin, size_t end) {
        const ManyItemReads reads;
        for (size_t place = begin; place < end; ++place)
            isSlide[place] = canFullPreview(*all.at(qsizetype(place)));
    });
    ItemList slides;
    QSet<pmrToken> known;
    for (size_t place = 0; place < isSlide.size(); ++place) {
        const ItemRef &slide = all.at(qsizetype(place));
        const pmrToken token = slide->realToken(); // null for files that aren't in any catalog
        if (!isSlide[place] || known.contains(token))
            continue;
        slides.append(slide);
        // A null token is never remembered; otherwise, only the first file outside the catalogs
        // would be shown.
        if (!token.isNull())
            known.insert(token);
    }
    return slides;
}

std::span<const ItemOrder> slideOrders()
{
    static const auto orders = [] {
        std::vector<ItemOrder> all(itemOrders().begin(), itemOrders().end());
        // These two have no getter, which is how sortSlides() tells them from the orders that sort
        // by a value.
        all.insert(all.end(), {{}, {Text::OrderAsChosen}, {Text::OrderAtRandom}});
        return all;
    }();
    return orders;
}

void sortSlides(ItemList &slides, int order)
{
    const ItemOrder &wanted = slideOrders()[size_t(order)];
    // The order as chosen matches neither case, so the slides stay as they are.
    if (wanted.getter)
        sortItems(slides, {{wanted.getter}});
    else if (wanted.title == Text::OrderAtRandom)
        std::shuffle(slides.begin(), slides.end(), std::mt19937(std::random_device()()));
}
