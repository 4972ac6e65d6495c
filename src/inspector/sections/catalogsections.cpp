#include "inspector/sections/descriptions.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/folderdata.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/request/cloudcatalogs.h"
#include "controls/look/itemicons.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"
#include "core/text/textformats.h"
#include "core/values/values.texts.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/sections/editability.h"
#include "inspector/sections/sectionactions.h"
#include "inspector/sections/sections.texts.h"
#include "metadata/audio/audio.texts.h"

using Tag = VXInspectorFieldTag;

namespace {
struct CatalogRow {
    TextID title;
    CatalogString::Code selector;
};

constexpr CatalogRow discRows[] = {
    {Text::Medium, CatalogString::MediaType},
    {Text::Duration, CatalogString::DiscDuration},
    {Text::Tracks, CatalogString::Tracks},
    {Text::MediaCatalogNumber, CatalogString::MediaCatalogNumber},
    {Text::Barcode, CatalogString::Barcode},
};

constexpr CatalogRow volumeRows[] = {
    {Text::Volume, CatalogString::VolumeName},
    {Text::Server, CatalogString::MountInformation},
    {Text::HardwareSerialNumber, CatalogString::DiskSerialNumber},
    {Text::CatalogedOn, CatalogString::MoreText},
    {Text::FileSystem, CatalogString::FileSystem},
    {Text::Size, CatalogString::VolumeSize},
    {Text::FreeOnVolume, CatalogString::FreeSpace},
    {Text::Files, CatalogString::Files},
    {Text::Folders, CatalogString::Folders},
    {Text::SizeOfContents, CatalogString::UsedSpace},
    {Text::Created, CatalogString::VolumeCreated},
    {Text::Modified, CatalogString::VolumeModified},
    {Text::Barcode, CatalogString::Barcode},
};

constexpr CatalogRow catalogFileRows[] = {
    {Text::Created, CatalogString::Created},
    {Text::Program, CatalogString::CreatedByVersion},
    {Text::Modified, CatalogString::Modified},
    {Text::Program, CatalogString::ModifiedByVersion},
    {Text::Updated, CatalogString::Updated},
    {Text::Program, CatalogString::UpdatedByVersion},
    {Text::FileSize, CatalogString::FileSize},
    {Text::FileName, CatalogString::FileName},
    {Text::Thumbnails, CatalogString::HasBlocks},
};

// Of a whole volume, we only know how much space is used, also by the file system and by files that were
// ignored.
TextID titleOf(const CatalogRow &row, quint32 catalog)
{
    const bool isUseOfVolume = row.selector == CatalogString::UsedSpace
        && dbCopyCatExtras(catalog, CatalogField::ContentSize).isNull();
    return isUseOfVolume ? Text::UsedOnVolume : row.title;
}

void addRows(InspectorSection &section, quint32 catalog, std::span<const CatalogRow> rows)
{
    for (const CatalogRow &row : rows)
        section.addText(titleOf(row, catalog), dbGetCatalogString(catalog, row.selector));
}

void addButton(InspectorSection &section, InspectorCommand command)
{
    section.rows.append(
        {.kind = InspectorRow::Kind::Button, .text = titleOfCommand(command), .command = command});
}

void addIconAndName(InspectorSection &section, const VextalItem &item)
{
    section.rows.append({.kind = InspectorRow::Kind::Identity,
        .text = shownName(item.name()),
        .tag = Tag::Name,
        .name = Text::Name(),
        .icon = iconForItem(item),
        .isEditable = item.isEditable()});
    section.commands = {InspectorCommand::CopyIcon};
    if (item.isEditable())
        section.commands +=
            {InspectorCommand::PasteIcon, InspectorCommand::None, InspectorCommand::ClearIcon};
    else
        section.addNoteOnEditing(whyNotEditable(item));
}

void addLabelAndComment(InspectorSection &section, const VextalItem &item, bool isEditable)
{
    section.addLabel(item.currentLabelIndex(), isEditable);
    section.addField(Tag::Comment, item, isEditable);
}

void addFolderPath(InspectorSection &section, const VextalItem &catalog)
{
    // While the volume isn't available, only the path on the volume is known.
    const quint32 id = catalog.itemID();
    const QString mounted = dbGetCatalogIsJustFolder(id) ? catalogStartPath(id) : QString();
    section.addText(Text::Path,
        shownName(mounted.isEmpty() ? dbGetCatalogString(id, CatalogString::FolderPath) : mounted));
}

void addCatalogTexts(InspectorSection &section, const VextalItem &catalog, bool isEditable)
{
    for (const Tag tag : {Tag::CatalogLocation, Tag::SerialNumber, Tag::Extra1, Tag::Extra2, Tag::Extra3,
             Tag::Extra4, Tag::Extra5})
        section.addField(tag, catalog, isEditable);
}

void addGenre(InspectorSection &section, const VextalItem &disc)
{
    QStringList genres;
    for (quint32 code = 0; code < Text::Genres.size(); ++code)
        genres << Text::Genres[code];
    genres.sort();
    const QString genre = dbGetCatalogString(disc.itemID(), CatalogString::Genre);
    section.rows.append({.kind = InspectorRow::Kind::Choice,
        .title = Text::Genre(),
        .text = genre,
        .tag = Tag::DiscGenre,
        .number = int(genres.indexOf(genre)),
        .isEditable = true,
        .choices = genres});
}

void addMediaType(InspectorSection &section, const VextalItem &catalog)
{
    const QString before = dbGetCatalogIsJustFolder(catalog.itemID()) ? Text::FolderOnMedium() : QString();
    QStringList media;
    for (quint32 type = 0; type < Text::MediaNames.size(); ++type)
        media << (type == VolumeType::AudioCD ? QString() : before + Text::MediaNames[type]);
    section.rows.append({.kind = InspectorRow::Kind::Choice,
        .title = Text::Medium(),
        .text = dbGetCatalogString(catalog.itemID(), CatalogString::MediaType),
        .tag = Tag::MediaType,
        .number = int(dbGetCatalogMediaType(catalog.itemID())),
        .isEditable = true,
        .choices = media});
}

void addDisc(InspectorSection &section, const VextalItem &disc)
{
    if (disc.isEditable())
        addGenre(section, disc);
    else
        section.addText(Text::Genre, dbGetCatalogString(disc.itemID(), CatalogString::Genre));
    section.addField(Tag::DiscYear, disc, disc.isEditable());
    addRows(section, disc.itemID(), discRows);
}

void addVolume(InspectorSection &section, const VextalItem &catalog)
{
    if (catalog.isEditable())
        addMediaType(section, catalog);
    else
        section.addText(Text::Medium, dbGetCatalogString(catalog.itemID(), CatalogString::MediaType));
    addRows(section, catalog.itemID(), volumeRows);
}

void addCatalogFiles(InspectorSection &section, const CatFolderStatistics &sums, bool canRelease)
{
    section.addHeading(Text::CatalogFiles());
    section.addText(Text::Size, exactSizeText(sums.catalogFileSizes));
    QString loaded = PMRStringMakeGroupedNumberString(sums.loadedCatalogs);
    if (sums.loadedBytes != 0)
        loaded += '\n' + exactSizeText(sums.loadedBytes);
    section.addText(Text::InMemory, loaded);
    if (sums.loadedBytes != 0 && canRelease)
        addButton(section, InspectorCommand::ReleaseMemory);
}

void addDatabaseSettings(InspectorSection &section)
{
    section.addHeading(Text::Synchronization());
    section.addCheckBox(Text::WatchDatabaseFolder, Prefs::coreSync);
    section.addText(Text::Status, "-", Tag::SyncStatus);
    section.addHeading(Text::SourceList());
    section.addCheckBox(Text::ShowFoldersInCatalogs, Prefs::showFoldersInCatalogs);
}
}

void addVolumesAndContents(InspectorSection &section, const CatFolderStatistics &sums)
{
    const quint64 used = sums.sizeOfVolumes - qMin(sums.freeSpace, sums.sizeOfVolumes);
    section.addHeading(Text::Volumes());
    section.addText(Text::Size, exactSizeText(sums.sizeOfVolumes));
    section.addText(Text::UsedOnVolume, exactSizeText(used));
    section.addText(Text::FreeOnVolume, exactSizeText(sums.freeSpace));
    section.addHeading(Text::Contents());
    section.addText(Text::Files, PMRStringMakeGroupedNumberString(sums.files));
    section.addText(Text::Folders, PMRStringMakeGroupedNumberString(sums.foldersInCatalogs));
    section.addText(Text::Total, PMRStringMakeGroupedNumberString(sums.files + sums.foldersInCatalogs));
    section.addText(Text::SizeOfContents, exactSizeText(sums.usedSizes));
}

InspectorSection catalogSection(const VextalItem &catalog)
{
    InspectorSection section(SectionID::Catalog, Text::General);
    const quint32 id = catalog.itemID();
    if (!CatalogList::singleton().find(id))
        return section;
    addIconAndName(section, catalog);
    addFolderPath(section, catalog);
    section.addText(Text::Status, whyOffline(id));
    addLabelAndComment(section, catalog, catalog.isEditable());
    if (dbCatalogIsAudioCD(id))
        addDisc(section, catalog);
    else
        addVolume(section, catalog);

    section.addHeading(Text::Catalog());
    if (dbHasCatalogFeature(id, CatalogFeature::CurrentFormat))
        section.addText(Text::Format, Text::ExtendedFormat());
    addRows(section, id, catalogFileRows);
    const QString yes = Text::Yes(), no = Text::No();
    if (dbHasCatalogFeature(id, CatalogFeature::VolumeAlias))
        section.addText(Text::AutomaticMounting, yes);
    section.addText(Text::FileCheck, dbHasCatalogFeature(id, CatalogFeature::Checksums) ? yes : no);
    addCatalogTexts(section, catalog, catalog.isEditable());
    // Audio CDs and cloud stores have no cataloging settings.
    if (!dbCatalogIsAudioCD(id) && !isCloudCatalog(id))
        addButton(section, InspectorCommand::EditCatalogingPrefs);
    return section;
}

InspectorSection catalogExcerptSection(const VextalItem &catalog)
{
    InspectorSection section(SectionID::CatalogExcerpt, Text::Catalog);
    section.addField(Tag::Name, catalog, false);
    addLabelAndComment(section, catalog, false);
    addCatalogTexts(section, catalog, false);
    addFolderPath(section, catalog);
    for (InspectorRow &row : section.rows)
        row.tag = Tag::None; // tags refer to fields of the selected item
    return section;
}

InspectorSection catalogFolderSection(const VextalItem &folder)
{
    InspectorSection section(SectionID::CatalogFolder, Text::General);
    const quint32 id = folder.itemID();
    const bool isDatabase = id == 0;
    CatFolderStatistics sums;
    if (dbGetCatFolderStatistics(id, &sums) != 0)
        return section;
    if (isDatabase) {
        section.addText(Text::Path, lsGetCatFolderPath(id));
    } else {
        addIconAndName(section, folder);
        addLabelAndComment(section, folder, folder.isEditable());
        section.addText(Text::Created, PMRStringMakeCFDateTimeString(folder.creationDate(), true, true));
        section.addText(Text::Modified, PMRStringMakeCFDateTimeString(folder.modificationDate(), true, true));
    }
    section.addText(Text::Catalogs, PMRStringMakeGroupedNumberString(sums.catalogs));
    section.addText(Text::Folders, PMRStringMakeGroupedNumberString(sums.folders));
    addCatalogFiles(section, sums, isDatabase);
    addVolumesAndContents(section, sums);
    if (isDatabase)
        addDatabaseSettings(section);
    return section;
}
