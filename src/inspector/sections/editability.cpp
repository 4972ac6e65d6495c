#include "inspector/sections/editability.h"

#include "catalog/hooks/metadatatool.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"

// Its files and folders will get other IDs, and take no changes until then.
static bool isBeingUpdated(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.theClass == ItemClass::Item && dbIsCatalogLockedForUpdate(real.catID);
}

bool itemIsOnline(const VextalItem &item)
{
    return !item.isAudioTrack() && !item.isMetaCatalogItem() && takesNameAndComment(item)
        && item.isOnlineNow() && !item.realFinderPath(false).isEmpty(); // its folder may be gone
}

bool takesNameAndComment(const VextalItem &item)
{
    return item.isEditable() && !isBeingUpdated(item);
}

bool takesMetadata(const VextalItem &item)
{
    return item.canHaveRating() && itemIsOnline(item) && !item.isWriteProtected();
}

bool takesExif(const VextalItem &item)
{
    return takesMetadata(item) && ask<MetadataTool>()->canWrite(item.fileName());
}
