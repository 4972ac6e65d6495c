#include "mediatools/slideshow/slides.h"

#include "catalog/items/containers.h"
#include "catalog/items/itemsorting.h"
#include "catalog/media/filekinds.h"
#include "catalog/storage/snapshot.h"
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
    const ManyItemReads reads;
    ItemList slides;
    QSet<pmrToken> known;
    for (const ItemRef &item : chosen) {
        const ItemList inside = item->isAlbum() ? item->subNodes()
            : isContainer(*item)                ? item->allFiles()
                                                : ItemList{item};
        for (const ItemRef &slide : inside) {
            const pmrToken token = slide->realToken(); // none for files that are in no catalogue
            if (!canFullPreview(*slide) || known.contains(token))
                continue;
            slides.append(slide);
            if (!token.isNull())
                known.insert(token);
        }
    }
    return slides;
}

std::span<const ItemOrder> slideOrders()
{
    static const auto orders = [] {
        std::vector<ItemOrder> all(itemOrders().begin(), itemOrders().end());
        all.insert(all.end(), {{}, {Text::OrderAsChosen}, {Text::OrderAtRandom}});
        return all;
    }();
    return orders;
}

void sortSlides(ItemList &slides, int order)
{
    const ItemOrder &wanted = slideOrders()[size_t(order)];
    if (wanted.getter)
        sortItems(slides, {{wanted.getter}});
    else if (wanted.title == Text::OrderAtRandom)
        std::shuffle(slides.begin(), slides.end(), std::mt19937(std::random_device()()));
}
