#include "catalog/entries/metadataedits.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/announce.h"
#include "core/formats/xmlscanning.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"

#include <cmath>

namespace {
constexpr int highestRating = 5;

int editMetadata(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change,
    const QString &notification = {})
{
    if (const int error = editItem(catalog, item, change))
        return error;
    dbUpdateDatesAndSizesForItem(catalog, item).ignore("the file need not be at hand");
    if (!notification.isNull())
        announce(notification, dbGetCatItemToken(catalog, item));
    return Result::Ok;
}

int changeExif(ItemEditor &editor, const std::function<void(exifDataRecord &)> &change)
{
    exifDataRecord exif = exifDataRecord::decode(editor.field(ItemField::Exif)).value_or(exifDataRecord());
    exif.exifVersion = qMax(exif.exifVersion, 1u);
    change(exif);
    editor.setFlag(ItemFlag::HasMetadata, true);
    return editor.setField(ItemField::Exif, exif.encode());
}

int editExif(quint32 catalog, quint32 item, const QString &notification,
    const std::function<void(exifDataRecord &)> &change)
{
    return editMetadata(
        catalog, item, [&](ItemEditor &editor) { return changeExif(editor, change); }, notification);
}

void setView(exifDataRecord &exif, double direction, double altitude)
{
    if (altitude != 0 && std::isfinite(altitude)) {
        exif.exifGPSBelowTheSea = altitude < 0;
        exif.exifGPSAltitude = makeRational(quint16(qMin(std::abs(altitude), 65535.0)), 1);
    }
    if (direction != 0)
        exif.exifGPSAzimuth = direction > 0 && direction < 361 ? std::trunc(direction) : 0;
}

int changeIptc(ItemEditor &editor, const std::function<void(iptcFullData &)> &change)
{
    const QByteArray old = editor.field(ItemField::Iptc);
    iptcFullData iptc = iptcFullData::decode(old).value_or(iptcFullData());
    change(iptc);
    const QByteArray packed = iptc.encode();
    editor.setFlag(ItemFlag::HasMetadata, true);
    return editor.setField(ItemField::Iptc, packed.isNull() && !old.isEmpty() ? iptcGetEmptyData() : packed);
}

int editIptc(quint32 catalog, quint32 item, const std::function<void(iptcFullData &)> &change)
{
    return editMetadata(catalog, item, [&](ItemEditor &editor) { return changeIptc(editor, change); });
}

// An index of no stored text changes nothing.
void setText(iptcFullData &iptc, int index, const QString &text)
{
    static constexpr std::pair<int, QString iptcFullData::*> more[] = {
        {IptcText::SubLocation, &iptcFullData::subLocation},
        {IptcText::UsageTerms, &iptcFullData::usageTerms},
        {IptcText::Persons, &iptcFullData::persons},
        {IptcText::CustomFields, &iptcFullData::customFields},
    };
    if (index >= 0 && index < IptcText::FirstTexts)
        iptc.texts[size_t(index)] = text;
    for (const auto &[moreIndex, member] : more) {
        if (moreIndex == index)
            iptc.*member = text;
    }
}

// The elements of a preset, in their order.
enum class Source { Text, List, Date, Rating, Label, Detail, DetailTakenOnly };
constexpr struct Element {
    const char *name;
    Source source;
    int index = 0; // IptcText or ItemDetail
    int written = index; // the IptcText that shows it
} elements[] = {
    {"xmpCaption", Source::Text, IptcText::Caption},
    {"xmpObjectName", Source::Text, IptcText::ObjectName},
    {"xmpCaptionWriter", Source::Text, IptcText::CaptionWriter},
    {"xmpHeadline", Source::Text, IptcText::Headline},
    {"xmpInstructions", Source::Text, IptcText::Instructions},
    {"xmpByline", Source::Text, IptcText::Byline},
    {"xmpBylineTitle", Source::Text, IptcText::BylineTitle},
    {"xmpCredit", Source::Text, IptcText::Credit},
    {"xmpSource", Source::Text, IptcText::Source},
    {"xmpLocation", Source::Text, IptcText::SubLocation},
    {"xmpCity", Source::Text, IptcText::City},
    {"xmpState", Source::Text, IptcText::State},
    {"xmpCountry", Source::Text, IptcText::Country},
    {"xmpCopyright", Source::Text, IptcText::CopyrightNotice},
    {"xmpUsageTerms", Source::Text, IptcText::UsageTerms},
    {"xmpKeywords", Source::List, IptcText::Keywords, IptcText::MixedKeywords},
    {"xmpDate", Source::Date, IptcText::DateIso},
    {"xmpPersons", Source::List, IptcText::Persons, IptcText::PersonsWithComma},
    {"xmpRating", Source::Rating},
    {"xmpLabelName", Source::Label},
    {"xmpJobID", Source::Text, IptcText::TransmissionReference},
    {"xmpAllAnnotations", Source::Text, IptcText::CustomFields},
    {"xmpContactAddress", Source::Detail, ItemDetail::ContactAddress},
    {"xmpContactCity", Source::Detail, ItemDetail::ContactCity},
    {"xmpContactState", Source::Detail, ItemDetail::ContactState},
    {"xmpContactZIPCode", Source::Detail, ItemDetail::ContactPostalCode},
    {"xmpContactCountry", Source::Detail, ItemDetail::ContactCountry},
    {"xmpContactPhone", Source::Detail, ItemDetail::ContactPhone},
    {"xmpContactEmail", Source::Detail, ItemDetail::ContactEmail},
    {"xmpContactWebsite", Source::Detail, ItemDetail::ContactWebsite},
    {"xmpAltText", Source::DetailTakenOnly, ItemDetail::AltText},
    {"xmpExtDescription", Source::DetailTakenOnly, ItemDetail::ExtendedDescription},
    {"xmpCopyrightURL", Source::DetailTakenOnly, ItemDetail::CopyrightUrl},
    {"xmpDigitalSource", Source::DetailTakenOnly, ItemDetail::DigitalSourceType},
    {"xmpDataMining", Source::DetailTakenOnly, ItemDetail::DataMining},
};

QString valueOf(const Element &element, const ItemReader &item)
{
    const QByteArrayView iptc = item.field(ItemField::Iptc);
    QString text;
    switch (element.source) {
    case Source::Rating:
        return iptcGetRating(iptc) ? QString::number(iptcGetRating(iptc)) : text;
    case Source::Label:
        return labelOf(item.record()) ? prefGetLabelName(labelOf(item.record())) : text;
    case Source::Detail:
        return item.details().text(quint16(element.index));
    case Source::DetailTakenOnly:
        return text;
    default:
        return iptcGetText(iptc, IptcText::Code(element.written), &text) == 0 ? text : QString();
    }
}

void takeValue(const Element &element, const QString &value, iptcFullData &iptc, ItemDetails &details)
{
    switch (element.source) {
    case Source::Text:
        return setText(iptc, element.index, value);
    case Source::List:
        return setText(iptc, element.index, safeArrayFromCommaValues(value).join('\n'));
    case Source::Date:
        iptc.dateCreated = convConvertCumulusDateTime(value);
        return;
    case Source::Rating:
        iptc.rating = qBound(0, PMRStringGetIntValue(value), highestRating);
        return;
    case Source::Label:
        return;
    case Source::Detail:
    case Source::DetailTakenOnly:
        details.setText(quint16(element.index), value);
    }
}
}

Result dbChangeCatItemGPSCoordinates(
    quint32 catalog, quint32 item, double latitude, double longitude, double direction, double altitude)
{
    if (!(std::abs(latitude) <= 90 && std::abs(longitude) <= 180))
        return Result::BadParameter;
    return editExif(catalog, item, Notify::CatalogDataChanged, [&](exifDataRecord &exif) {
        exif.exifGPSVersion = 1;
        exif.exifGPSLattitude = exifConvertDoubleToCoordinates(latitude);
        exif.exifGPSLattitude.reference = latitude < 0 ? 'S' : 'N';
        exif.exifGPSLongitude = exifConvertDoubleToCoordinates(longitude);
        exif.exifGPSLongitude.reference = longitude < 0 ? 'W' : 'E';
        setView(exif, direction, altitude);
    });
}

Result dbChangeCatItemGPSViewDirection(quint32 catalog, quint32 item, double direction, double altitude)
{
    return editExif(catalog, item, Notify::CatalogDataChanged,
        [&](exifDataRecord &exif) { setView(exif, direction, altitude); });
}

Result dbCatItemRemoveGPS(quint32 catalog, quint32 item)
{
    if (const ItemReader reader(catalog, item); reader && reader.field(ItemField::Exif).isEmpty())
        return Result::Ok;
    return editExif(catalog, item, Notify::CatalogDataChanged, [](exifDataRecord &exif) {
        exif.exifGPSVersion = 0;
        exif.exifGPSLattitude =
            exif.exifGPSLongitude = {}; // what belongs to a position is not stored without
    });
}

Result dbSetCatItemEXIFString(quint32 catalog, quint32 item, ExifText::Code slot, const QString &text)
{
    if (slot < 0 || slot >= ExifText::StoredTexts)
        return Result::BadParameter;
    return editExif(catalog, item, Notify::MetadataChanged,
        [&](exifDataRecord &exif) { exif.exifStrings[size_t(slot)] = text; });
}

Result dbSetCatItemEXIFCaptureDate(quint32 catalog, quint32 item, const QDateTime &date)
{
    return editMetadata(catalog, item, [&](ItemEditor &editor) {
        const int error = changeExif(
            editor, [&](exifDataRecord &exif) { exif.exifDateTime = convCFDateRefToTamblorTime(date); });
        return error ? error : editor.editDetails([&](ItemDetails &details) {
            details.remove(ItemDetail::CaptureDate);
            return date.isValid()
                ? details.setNumber(ItemDetail::CaptureDate, convNSDateToTMLongDateTime(date))
                : 0;
        });
    });
}

Result dbSetCatItemRating(quint32 catalog, quint32 item, int rating)
{
    return editIptc(
        catalog, item, [&](iptcFullData &iptc) { iptc.rating = qBound(0, rating, highestRating); });
}

Result dbSetCatItemIPTCDate(quint32 catalog, quint32 item, TMTime date)
{
    return editIptc(catalog, item, [&](iptcFullData &iptc) { iptc.dateCreated = date; });
}

Result dbSetCatItemIPTCString(quint32 catalog, quint32 item, IptcText::Code index, const QString &text)
{
    return editIptc(catalog, item, [&](iptcFullData &iptc) { setText(iptc, index, text); });
}

Result dbSetCatItemHKeywords(
    quint32 catalog, quint32 item, const QString &keywords, const QString &hierarchical)
{
    return editIptc(catalog, item, [&](iptcFullData &iptc) {
        iptc.texts[IptcText::Keywords] = keywords;
        iptc.hierarchicalKeywords = hierarchical;
    });
}

Result gbSetCatItemXMPLocation(quint32 catalog, quint32 item, const QString &location, const QString &city,
    const QString &state, const QString &country)
{
    const std::pair<int, QString> texts[] = {{IptcText::SubLocation, location}, {IptcText::City, city},
        {IptcText::State, state}, {IptcText::Country, country}};
    return editIptc(catalog, item, [&](iptcFullData &iptc) {
        for (const auto &[index, text] : texts) {
            if (!text.isNull())
                setText(iptc, index, text);
        }
    });
}

QString dbCopyCatItemXMPValuesAsXML(quint32 catalog, quint32 item)
{
    const ItemReader reader(catalog, item);
    if (reader.field(ItemField::Iptc).isEmpty())
        return {};
    QString preset = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n";
    for (const Element &element : elements) {
        if (const QString value = valueOf(element, reader); !value.isEmpty())
            PMRStringAppendXMLTag(preset, value, element.name);
    }
    return preset + "</XMPPreset>\n";
}

Result dbChangeCatItemXMPValues(quint32 catalog, quint32 item, const QString &preset)
{
    return editMetadata(catalog, item, [&](ItemEditor &editor) {
        return editor.editDetails([&](ItemDetails &details) {
            return changeIptc(editor, [&](iptcFullData &iptc) {
                for (const Element &element : elements) {
                    if (const QString value = PMRStringSimpleXMLParserFindData(preset, element.name);
                        !value.isNull())
                        takeValue(element, value, iptc, details);
                }
            });
        });
    });
}
