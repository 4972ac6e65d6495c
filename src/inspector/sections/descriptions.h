#pragma once

#include "inspector/sections/inspectorrows.h"

enum class VXViewStyle;
struct CatFolderStatistics;
struct CommonValues;

// The sections for a selection: a function of the items and the preferences, which needs no window.

// None for what has no details, such as the found set. A window without view styles passes None.
InspectorSections describeItem(const VextalItem &item, VXViewStyle viewStyle);
// Of a file that is in no catalogue; `read` is the same file with its metadata, or else the item itself.
InspectorSections describeLooseFile(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle);
InspectorSections describeSeveralItems(qsizetype count); // until they have been compared
InspectorSections describeSeveralItems(
    const ItemList &items, const CommonValues &common, const QStringList &annotationNames);

// The parts of describeItem(), which drops those without rows.
InspectorSections fileSections(const VextalItem &item, VXViewStyle viewStyle);
InspectorSections looseFileSections(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle);
InspectorSections metadataSections(const VextalItem &item);
InspectorSection catalogSection(const VextalItem &catalog);
InspectorSection catalogFolderSection(const VextalItem &folder);
InspectorSection catalogExcerptSection(const VextalItem &catalog); // below the sections of an item in it
void addVolumesAndContents(InspectorSection &section, const CatFolderStatistics &sums);
bool isShown(const InspectorField &field); // of the XMP section
