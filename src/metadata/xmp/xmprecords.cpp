/*
 * Copies values from a parsed packet into the IPTC record and the item details. xmpReadIptc() goes
 * through the table of simple texts first, then the lists, the date and the rating, so the lists
 * can still replace or complete a text that the table has set. A property that the packet lacks
 * leaves the record's value as it was. The source decides when an empty value erases one, and
 * whether the creator is kept.
 */
#include "core/text/strings.h"
#include "metadata/xmp/xmpfields.h"
#include "metadata/xmp/xmplabels.h"
#include "metadata/xmp/xmplists.h"
#include "metadata/xmp/xmpreading.h"

using namespace XmpSchema;

namespace {
// An empty text that is present still overwrites the field; std::nullopt leaves it alone.
void replace(QString &field, const std::optional<QString> &value)
{
    if (value)
        field = *value;
}

bool isEmptyList(const XmpMeta &meta, const char *schema, const char *name)
{
    return meta.has(schema, name) && meta.itemCount(schema, name) == 0;
}

void readTexts(const XmpMeta &meta, XmpSource source, iptcFullData &iptc)
{
    for (const XmpField &field : fieldsInXmp()) {
        QString *text = iptc.text(field.field->code);
        const std::optional<QString> value = field.text(meta);
        // Dereferences both `text` and `value`, so isKept must check them first. With "Ann\rBob"
        // in the record and "Ann" in a photo's XMP, the longer list stays; with "Cid" it is
        // replaced.
        const auto hasMore = [&] { return source == XmpSource::Photo && text->startsWith(*value + '\r'); };
        const bool isKept = field.field->form == MetadataField::Form::FirstOfList && text && !text->isEmpty()
            && value && (source == XmpSource::Packet || hasMore());
        if (text && !isKept)
            replace(*text, value);
    }
    if (source == XmpSource::Sidecar && isEmptyList(meta, dc, "creator"))
        iptc.texts[IptcText::Byline].clear();
    replace(iptc.texts[IptcText::Category], meta.property(photoshop, "Category"));
    // These stand in only if neither the record nor the packet has a category.
    if (iptc.texts[IptcText::Category].isEmpty())
        iptc.texts[IptcText::Category] = meta.items(photoshop, "SupplementalCategories").join('\r');
    replace(iptc.iccProfile, meta.property(photoshop, "ICCProfile"));
    replace(iptc.label, xmpGetLabel(meta));
}

void readLists(const XmpMeta &meta, XmpSource source, iptcFullData &iptc)
{
    // An empty list never clears a field here, which is why the sidecar cases clear it beforehand.
    const auto store = [](QString &field, const QStringList &list, char separator) {
        if (!list.isEmpty())
            field = list.join(separator);
    };
    if (source == XmpSource::Sidecar && meta.has(iptcExtension, "PersonInImage"))
        iptc.persons.clear();
    store(iptc.persons, xmpGetPersonsList(meta), '\r');
    if (source == XmpSource::Sidecar && meta.has(expressionMedia, "UserFields"))
        iptc.customFields.clear();
    store(iptc.customFields, xmpGetCustomFieldsList(meta), '\n');
    // Unlike the lists above, an empty property replaces the sets whatever the source is.
    if (meta.has(expressionMedia, "CatalogSets") || meta.has(mediaPro, "CatalogSets"))
        iptc.catalogSets = xmpGetCatalogSetList(meta).join('\n');

    QString &keywords = iptc.texts[IptcText::Keywords];
    if (meta.itemCount(dc, "subject") > 0 || (source == XmpSource::Sidecar && meta.has(dc, "subject")))
        keywords = xmpGetKeywords(meta).join('\r');
    // Comes after `dc:subject`, so the document's text is used only if there are still no
    // keywords.
    if (keywords.isEmpty())
        keywords = documentKeywords(meta.property(pdf, "Keywords").value_or(QString())).join('\r');
    // The same keywords with their levels.
    if (meta.itemCount(lightroom, "hierarchicalSubject") > 0 || meta.has(dc, "subject"))
        iptc.hierarchicalKeywords = xmpGetHierarchicalKeywords(meta).join('\r');
}

TMTime catalogTime(const XmpDate &date)
{
    // XMP may have only a year or a month. As in EXIF, the middle of the year then stands for it.
    constexpr int unknownMonth = 7, unknownDay = 1;
    return makeTamblorFullDateTime(date.year, date.month ? date.month : unknownMonth,
        date.day ? date.day : unknownDay, date.hour, date.minute, date.second);
}
}

QStringList documentKeywords(const QString &text)
{
    // The first separator found is the only one used, so the order matters: "Paris, France; Rome"
    // splits at the semicolon into two keywords and keeps the comma.
    for (const char *separator : {" , ", ";", "\n", ","}) {
        if (!text.contains(QLatin1String(separator)))
            continue;
        QStringList keywords;
        for (const QString &keyword : text.split(QLatin1String(separator), Qt::SkipEmptyParts))
            keywords.append(keyword.trimmed());
        // SkipEmptyParts keeps parts made of spaces, which become empty only when trimmed.
        keywords.removeAll(QString());
        return keywords;
    }
    return text.isEmpty() ? QStringList() : QStringList{text};
}

void xmpReadIptc(const XmpMeta &meta, XmpSource source, iptcFullData &iptc)
{
    readTexts(meta, source, iptc);
    readLists(meta, source, iptc);
    // An absent date keeps the record's one. A date that is present but empty resets it to 0, but
    // only from a sidecar.
    if (const std::optional<XmpDate> date = meta.date(photoshop, "DateCreated"))
        iptc.dateCreated = catalogTime(*date);
    else if (source == XmpSource::Sidecar && meta.property(photoshop, "DateCreated") == QString())
        iptc.dateCreated = 0;
    if (const std::optional<QString> rating = meta.property(xmp, "Rating"))
        iptc.rating = PMRStringGetIntValue(*rating);
}

void xmpReadDetails(const XmpMeta &meta, ItemDetails &details)
{
    for (const XmpField &field : fieldsInXmp()) {
        // Fields without a detail yield an empty text, too, so one check skips them and missing
        // values alike.
        const QString text = field.field->detail ? field.text(meta).value_or(QString()) : QString();
        if (!text.isEmpty())
            details.setText(*field.field->detail, text);
    }
}
