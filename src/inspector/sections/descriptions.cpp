#include "inspector/sections/descriptions.h"

#include "catalog/items/vextalitem.h"
#include "core/base/format.h"
#include "core/text/textformats.h"
#include "core/text/texts.h"

static InspectorSections withoutEmpty(InspectorSections sections)
{
    sections.removeIf([](const InspectorSection &section) { return section.rows.isEmpty(); });
    return sections;
}

InspectorSections describeItem(const VextalItem &item, VXViewStyle viewStyle)
{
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

InspectorSections describeSeveralItems(qsizetype count)
{
    InspectorSection section(SectionID::SeveralItems, 168);
    section.addText(
        559, formatText(StringFromTable(1100, 4803), {PMRStringMakeGroupedNumberString(quint64(count))}));
    section.addText(63, StringFromTableWithEllipsis(1100, 650), VXInspectorFieldTag::TotalSize);
    return {section};
}
