#pragma once

#include "catalog/entries/itemreads.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogstorage.h"

// For the files that implement VextalItem: the catalog or the item in a catalog behind a VextalItem. For
// everything else, the functions return 0, false or null.
class RealItem : public pmrToken {
public:
    explicit RealItem(const VextalItem &item)
        : pmrToken(item.realToken())
    {
    }

    bool isItem() const { return theClass == ItemClass::Item; }
    bool isCatalog() const { return theClass == ItemClass::Catalog; }
    bool isCatalogFolder() const { return theClass == ItemClass::CatalogFolder; }
    bool hasCatalog() const { return isItem() || isCatalog(); }
    // If so, most changes of the catalog are refused.
    bool isBeingUpdated() const
    {
        return hasCatalog() && (dbIsCatalogLockedForUpdate(catID) || CatalogStorage::hasUntoldUpdate(catID));
    }
    bool isOfAudioCD() const // for items, uses a reader, which needs no lock during ManyItemReads
    {
        return isItem() ? ItemReader(catID, 0).snapshot().isAudioCD()
                        : isCatalog() && dbCatalogIsAudioCD(catID);
    }

    bool attribute(ItemAttribute::Code which) const
    {
        return isItem() && dbGetCatItemAttribute(catID, catItemID, which);
    }
    QString string(ItemString::Code which) const
    {
        return isItem() ? dbGetCatItemString(catID, catItemID, which) : QString();
    }
    quint64 number(ItemNumber::Code which) const
    {
        return isItem() ? dbGetCatItemIntegerData(catID, catItemID, which) : 0;
    }
    QByteArray block(BlockType::Code type) const
    {
        return isItem() ? dbGetBLOBForCatItem(catID, catItemID, type) : QByteArray();
    }
    bool liesInCatalogWith(CatalogFeature::Code feature) const
    {
        return isItem() && dbHasCatalogFeature(catID, feature);
    }
};

// Returns the catalog's text for StringType::SerialNumber to StringType::DiscYear.
inline CatalogString::Code catalogStringOf(StringType::Code type)
{
    return type == StringType::DiscYear
        ? CatalogString::Year
        : CatalogString::Code(CatalogString::SerialNumber + (type - StringType::SerialNumber));
}

// Returns the text of the IPTC record for StringType::Caption to StringType::JobId.
inline std::optional<IptcText::Code> iptcTextOf(StringType::Code type)
{
    constexpr std::optional<IptcText::Code> texts[] = {IptcText::Caption, IptcText::City, IptcText::State,
        IptcText::Country, IptcText::SubLocation, IptcText::ObjectName, IptcText::Headline,
        IptcText::CaptionWriter, IptcText::Instructions, IptcText::Byline, IptcText::Credit, IptcText::Source,
        IptcText::CopyrightNotice, IptcText::UsageTerms, IptcText::BylineTitle, std::nullopt,
        IptcText::TransmissionReference};
    static_assert(std::size(texts) == StringType::JobId - StringType::Caption + 1);
    const bool isAmongThem = type >= StringType::Caption && type <= StringType::JobId;
    return isAmongThem ? texts[type - StringType::Caption] : std::nullopt;
}
