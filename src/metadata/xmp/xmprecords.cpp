#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "metadata/xmp/xmplists.h"
#include "metadata/xmp/xmpreading.h"

using namespace XmpSchema;

namespace {
void replace(QString &field, const std::optional<QString> &value)
{
    if (value)
        field = *value;
}

void readTexts(const XmpMeta &meta, iptcFullData &iptc)
{
    replace(iptc.usageTerms, meta.localizedText(xmpRights, "UsageTerms"));
    replace(iptc.texts[IptcText::CopyrightNotice], meta.localizedText(dc, "rights"));
    replace(iptc.texts[IptcText::Caption], meta.localizedText(dc, "description"));
    replace(iptc.texts[IptcText::ObjectName], meta.localizedText(dc, "title"));
    if (iptc.texts[IptcText::Byline].isEmpty() && meta.itemCount(dc, "creator") > 0)
        replace(iptc.texts[IptcText::Byline], meta.property(dc, "creator[1]"));

    static constexpr struct {
        const char *property;
        int text;
    } table[] = {
        {"CaptionWriter", IptcText::CaptionWriter},
        {"AuthorsPosition", IptcText::BylineTitle},
        {"Headline", IptcText::Headline},
        {"Country", IptcText::Country},
        {"State", IptcText::State},
        {"City", IptcText::City},
        {"Instructions", IptcText::Instructions},
        {"Source", IptcText::Source},
        {"Credit", IptcText::Credit},
        {"TransmissionReference", IptcText::TransmissionReference},
        {"Category", IptcText::Category},
    };
    for (const auto &row : table)
        replace(iptc.texts[row.text], meta.property(photoshop, row.property));
    if (iptc.texts[IptcText::Category].isEmpty())
        iptc.texts[IptcText::Category] = meta.items(photoshop, "SupplementalCategories").join('\r');

    replace(iptc.iccProfile, meta.property(photoshop, "ICCProfile"));
    replace(iptc.subLocation, meta.property(iptcCore, "Location"));
    replace(iptc.label, meta.property(xmp, "Label"));
}

// Documents hold them in one text, with whatever their program puts between them.
QStringList documentKeywords(const QString &text)
{
    for (const char *separator : {" , ", ";", "\n", ","}) {
        if (!text.contains(QLatin1String(separator)))
            continue;
        QStringList keywords;
        for (const QString &keyword : text.split(QLatin1String(separator), Qt::SkipEmptyParts))
            keywords.append(keyword.trimmed());
        keywords.removeAll(QString());
        return keywords;
    }
    return text.isEmpty() ? QStringList() : QStringList{text};
}

void readLists(const XmpMeta &meta, iptcFullData &iptc)
{
    const auto store = [](QString &field, const QStringList &list, char separator) {
        if (!list.isEmpty())
            field = list.join(separator);
    };
    store(iptc.persons, xmpGetPersonsList(meta), '\r');
    store(iptc.customFields, xmpGetCustomFieldsList(meta), '\n');
    iptc.catalogSets = xmpGetCatalogSetList(meta).join('\n');

    QString &keywords = iptc.texts[IptcText::Keywords];
    if (meta.itemCount(dc, "subject") > 0)
        keywords = xmpGetKeywords(meta).join('\r');
    if (keywords.isEmpty())
        keywords = documentKeywords(meta.property(pdf, "Keywords").value_or(QString())).join('\r');
    if (meta.itemCount(lightroom, "hierarchicalSubject") > 0)
        iptc.hierarchicalKeywords = xmpGetHierarchicalKeywords(meta).join('\r');
}

TMTime catalogTime(const XmpDate &date)
{
    // XMP may give just a year or a month; the middle of a year stands for it, as in EXIF.
    constexpr int unknownMonth = 7, unknownDay = 1;
    return makeTamblorFullDateTime(date.year, date.month ? date.month : unknownMonth,
        date.day ? date.day : unknownDay, date.hour, date.minute, date.second);
}
}

void xmpReadIptc(const XmpMeta &meta, iptcFullData &iptc)
{
    readTexts(meta, iptc);
    readLists(meta, iptc);
    if (const std::optional<XmpDate> date = meta.date(photoshop, "DateCreated"))
        iptc.dateCreated = catalogTime(*date);
    if (const std::optional<QString> rating = meta.property(xmp, "Rating"))
        iptc.rating = PMRStringGetIntValue(*rating);
}

void xmpReadDetails(const XmpMeta &meta, ItemDetails &details)
{
    const auto store = [&details](quint16 tag, const std::optional<QString> &text) {
        if (text && !text->isEmpty())
            details.setText(tag, *text);
    };
    store(ItemDetail::AltText, meta.localizedText(iptcCore, "AltTextAccessibility"));
    store(ItemDetail::ExtendedDescription, meta.localizedText(iptcCore, "ExtDescrAccessibility"));
    static constexpr struct {
        const char *schema;
        const char *path;
        quint16 tag;
    } table[] = {
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrExtadr", ItemDetail::ContactAddress},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrCity", ItemDetail::ContactCity},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrRegion", ItemDetail::ContactState},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrPcode", ItemDetail::ContactPostalCode},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrCtry", ItemDetail::ContactCountry},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiTelWork", ItemDetail::ContactPhone},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiEmailWork", ItemDetail::ContactEmail},
        {iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiUrlWork", ItemDetail::ContactWebsite},
        {iptcExtension, "DigitalSourceType", ItemDetail::DigitalSourceType},
        {XmpSchema::plus, "DataMining", ItemDetail::DataMining},
        {xmpRights, "WebStatement", ItemDetail::CopyrightUrl},
    };
    for (const auto &row : table)
        store(row.tag, meta.property(row.schema, row.path));
}
