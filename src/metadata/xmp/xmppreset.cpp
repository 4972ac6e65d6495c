/*
 * Turns an XMP packet into the text of a preset. xmpConvertXMPtoTavrolindPresetXML() parses the
 * packet, goes through the codes in order[], looks up the field for each code and adds its value
 * as a line. Missing values become empty strings, for which xmpAddStringToPresetXML() writes
 * nothing, so the text stays empty if there was no value at all.
 */
#include "metadata/xmp/xmppreset.h"

#include "catalog/records/metadatachange.h"
#include "catalog/records/stringtypes.h"
#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "metadata/xmp/xmpfields.h"

using namespace XmpSchema;

static QString dateText(const XmpMeta &meta)
{
    const std::optional<XmpDate> date = meta.date(photoshop, "DateCreated");
    // Missing parts appear as zeros: May 2021 without a day becomes "2021-05-00 00:00:00".
    return date ? QString::asprintf("%04d-%02d-%02d %02d:%02d:%02d", date->year, date->month, date->day,
               date->hour, date->minute, date->second)
                : QString();
}

static QString valueOf(const XmpMeta &meta, const XmpField &field)
{
    // For dates, the schema and path of the field aren't used, because dateText() reads a fixed
    // property.
    switch (field.field->form) {
    case MetadataField::Form::Keywords:
        return presetList(meta.items(field.schema, field.path));
    case MetadataField::Form::Date:
        return dateText(meta);
    default:
        return field.text(meta).value_or(QString());
    }
}

// The values to copy from a packet, in this order.
static constexpr int order[] = {IptcText::Rating, IptcText::Keywords, IptcText::Caption, IptcText::ObjectName,
    IptcText::CaptionWriter, IptcText::Headline, IptcText::Instructions, IptcText::Credit, IptcText::Source,
    IptcText::SubLocation, IptcText::City, IptcText::State, IptcText::Country, IptcText::DateIso,
    IptcText::CopyrightNotice, IptcText::UsageTerms, IptcText::TransmissionReference, IptcText::Byline,
    IptcText::BylineTitle, StringType::ContactAddress, StringType::ContactCity, StringType::ContactState,
    StringType::ContactPostalCode, StringType::ContactCountry, StringType::ContactEmail,
    StringType::ContactPhone, StringType::ContactWebsite};

void xmpAddStringToPresetXML(QString &xml, const QString &value, const QString &tag)
{
    if (value.isEmpty())
        return;
    if (xml.isEmpty())
        xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n";
    PMRStringAppendXMLTag(xml, value, tag);
}

QString xmpConvertXMPtoTavrolindPresetXML(QByteArrayView packet)
{
    XmpMeta meta;
    if (const int error = meta.parse(packet)) {
        TavLog(QString("Caught XMP_Error in xmpConvertXMPtoTavrolindPresetXML %1 : ").arg(error)
            + xmpErrorText(error));
        return {};
    }
    QString xml;
    for (const int code : order) {
        // Each code in order[] must have a metadata field, because the pointer is used directly.
        const XmpField &field = fieldInXmp(*metadataField(code));
        xmpAddStringToPresetXML(xml, valueOf(meta, field), field.field->preset);
    }
    // The opening tag was written only if there was a value, so the closing tag depends on the
    // same condition.
    return xml.isEmpty() ? QString() : xml + "</XMPPreset>\n";
}
