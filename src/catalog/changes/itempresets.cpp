// Converts the values of an item to a text, for presets and for pasting them to other items.
#include "catalog/changes/itemchange.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/metadatafields.h"
#include "core/formats/xmlscanning.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/values/dates.h"

namespace {
using Form = MetadataField::Form;

// Such a text may be incomplete in the catalog, and pasting it would shorten the one in the file.
bool isHeldInPart(const MetadataField &field, const VextalItem &item)
{
    const QByteArray record = item.getXMPDataPtr();
    // Keywords are withheld as a whole if either of two entries may be cut, because the preset
    // holds them as one list.
    return iptcMayBeCut(record, IptcText::Code(field.code))
        || (field.form == Form::Keywords && iptcMayBeCut(record, IptcText::HierarchicalKeywords));
}

// Catalogs store this date without seconds. If it is the capture date, those are known.
QString exactDateCreated(const VextalItem &item)
{
    constexpr qsizetype seconds = 2; // digits
    const QString created = item.iptcStringForType(IptcText::DateIso), taken = item.EXIFCaptureDateISO();
    // Both texts must agree up to the last two digits: if they end in 10:15:00 and 10:15:42, the
    // second is returned, with its seconds. Every text starts with an empty one, so without the
    // first check an item without this date would get its capture date here.
    return !created.isEmpty() && taken.startsWith(created.chopped(seconds)) ? taken : created;
}

// The counterpart of takePresetValue(). An empty result means that presetOfItem() writes no
// element, so pasting leaves that value of the other item alone.
QString presetValue(const MetadataField &field, const VextalItem &item)
{
    if (isHeldInPart(field, item))
        return {};
    switch (field.form) {
    case Form::Keywords:
        return presetList(item.xmpMixedKeywordsForDisplay());
    case Form::People:
        return presetList(item.xmpPersonsArray());
    case Form::Date:
        return exactDateCreated(item);
    case Form::Rating:
        // A rating of 0 is left out, so copying from an unrated item doesn't clear the rating of
        // another one.
        return item.rating() ? QString::number(item.rating()) : QString();
    case Form::Label:
        return item.currentLabelIndex() ? prefGetLabelName(item.currentLabelIndex()) : QString();
    // Annotations get here, too, as one text that takePresetValue() splits into lines again.
    default:
        return field.detail ? item.detailString(*field.detail)
                            : item.iptcStringForType(IptcText::Code(field.code));
    }
}

// Called only for elements that the preset contains. Their value may be empty, and for most forms
// that is still a change.
void takePresetValue(const MetadataField &field, const QString &value, ItemChange &change)
{
    const QDateTime date = convISODateStringToNSDate(value);
    switch (field.form) {
    case Form::Keywords:
        change.keywords = {true, listOfPreset(value)};
        return;
    case Form::People:
        change.people = {true, listOfPreset(value)};
        return;
    case Form::Annotations:
        for (const QString &line : componentLines(value)) {
            if (const QString name = annotationFieldName(line); !name.isEmpty())
                change.annotations.insert(name, annotationFieldValue(line));
        }
        return;
    case Form::Date:
        // An empty element counts as a change of the date, but a text that can't be read as a date
        // changes nothing.
        if (date.isValid() || value.isEmpty())
            change.dateCreated = date;
        return;
    case Form::Rating:
        // Presets may come with other numbers: 7 becomes 5.
        change.rating = qBound(0, PMRStringGetIntValue(value), 5);
        return;
    case Form::Label:
        change.label = value;
        return;
    default:
        change.texts.insert(field.code, value);
    }
}
}

QString presetOfItem(const VextalItem &item, PresetFor use)
{
    QString values;
    const auto add = [&values](const char *element, const QString &value) {
        if (!value.isEmpty())
            PMRStringAppendXMLTag(values, value, element);
    };
    for (const MetadataField &field : metadataFields())
        add(field.preset, presetValue(field, item));
    if (use == PresetFor::Copying) {
        const int label = item.currentLabelIndex();
        const std::optional<ExifPosition> position = item.geotag();
        add("xmpFileComment", item.comment());
        add("xmpFinderTags", presetList(item.finderTags()));
        // The field above stores the label by its name, this one by its number.
        add("xmpLabelIndex", label ? QString::number(label) : QString());
        add("xmpEXIFCaptureDate", item.EXIFCaptureDateISO());
        add("xmpGPSGeoTag", GeotagText{.position = position.value_or(ExifPosition())}.ofPosition(false));
    }
    // Checked before the frame is added, since the result would never be null afterward.
    if (values.isEmpty())
        return {};
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n" + values + "</XMPPreset>\n";
}

ItemChange changeOfPreset(const QString &preset)
{
    ItemChange change;
    for (const MetadataField &field : metadataFields()) {
        // Null means that the element is missing, so the field stays as it is. An empty element is
        // passed on.
        if (const QString value = PMRStringSimpleXMLParserFindData(preset, field.preset); !value.isNull())
            takePresetValue(field, value, change);
    }
    // Unlike the fields above, the following values are ignored if they are empty, so a preset
    // can't clear a comment or tags.
    const auto further = [&preset](const char *element) {
        return PMRStringSimpleXMLParserFindData(preset, element);
    };
    if (const QString comment = further("xmpFileComment"); !comment.isEmpty())
        change.comment = comment;
    if (const QString tags = further("xmpFinderTags"); !tags.isEmpty())
        change.tags = {true, listOfPreset(tags)};
    if (const QString label = further("xmpLabelIndex"); !label.isEmpty())
        change.labelIndex = PMRStringGetIntValue(label);
    if (const QDateTime date = convISODateStringToNSDate(further("xmpEXIFCaptureDate")); date.isValid())
        change.captureDate = date;
    if (const auto geotag = GeotagText::read(further("xmpGPSGeoTag")); geotag && geotag->hasPosition())
        change.position = geotag->position;
    // Albums are only added, whereas keywords, people and tags replace the previous lists.
    change.albums.add = componentLines(further("xmpCatalogSet"));
    return change;
}

ItemChange valuesForFile(const VextalItem &item)
{
    // The detour through a preset leaves out values that are empty or may be cut, so those in the
    // file survive.
    ItemChange change = changeOfPreset(presetOfItem(item, PresetFor::KeepingAsPreset));
    // The file may have keywords and people that the catalog lacks, so these lists are added to
    // its own.
    change.keywords.replaces = change.people.replaces = false;
    if (!Prefs::readColorLabels.get())
        change.label.reset();
    return change;
}
