#include "inspector/sections/editability.h"

#include "catalog/hooks/metadatatool.h"
#include "catalog/items/realitem.h"

bool itemIsOnline(const VextalItem &item)
{
    return !item.isAudioTrack() && !item.isMetaCatalogItem() && takesNameAndComment(item)
        && item.isOnlineNow() && !item.realFinderPath(false).isEmpty(); // its folder may have been deleted
}

bool takesNameAndComment(const VextalItem &item)
{
    const RealItem real(item);
    return item.isEditable() && !(real.isItem() && real.isBeingUpdated());
}

bool takesMetadata(const VextalItem &item)
{
    return item.canHaveRating() && itemIsOnline(item) && !item.isWriteProtected();
}

bool takesExif(const VextalItem &item)
{
    return takesMetadata(item) && ask<MetadataTool>()->canWrite(item.fileName());
}
