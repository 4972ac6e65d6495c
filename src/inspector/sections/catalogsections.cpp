#include "inspector/sections/descriptions.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/folderdata.h"
#include "catalog/storage/catalogfolders.h"
#include "controls/look/itemicons.h"
#include "core/text/textformats.h"
#include "core/text/texts.h"
#include "inspector/sections/sectionactions.h"

using Tag = VXInspectorFieldTag;

namespace {
struct CatalogRow {
    quint32 title;
    int selector; // CatalogString
};

constexpr CatalogRow discRows[] = {
    {115, CatalogString::Genre},
    {113, CatalogString::Year},
    {81, CatalogString::MediaType},
    {117, CatalogString::DiscDuration},
    {125, CatalogString::Tracks},
    {503, CatalogString::MediaCatalogNumber},
    {3001, CatalogString::Barcode},
};

constexpr CatalogRow volumeRows[] = {
    {81, CatalogString::MediaType},
    {246, CatalogString::VolumeName},
    {2198, CatalogString::MountInformation},
    {1061, CatalogString::DiskSerialNumber},
    {2192, CatalogString::MoreText},
    {82, CatalogString::FileSystem},
    {63, CatalogString::VolumeSize},
    {55, CatalogString::FreeSpace},
    {58, CatalogString::Files},
    {59, CatalogString::Folders},
    {402, CatalogString::UsedSpace},
    {64, CatalogString::VolumeCreated},
    {65, CatalogString::VolumeModified},
    {3001, CatalogString::Barcode},
};

constexpr CatalogRow catalogFileRows[] = {
    {64, CatalogString::Created},
    {83, CatalogString::CreatedByVersion},
    {65, CatalogString::Modified},
    {83, CatalogString::ModifiedByVersion},
    {914, CatalogString::Updated},
    {83, CatalogString::UpdatedByVersion},
    {519, CatalogString::FileSize},
    {85, CatalogString::FileName},
    {275, CatalogString::HasBlocks},
};

void addRows(InspectorSection &section, quint32 catalog, std::span<const CatalogRow> rows)
{
    for (const auto &[title, selector] : rows)
        section.addText(title, dbGetCatalogString(catalog, selector));
}

void addIconAndName(InspectorSection &section, const VextalItem &item)
{
    section.rows.append({.kind = InspectorRow::Kind::Identity,
        .text = item.name(),
        .tag = Tag::Name,
        .name = StringFromTable(1100, 80),
        .icon = iconForItem(item)});
    section.commands = {InspectorCommand::CopyIcon};
    if (item.isEditable())
        section.commands +=
            {InspectorCommand::PasteIcon, InspectorCommand::None, InspectorCommand::ClearIcon};
    else
        section.addLockNote();
}

void addLabelAndComment(InspectorSection &section, const VextalItem &item)
{
    section.addLabel(item.currentLabelIndex());
    section.addField(Tag::Comment, item);
}

void addFolderPath(InspectorSection &section, const VextalItem &catalog)
{
    // While its volume is away, only the place on that volume is known.
    const quint32 id = catalog.itemID();
    const QString mounted = dbGetCatalogIsJustFolder(id) ? catalogStartPath(id) : QString();
    section.addText(245, mounted.isEmpty() ? dbGetCatalogString(id, CatalogString::FolderPath) : mounted);
}

void addCatalogTexts(InspectorSection &section, const VextalItem &catalog)
{
    for (const Tag tag : {Tag::CatalogLocation, Tag::SerialNumber, Tag::Extra1, Tag::Extra2, Tag::Extra3,
             Tag::Extra4, Tag::Extra5})
        section.addField(tag, catalog);
}

void addCatalogFiles(InspectorSection &section, const CatFolderStatistics &sums, bool canRelease)
{
    section.addHeading(StringFromTable(1100, 196));
    section.addText(63, exactSizeText(sums.catalogFileSizes));
    QString loaded = PMRStringMakeGroupedNumberString(sums.loadedCatalogs);
    if (sums.loadedBytes != 0)
        loaded += '\n' + exactSizeText(sums.loadedBytes);
    section.addText(57, loaded);
    if (sums.loadedBytes != 0 && canRelease) {
        section.rows.append({.kind = InspectorRow::Kind::Button,
            .text = titleOfCommand(InspectorCommand::ReleaseMemory),
            .command = InspectorCommand::ReleaseMemory});
    }
}

void addVolumesAndContents(InspectorSection &section, const CatFolderStatistics &sums)
{
    const quint64 used = sums.sizeOfVolumes - qMin(sums.freeSpace, sums.sizeOfVolumes);
    section.addHeading(StringFromTable(1100, 95));
    section.addText(63, exactSizeText(sums.sizeOfVolumes));
    section.addText(198, exactSizeText(used));
    section.addText(55, exactSizeText(sums.freeSpace));
    section.addHeading(StringFromTable(1100, 197));
    section.addText(58, PMRStringMakeGroupedNumberString(sums.files));
    section.addText(59, PMRStringMakeGroupedNumberString(sums.foldersInCatalogs));
    section.addText(56, PMRStringMakeGroupedNumberString(sums.files + sums.foldersInCatalogs));
    section.addText(402, exactSizeText(sums.usedSizes));
}

void addDatabaseSettings(InspectorSection &section)
{
    section.addHeading(StringFromTable(1100, 185));
    section.addCheckBox(562, "CoreSyncOn");
    section.addText(195, "-", Tag::SyncStatus);
    section.addHeading(StringFromTable(1100, 154));
    section.addCheckBox(2013, "shwFldersInCats");
}
}

InspectorSection catalogSection(const VextalItem &catalog)
{
    InspectorSection section(SectionID::Catalog, 168);
    const quint32 id = catalog.itemID();
    if (!CatalogList::singleton().find(id))
        return section;
    addIconAndName(section, catalog);
    addFolderPath(section, catalog);
    addLabelAndComment(section, catalog);
    if (dbCatalogIsAudioCD(id))
        addRows(section, id, discRows);
    else
        addRows(section, id, volumeRows);

    section.addHeading(StringFromTable(1001, 57));
    if (dbHasCatalogFeature(id, CatalogFeature::CurrentFormat))
        section.addText(140, StringFromTable(1100, 669));
    addRows(section, id, catalogFileRows);
    const QString yes = StringFromTable(1100, 243), no = StringFromTable(1100, 244);
    if (dbHasCatalogFeature(id, CatalogFeature::VolumeAlias))
        section.addText(320, yes);
    section.addText(287, dbHasCatalogFeature(id, CatalogFeature::Checksums) ? yes : no);
    addCatalogTexts(section, catalog);
    return section;
}

InspectorSection catalogExcerptSection(const VextalItem &catalog)
{
    InspectorSection section(SectionID::CatalogExcerpt, 266);
    section.addField(Tag::Name, catalog);
    addLabelAndComment(section, catalog);
    addCatalogTexts(section, catalog);
    addFolderPath(section, catalog);
    for (InspectorRow &row : section.rows)
        row.tag = Tag::None; // tags stand for fields of the selected item
    return section;
}

InspectorSection catalogFolderSection(const VextalItem &folder)
{
    InspectorSection section(SectionID::CatalogFolder, 168);
    const quint32 id = folder.itemID();
    const bool isDatabase = id == 0;
    CatFolderStatistics sums;
    if (dbGetCatFolderStatistics(id, &sums) != 0)
        return section;
    if (isDatabase) {
        section.addText(245, lsGetCatFolderPath(id));
    } else {
        addIconAndName(section, folder);
        addLabelAndComment(section, folder);
        section.addText(64, PMRStringMakeCFDateTimeString(folder.creationDate(), true, true));
        section.addText(65, PMRStringMakeCFDateTimeString(folder.modificationDate(), true, true));
    }
    section.addText(247, PMRStringMakeGroupedNumberString(sums.catalogs));
    section.addText(59, PMRStringMakeGroupedNumberString(sums.folders));
    addCatalogFiles(section, sums, isDatabase);
    addVolumesAndContents(section, sums);
    if (isDatabase)
        addDatabaseSettings(section);
    return section;
}
