#include "mediatools/slideshow/slides.h"

#include "catalog/items/itemsorting.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/fields.texts.h"
#include "catalog/storage/snapshot.h"
#include "core/text/common.texts.h"
#include "mediatools/slideshow/slideshow.texts.h"

#include <QSet>
#include <algorithm>
#include <random>

bool canFullPreview(const VextalItem &item)
{
    if (item.canExpand() || item.fileIsInsideArchive() || !fteIsCGImageRefSuffix(item.fileName()))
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
            : item->canExpand()                 ? item->allFiles()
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

static constexpr SlideOrder orders[] = {
    {Text::Name, "name"},
    {Text::Size, "size"},
    {Text::Created, "creationDate"},
    {Text::Modified, "modificationDate"},
    {Text::Path, "fullItemPath"},
    {Text::Kind, "filekind"},
    {Text::Rating, "starRatingString"},
    {Text::Comment, "comment"},
    {Text::Label, "label"},
    {Text::CaptureDate, "EXIFCrDate"},
    {Text::Duration, "mediaDuration"},
    {},
    {Text::OrderAsChosen},
    {Text::OrderAtRandom},
};

std::span<const SlideOrder> slideOrders()
{
    return orders;
}

void sortSlides(ItemList &slides, int order)
{
    const SlideOrder &wanted = orders[order];
    if (wanted.getter)
        sortItems(slides, {{wanted.getter}});
    else if (wanted.title == Text::OrderAtRandom)
        std::shuffle(slides.begin(), slides.end(), std::mt19937(std::random_device()()));
}
