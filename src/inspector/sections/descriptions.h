#pragma once

#include "inspector/sections/inspectorrows.h"

enum class VXViewStyle;
struct CatFolderStatistics;
struct CommonValues;

// The sections for a selection. They depend only on the items and the preferences, and need no window.

// Returns no sections for items without details, such as the list of search results. A window without view
// styles passes VXViewStyle::None.
InspectorSections describeItem(const VextalItem &item, VXViewStyle viewStyle);
// For a file that isn't in a catalog. `read` is the same file with its metadata, or `item` itself until that
// has been read.
InspectorSections describeLooseFile(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle);
InspectorSections describeSeveralItems(qsizetype count); // shown until the items have been compared
InspectorSections describeSeveralItems(
    const ItemList &items, const CommonValues &common, const QStringList &annotationNames);

// The parts of describeItem(), which leaves out sections without rows.
InspectorSections fileSections(const VextalItem &item, VXViewStyle viewStyle);
InspectorSections looseFileSections(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle);
InspectorSections metadataSections(const VextalItem &item);
InspectorSection catalogSection(const VextalItem &catalog);
InspectorSection catalogFolderSection(const VextalItem &folder);
// Shown below the sections of an item in this catalog.
InspectorSection catalogExcerptSection(const VextalItem &catalog);
void addVolumesAndContents(InspectorSection &section, const CatFolderStatistics &sums);
bool isShown(const InspectorField &field); // whether a field of the XMP section is shown
