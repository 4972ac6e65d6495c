#include "inspector/sections/descriptions.h"

#include "catalog/items/vextalitem.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "inspector/sections/sections.texts.h"

static InspectorSections withoutEmpty(InspectorSections sections)
{
    sections.removeIf([](const InspectorSection &section) { return section.rows.isEmpty(); });
    return sections;
}

InspectorSections describeItem(const VextalItem &item, VXViewStyle viewStyle)
{
    if (item.isLooseFile())
        return describeLooseFile(item, item, viewStyle);
    // A hit knows the name that its item had when it was found.
    const ItemRef real = VextalItem::itemWithPMRToken(item.realToken());
    switch (real->itemClass()) {
    case ItemClass::Item:
        return withoutEmpty(fileSections(*real, viewStyle));
    case ItemClass::Catalog:
        return withoutEmpty({catalogSection(*real)});
    case ItemClass::CatalogFolder:
        return withoutEmpty({catalogFolderSection(*real)});
    default:
        return {};
    }
}

InspectorSections describeLooseFile(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle)
{
    return withoutEmpty(looseFileSections(item, read, viewStyle));
}

InspectorSections describeSeveralItems(qsizetype count)
{
    InspectorSection section(SectionID::SeveralItems, Text::General);
    section.addText(
        Text::Selection, Text::SelectedItemsCount(PMRStringMakeGroupedNumberString(quint64(count))));
    section.addText(Text::Size, Text::CountingContents.withEllipsis(), VXInspectorFieldTag::TotalSize);
    return {section};
}
