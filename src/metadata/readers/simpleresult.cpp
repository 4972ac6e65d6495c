/*
 * Merges one reader's findings into the result of the file. A thumbnail, media information or
 * details that came back empty leave in place what an earlier reader has found.
 */
#include "metadata/client/helperprotocol.h"
#include "metadata/readers/readerresult.h"

void ReaderResult::add(const cgSimpleResult &found)
{
    if (!found.visualThumbnail.isEmpty())
        thumbnail = found.visualThumbnail;
    add(ItemField::Exif, found.compressedEXIFData);
    add(ItemField::Iptc, found.compressedIPTCData);
    add(ItemField::Id3, found.compressedID3Tags);
    add(ItemField::TextExcerpt, found.textContentData);
    addText(found.extraDataDictionary.value(QLatin1String("content")).toString());
    add(ItemField::Comment, found.extraDataDictionary.value(QLatin1String("comment")).toString().toUtf8());
    add(ItemField::Isrc, found.extraDataDictionary.value(QLatin1String("isrc")).toString().toUtf8());
    if (found.mediaInfo != tmMediaInfo())
        mediaInfo = found.mediaInfo;
    if (found.itemExtrasFDA.encode().isEmpty())
        return;
    details = found.itemExtrasFDA;
    addCatalogSets(details.text(HelperDetail::CatalogSets));
    addLabel(details.text(HelperDetail::Label));
    // The catalog sets and the label have been passed on to the result's own members, so the
    // details must not carry them a second time.
    details.remove(HelperDetail::CatalogSets);
    details.remove(HelperDetail::Label);
}
