#include "catalog/versions/replacedtexts.h"

#include "catalog/records/itemdetails.h"
#include "catalog/records/metadatafields.h"
#include "core/text/strings.h"

QStringList writtenTextsOfItem(const ItemValues &item)
{
    using enum MetadataField::Form; // lists aren't included, because each of their entries is merged
    QStringList texts;
    for (const quint32 field : {ItemField::Name, ItemField::Comment})
        texts << PMRStringFromUTF8(item.value(field));
    const QByteArray iptc = item.value(ItemField::Iptc);
    const ItemDetails details = ItemDetails::decode(item.value(ItemField::Details));
    for (const MetadataField &field : metadataFields()) {
        if (field.form != Text && field.form != LocalizedText && field.form != FirstOfList)
            continue;
        QString text;
        if (field.detail)
            text = details.text(*field.detail);
        else if (!iptc.isEmpty())
            iptcGetText(iptc, IptcText::Code(field.code), &text);
        texts << text;
    }
    return texts;
}

QStringList writtenTextsOfCatalog(const CatalogFields &catalog)
{
    using namespace CatalogField;
    QStringList texts;
    for (const quint32 field :
        {Name, Comment, Location, OwnSerialNumber, Extra1, Extra2, Extra3, Extra4, Extra5})
        texts << PMRStringFromUTF8(catalog.value(field));
    return texts;
}

QList<ReplacedText> replacedTexts(
    const QString &name, const QStringList &base, const QStringList &mine, const QStringList &theirs)
{
    QList<ReplacedText> replaced;
    for (qsizetype i = 0; i < theirs.size(); ++i) {
        const bool bothChangedIt = theirs[i] != base.value(i) && mine.value(i) != base.value(i);
        if (bothChangedIt && mine.value(i) != theirs[i] && !theirs[i].isEmpty())
            replaced.append({name, theirs[i], mine.value(i)});
    }
    return replaced;
}
