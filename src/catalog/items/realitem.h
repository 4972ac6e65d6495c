#pragma once

#include "catalog/entries/itemreads.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"

// For the files that make up VextalItem: what stands behind an item, asked as a file or as a catalogue. What
// is neither answers 0, false or null.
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
    bool isOfAudioCD() const // of an item through its reader, which takes no lock among many reads
    {
        return isItem() ? ItemReader(catID, 0).snapshot().isAudioCD()
                        : isCatalog() && dbCatalogIsAudioCD(catID);
    }

    bool attribute(int which) const { return isItem() && dbGetCatItemAttribute(catID, catItemID, which); }
    QString string(int which) const
    {
        return isItem() ? dbGetCatItemString(catID, catItemID, which) : QString();
    }
    quint64 number(int which) const
    {
        return isItem() ? dbGetCatItemIntegerData(catID, catItemID, which) : 0;
    }
    QByteArray block(quint32 type) const
    {
        return isItem() ? dbGetBLOBForCatItem(catID, catItemID, type) : QByteArray();
    }
    bool liesInCatalogWith(int feature) const { return isItem() && dbHasCatalogFeature(catID, feature); }
};
