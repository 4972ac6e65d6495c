/*
 * Answers whether an item's file can be changed and, if not, which reason to show; the functions
 * for reasons assume that the change was refused, so callers have to ask that first.
 */
#include "inspector/sections/editability.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/realitem.h"
#include "core/feedback/resulttext.texts.h"
#include "core/files/fileengine.h"
#include "inspector/sections/sections.texts.h"
#include "metadata/writing/xmpplace.h"

bool itemIsOnline(const VextalItem &item)
{
    return !item.isAudioTrack() && !item.isMetaCatalogItem() && !item.fileIsInsideArchive()
        && item.isEditable() && item.isOnlineNow()
        && !item.realFinderPath(false).isEmpty(); // its folder may have been deleted
}

TextID whyNotEditable(const VextalItem &item)
{
    const RealItem real(item);
    // A newer version is named first, even if changes are forbidden too.
    if (real.hasCatalog() && whyLocked(real.catID) == Result::NewerVersion)
        return Text::ReasonNewerVersion;
    return real.isItem() && refusalOfChanges() ? Text::ReasonChangesForbidden : Text::ThisItemIsLocked;
}

bool takesMetadata(const VextalItem &item)
{
    // A write-protected photo still qualifies if its XMP can be written beside it, but takesExif()
    // refuses it.
    return item.canHaveRating() && itemIsOnline(item)
        && (!item.isWriteProtected() || (item.isPhoto() && canWriteXmpBeside(item.realFinderPath(false))));
}

TextID whyFileTakesNoMetadata(const VextalItem &item)
{
    if (!item.canHaveRating() || !itemIsOnline(item))
        return {};
    // The item is online here, so if its file exists, write protection is the reason that remains.
    return feFileExists(item.realFinderPath(false)) ? Text::ReasonWriteProtected : Text::ReasonNotFound;
}

bool takesExif(const VextalItem &item)
{
    return takesMetadata(item) && !item.isWriteProtected() && ask<MetadataTool>()->canWrite(item.fileName());
}
