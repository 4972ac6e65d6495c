#include "inspector/sections/descriptions.h"

#include "catalog/library/folderdata.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "inspector/sections/commonvalues.h"
#include "inspector/sections/sections.texts.h"

using Kind = InspectorRow::Kind;
using Tag = VXInspectorFieldTag;

namespace {
void addCommonText(InspectorSection &section, Tag tag, const CommonText &common, bool isEditable)
{
    const qsizetype before = section.rows.size();
    section.addField(tag, common.isMixed ? QString() : common.text, isEditable);
    if (section.rows.size() > before)
        section.rows.last().isMixed = common.isMixed;
}

ItemList catalogsAmong(const ItemList &items)
{
    ItemList catalogs;
    for (const ItemRef &item : items) {
        if (item->isCatalog() || item->isCatalogFolder())
            catalogs << item;
    }
    return VextalItem::catalogListFromItemList(catalogs);
}

void addCatalogs(InspectorSection &section, const ItemList &catalogs, const CommonValues &common)
{
    std::vector<quint32> ids;
    for (const ItemRef &catalog : catalogs)
        ids.push_back(catalog->itemID());
    addVolumesAndContents(section, statisticsOfCatalogs(ids));
    if (common.texts.isEmpty() || !common.texts.contains(Tag::CatalogLocation) || !common.someAreEditable)
        return;
    for (Tag tag = Tag::CatalogLocation; tag <= Tag::Extra5; tag = Tag(int(tag) + 1))
        addCommonText(section, tag, common.texts[tag], true);
}

InspectorSection generalSection(const ItemList &items, const CommonValues &common)
{
    InspectorSection section(SectionID::SeveralItems, Text::General);
    section.addText(Text::Selection, Text::SelectedItemsCount(items.size()));
    section.addLabel(0, true);
    section.rows.last().number = common.labels;
    section.rows.last().isEditable = common.someAreEditable;
    addCommonText(section, Tag::Comment, common.comment, common.someAreEditable);
    if (common.duration > 0)
        section.addText(Text::Duration, PMRStringMakeDurationString(quint64(common.duration)));
    section.addText(Text::Size, exactSizeText(common.size));
    if (const ItemList catalogs = catalogsAmong(items); !catalogs.isEmpty())
        addCatalogs(section, catalogs, common);
    if (common.someAreOnline)
        section.addTokens(Tag::FinderTags, common.tags, common.allAreEditable);
    return section;
}

void addXmpField(
    InspectorSection &section, const InspectorField &field, const ItemList &items, const CommonValues &common)
{
    if (!isShown(field) || field.tag == Tag::None || field.tag == Tag::Transmission)
        return;
    if (field.tag == Tag::Keywords)
        return section.addTokens(field.tag, common.keywords, common.allAreEditable);
    if (field.tag == Tag::People) {
        section.addTokens(field.tag, common.people, common.allAreEditable);
        if (common.allAreEditable)
            section.rows.last().number = int(items.size());
        return;
    }
    const CommonText text = common.texts[field.tag];
    if (field.tag == Tag::XmpDate)
        return section.rows.append({.kind = Kind::Date,
            .title = field.title(),
            .tag = field.tag,
            .isEditable = true,
            .isMixed = text.isMixed,
            .date = text.isMixed ? QDateTime() : items.first()->iptcDate()});
    if (field.tag != Tag::DigitalSource && field.tag != Tag::DataMining)
        return addCommonText(section, field.tag, text, true);
    section.addVocabulary(field.tag, text.text);
    section.rows.last().isMixed = text.isMixed;
}

InspectorSection xmpSectionOf(const ItemList &items, const CommonValues &common)
{
    InspectorSection section(SectionID::Xmp, Text::XMP);
    for (const InspectorField &field : xmpFields())
        addXmpField(section, field, items, common);
    section.addHeading(Text::Contact());
    for (const InspectorField &field : contactFields())
        addXmpField(section, field, items, common);
    if (section.rows.last().kind == Kind::Heading)
        section.rows.removeLast();
    return section;
}

InspectorSection annotationsOf(const QStringList &names, const CommonValues &common)
{
    InspectorSection section(SectionID::Annotations, Text::Annotations);
    for (const QString &name : names) {
        const CommonText text = common.annotations[name];
        section.addAnnotation(name, text.isMixed ? QString() : text.text, true);
        section.rows.last().isMixed = text.isMixed;
    }
    return section;
}
}

InspectorSections describeSeveralItems(qsizetype count)
{
    InspectorSection section(SectionID::SeveralItems, Text::General);
    section.addText(Text::Selection, Text::SelectedItemsCount(count));
    section.addText(Text::Size, Text::CountingContents.withEllipsis());
    return {section};
}

InspectorSections describeSeveralItems(
    const ItemList &items, const CommonValues &common, const QStringList &annotationNames)
{
    InspectorSections sections{generalSection(items, common)};
    if (Prefs::forbidChanges.get() || !common.someTakeXmp)
        return sections;
    if (sectionVisible(SectionID::Xmp))
        sections += xmpSectionOf(items, common);
    if (sectionVisible(SectionID::Annotations))
        sections += annotationsOf(annotationNames, common);
    sections.removeIf([](const InspectorSection &section) { return section.rows.isEmpty(); });
    return sections;
}
