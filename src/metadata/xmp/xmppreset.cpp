#include "metadata/xmp/xmppreset.h"

#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "core/text/textformats.h"
#include "metadata/xmp/xmpmeta.h"

using namespace XmpSchema;

static QString dateText(const XmpMeta &meta)
{
    const std::optional<XmpDate> date = meta.date(photoshop, "DateCreated");
    return date ? QString::asprintf("%04d-%02d-%02d %02d:%02d:%02d", date->year, date->month, date->day,
               date->hour, date->minute, date->second)
                : QString();
}

static QString valueOf(const XmpMeta &meta, const char *schema, const char *path, bool isLocalized)
{
    return (isLocalized ? meta.localizedText(schema, path) : meta.property(schema, path)).value_or(QString());
}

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
    struct Row {
        const char *tag;
        const char *schema;
        const char *path;
        bool isLocalized = false;
    };
    static constexpr Row beforeDate[] = {
        {"xmpCaption", dc, "description", true},
        {"xmpObjectName", dc, "title", true},
        {"xmpCaptionWriter", photoshop, "CaptionWriter"},
        {"xmpHeadline", photoshop, "Headline"},
        {"xmpInstructions", photoshop, "Instructions"},
        {"xmpCredit", photoshop, "Credit"},
        {"xmpSource", photoshop, "Source"},
        {"xmpLocation", iptcCore, "Location"},
        {"xmpCity", photoshop, "City"},
        {"xmpState", photoshop, "State"},
        {"xmpCountry", photoshop, "Country"},
    };
    static constexpr Row afterDate[] = {
        {"xmpCopyright", dc, "rights", true},
        {"xmpUsageTerms", xmpRights, "UsageTerms", true},
        {"xmpJobID", photoshop, "TransmissionReference"},
        {"xmpByline", dc, "creator[1]"},
        {"xmpBylineTitle", photoshop, "AuthorsPosition"},
        {"xmpContactAddress", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrExtadr"},
        {"xmpContactCity", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrCity"},
        {"xmpContactState", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrRegion"},
        {"xmpContactZIPCode", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrPcode"},
        {"xmpContactCountry", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiAdrCtry"},
        {"xmpContactEmail", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiEmailWork"},
        {"xmpContactPhone", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiTelWork"},
        {"xmpContactWebsite", iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiUrlWork"},
    };

    XmpMeta meta;
    if (const int error = meta.parse(packet)) {
        TavLog(QString("Caught XMP_Error in xmpConvertXMPtoTavrolindPresetXML %1 : ").arg(error)
            + xmpErrorText(error));
        return {};
    }
    QString xml;
    const auto addAll = [&](const auto &rows) {
        for (const Row &row : rows)
            xmpAddStringToPresetXML(xml, valueOf(meta, row.schema, row.path, row.isLocalized), row.tag);
    };
    xmpAddStringToPresetXML(xml, valueOf(meta, xmp, "Rating", false), "xmpRating");
    xmpAddStringToPresetXML(xml, meta.items(dc, "subject").join('\r'), "xmpKeywords");
    addAll(beforeDate);
    xmpAddStringToPresetXML(xml, dateText(meta), "xmpDate");
    addAll(afterDate);
    return xml.isEmpty() ? QString() : xml + "</XMPPreset>\n";
}
