/*
 * Builds the sections for a file in a catalog and for a loose file. Both put a preview first, if
 * there is one, then the general rows and then what sectionsOfContents() gathers from the
 * metadata. withoutHidden() removes sections that are switched off, while sections that stay
 * without rows are left to describeItem() and describeLooseFile() to drop. A loose file arrives
 * twice, as the item and as the copy that was read, and the rows take their values from one or the
 * other.
 */
#include "inspector/sections/descriptions.h"

#include "catalog/entries/itemreads.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/sections/editability.h"
#include "inspector/sections/sections.texts.h"

using Tag = VXInspectorFieldTag;

static bool showsPreviewBeside(VXViewStyle style)
{
    // These styles show the preview in any case, the others only while the preference is off.
    return style == VXViewStyle::None || style == VXViewStyle::List || style == VXViewStyle::Columns
        || !Prefs::inspectorIconOnlyInLists.get();
}

static InspectorSection previewSection(const VextalItem &item, VXViewStyle viewStyle)
{
    InspectorSection section(SectionID::Preview, Text::Preview);
    if (!sectionVisible(section.id) || !showsPreviewBeside(viewStyle) || !item.hasPhotoThumbnail())
        return section;
    // Without data, the section gets neither a row nor a command, and so disappears later.
    if (const QByteArray picture = item.photoThumbnailData(); !picture.isEmpty()) {
        // The number is 1 if the photo has a geotag and 0 if not.
        section.rows.append({.kind = InspectorRow::Kind::Preview,
            .name = section.title,
            .number = item.hasGeotag(),
            .media = picture});
        section.commands = {InspectorCommand::MarkFaces};
    }
    return section;
}

static void addWhatPeopleWrote(InspectorSection &section, const VextalItem &item, bool isOnline)
{
    const bool isEditable = item.isEditable();
    if (!isEditable)
        section.addNoteOnEditing(whyNotEditable(item));
    section.addField(Tag::Name, item.stringForType(StringType::PlainName), isEditable);
    // isOnline already excludes files in archives, so the last test matters for the other
    // alternative.
    if ((isOnline || item.isOnDropbox()) && !item.fileIsInsideArchive())
        section.commands = {InspectorCommand::RenameRealFile};
    if (item.allowsLabel())
        section.addLabel(item.currentLabelIndex(), isEditable);
    if (item.isMetaCatalogItem())
        return;
    section.addField(Tag::Comment, item, isEditable);
    // Tags need more than the name and comment do: isOnline also demands that the file can be
    // reached.
    section.addTokens(Tag::FinderTags, item.finderTags(), isOnline);
}

static void addDates(InspectorSection &section, const VextalItem &item)
{
    section.addText(
        Text::Created, PMRStringMakeCFDateTimeString(item.creationDate(), true, true), Tag::Created);
    section.addText(
        Text::Modified, PMRStringMakeCFDateTimeString(item.modificationDate(), true, true), Tag::Modified);
}

static void addSizeAndDates(InspectorSection &section, const VextalItem &item)
{
    if (item.isAudioTrack())
        return;
    // An unknown size is shown as 0, whereas looseFileSection() leaves out the row.
    section.addText(Text::Size, exactSizeText(item.size().value_or(0)), Tag::Size);
    // This is a placeholder; the contents aren't counted here.
    if (item.isFolder())
        section.addText(Text::Contents, Text::CountingContents.withEllipsis(), Tag::FolderContents);
    addDates(section, item);
}

// If an item has no path on this computer, the text must not look like one.
static void addPlace(InspectorSection &section, const VextalItem &item)
{
    const bool hasPath = !item.isAudioTrack() && !item.isMetaCatalogItem();
    // Without a path, one row says where the item is in its catalog, and a second row says why it
    // is offline.
    if (const QString path = hasPath ? item.realFinderPath(false) : QString(); !path.isEmpty())
        return section.addText(Text::Path, shownName(path));
    QStringList names = {item.name()};
    // Names are put in front while going up, so a.jpg in the folder Trips of the catalog Disk
    // becomes "Disk › Trips › a.jpg". The loop ends at the first parent that isn't an item of a
    // catalog, and the catalog's name is added last.
    for (ItemRef above = item.parentInScope(); above && above->isCatalogItem();
         above = above->parentInScope())
        names.prepend(above->name());
    names.prepend(item.catalogName());
    section.addText(Text::PlaceInCatalog, shownName(names.join(u" › ")));
    section.addText(Text::Status, whyOffline(item.catalogID()));
}

static InspectorSection fileSection(const VextalItem &item)
{
    InspectorSection section(SectionID::File, Text::General);
    const bool isOnline = itemIsOnline(item);
    // One reader serves all the itemString() calls below.
    const ItemReader reader(item.itemID(), item.itemSubID());
    addWhatPeopleWrote(section, item, isOnline);
    addSizeAndDates(section, item);
    if (!item.isMetaCatalogItem()) {
        section.addText(Text::Track, itemString(reader, ItemString::TrackNumber));
        section.addText(Text::Genre, itemString(reader, ItemString::DiscGenre));
        section.addText(Text::Year, itemString(reader, ItemString::DiscYear));
        section.addText(Text::Version, itemString(reader, ItemString::Version));
        section.addText(Text::Kind, itemString(reader, ItemString::Kind));
        section.addText(Text::ISRC, itemString(reader, ItemString::Isrc), Tag::Isrc);
    }
    addPlace(section, item);
    section.addText(Text::FileCheck, itemString(reader, ItemString::Checksum), Tag::Checksum);
    section.addText(Text::Archive, itemString(reader, ItemString::ContainerKind));
    // Media that aren't audio, and items without a media record, get no such row.
    if (const auto media = item.copyMediaInfoRecord(); media && miIsAudioMediaInfo(*media))
        section.addText(Text::MediaInformation(), miGetMediaInfoStringRef(*media, item.details()));
    if (const QByteArray sound = item.audioPreview(); !sound.isEmpty())
        section.rows.append({.kind = InspectorRow::Kind::Sound, .title = Text::Preview(), .media = sound});
    return section;
}

static InspectorSection passageSection(
    const QString &id, TextID title, const QString &text, Tag tag = Tag::None)
{
    InspectorSection section(id, title);
    section.addPassage(text, tag);
    return section;
}

static InspectorSection excerptSection(const VextalItem &item)
{
    InspectorSection section =
        passageSection(SectionID::Content, Text::TextContent, item.contentExcerpt(), Tag::Excerpt);
    if (item.isEditable() && !item.isLooseFile())
        section.commands = {InspectorCommand::EditExcerpt};
    return section;
}

// It opens and closes together with the annotations, but is shown even if they are hidden.
static InspectorSection taggerSection(const ItemDetails &details)
{
    InspectorSection section(SectionID::Annotations, "Veridane Tagger");
    // The description decides: without it, the other three texts aren't shown either.
    if (!details.has(ItemDetail::SidecarDescription))
        return section;
    section.addText("Description", details.text(ItemDetail::SidecarDescription));
    section.addText("Audio Transcription", details.text(ItemDetail::SidecarTranscription));
    section.addText("Tags", details.text(ItemDetail::SidecarTags));
    section.addText("Speaker", details.text(ItemDetail::SidecarSpeakers));
    return section;
}

static InspectorSections withoutHidden(InspectorSections sections)
{
    sections.removeIf([](const InspectorSection &section) { return !sectionVisible(section.id); });
    return sections;
}

static InspectorSections sectionsOfContents(const VextalItem &item)
{
    const ItemDetails details = item.details();
    // taggerSection() has the ID of the annotations, so it must stay outside withoutHidden(),
    // which would remove it together with them.
    return withoutHidden(metadataSections(item)) + InspectorSections{taggerSection(details)}
    + withoutHidden({
        excerptSection(item),
        passageSection(
            SectionID::AutomaticTags, Text::AutomaticTags, details.text(ItemDetail::AutomaticTags)),
    });
}

InspectorSections fileSections(const VextalItem &item, VXViewStyle viewStyle)
{
    // An item that can't be read has no sections at all, not even a preview.
    if (!ItemReader(item.itemID(), item.itemSubID()))
        return {};
    // previewSection() checks its own visibility and sectionsOfContents() has filtered its parts,
    // so only the other two sections are filtered here.
    return InspectorSections{previewSection(item, viewStyle)} + withoutHidden({fileSection(item)})
        + sectionsOfContents(item)
        + withoutHidden({catalogExcerptSection(*VextalItem::itemWithCatalog(item.catalogID()))});
}

// People edit `read`.
static InspectorSection looseFileSection(const VextalItem &item, const VextalItem &read)
{
    const bool isHit = item.isRealFinderFoundItem(), isEditable = read.isEditable();
    InspectorSection section(isHit ? SectionID::LiveHit : SectionID::File, Text::General);
    // The list of results wouldn't find a renamed file.
    section.addField(Tag::Name, item.name(), isEditable && !isHit);
    section.addText(Text::Kind, isHit ? Text::FileOnDisk() : item.filekind());
    // For a search hit, the label can be edited even if `read` isn't editable.
    if (item.allowsLabel())
        section.addLabel(item.currentLabelIndex(), isHit || isEditable);
    // Comment and tags come from `read`, because edits go there, whereas the name, kind, label,
    // size, dates and path come from `item`.
    section.addField(Tag::Comment, read, isEditable);
    section.addTokens(Tag::FinderTags, read.finderTags(), isEditable);
    if (const std::optional<quint64> size = item.size())
        section.addText(Text::Size, exactSizeText(*size), Tag::Size);
    addDates(section, item);
    section.addText(Text::Path, shownName(item.realFinderPath()));
    return section;
}

InspectorSections looseFileSections(const VextalItem &item, const VextalItem &read, VXViewStyle viewStyle)
{
    // This section doesn't pass through withoutHidden(), so it appears whatever sectionVisible()
    // says.
    InspectorSections sections{looseFileSection(item, read)};
    if (!read.isFinderVextalItem()) // a live search result would create its thumbnail now
        return sections;
    InspectorSections contents = sectionsOfContents(read);
    // Hits keep only the Exif section of the contents; their preview is added separately below and
    // stays.
    if (item.isRealFinderFoundItem())
        contents.removeIf([](const InspectorSection &section) { return section.id != SectionID::Exif; });
    return InspectorSections{previewSection(read, viewStyle)} + sections + contents;
}
