/*
 * Picks the sections for one item by its kind and drops those without rows, so that the functions
 * which build sections can return an empty one when they have nothing to show.
 */
#include "inspector/sections/descriptions.h"

#include "catalog/items/vextalitem.h"

static InspectorSections withoutEmpty(InspectorSections sections)
{
    sections.removeIf([](const InspectorSection &section) { return section.rows.isEmpty(); });
    return sections;
}

InspectorSections describeItem(const VextalItem &item, VXViewStyle viewStyle)
{
    if (item.isLooseFile())
        return describeLooseFile(item, item, viewStyle);
    // A search result only knows the name that its item had when it was found.
    const ItemRef real = VextalItem::itemWithPMRToken(item.realToken());
    // The class is that of the real item, so a search result is described like the item it stands
    // for.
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
