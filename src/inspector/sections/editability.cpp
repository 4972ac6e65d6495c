#include "inspector/sections/editability.h"

#include "catalog/hooks/metadatatool.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"

bool itemIsOnline(const VextalItem &item)
{
    return !item.isAudioTrack() && !item.isMetaCatalogItem() && item.isEditable() && item.isOnlineNow();
}

bool takesNameAndComment(const VextalItem &item)
{
    return item.isEditable();
}

bool takesMetadata(const VextalItem &item)
{
    return !Prefs::forbidChanges.get() && item.canHaveRating() && itemIsOnline(item)
        && !item.isWriteProtected();
}

bool takesExif(const VextalItem &item)
{
    return takesMetadata(item) && ask<MetadataTool>()->canWrite(item.fileName());
}
