#include "editing/commands/metadatacommands.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/leftoutmedia.h"
#include "catalog/database/database.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/asseen.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/itemplace.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/media/filekinds.h"
#include "cataloging/update/changedfiles.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/placewriting.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "core/values/dates.h"
#include "editing/commands/clipboardvalues.h"
#include "editing/commands/commands.texts.h"
#include "editing/commands/metadatamenu.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/pastemetadatadialog.h"
#include "editing/panels/quickchanges.h"
#include "typing/editeditems.h"

#include <QUuid>

namespace {
using Values = const ItemRequest &;
using Holder = const VextalItem &;

constexpr int mostStars = 5;

// Write-protected files count, too: if people try to change one, a message says why that fails.
bool takesValues(Values request)
{
    return std::ranges::any_of(request.sample(), [](const ItemRef &item) { return item->isEditable(); });
}
bool holdsTagsOrXmp(Holder item)
{
    return RealItem(item).isItem() && !item.fileIsInsideArchive() && !isInCloud(item);
}
bool holdsExifValues(Holder item)
{
    return holdsXmp(item) && ask<MetadataTool>()->canWrite(item.fileName());
}
bool takesImageId(Holder item)
{
    return holdsExifValues(item) && fteIsPhotoSuffix(item.fileName());
}
bool canBeTurned(Holder item)
{
    return item.canTurn();
}
bool hasCaptureDate(Holder item)
{
    return item.EXIFCrDate().isValid();
}
bool isGeotagged(Holder item)
{
    return item.hasGeotag();
}
// Some videos can store a position only while a setting is on. Then the command tells which one.
bool canHaveGeotag(Holder item)
{
    return takesGeotag(item) || (holdsXmp(item) && item.isMovie());
}
bool isAnnotated(Holder item)
{
    return !item.iptcStringForType(IptcText::CustomFields).isEmpty();
}
bool hasValues(Holder item)
{
    return holdsTagsOrXmp(item) && !item.isFolder();
}

bool hasPlace(Holder item)
{
    return !item.iptcStringForType(IptcText::Location).isEmpty();
}

using ChangeFor = std::function<ItemChange(VextalItem &)>;

void write(const ItemList &items, const ChangeFor &changeFor)
{
    changeItems(items, {Text::WritingMetadata, Text::ToWriteMetadata}, changeFor);
}

// Changes the selected items that take the value, and names the others of which people expect it.
void write(
    Values request, bool (*takes)(Holder), const ChangeFor &changeFor, quint32 expected = LeftOutMedia::all)
{
    const LeftOutMedia others(takes, request.items, expected);
    write(thoseThat(takes, request.items), changeFor);
    others.tell();
}

void rate(Values request)
{
    const LeftOutMedia others(holdsXmp, request.items);
    ItemChange change;
    change.rating = request.tag;
    if (const ItemList takers = thoseThat(holdsXmp, request.items); !takers.isEmpty())
        writeQuickChange(EditedItems(takers), change);
    others.tell();
}

void describeRating(Values request, CommandState &state)
{
    // Views handle this key even when the menu is closed.
    const QString digit = '\t' + QString::number(request.tag);
    state.title = (request.tag == 0 ? Text::NoRating() : ratingString(request.tag)) + digit;
    state.checked = state.enabled && std::ranges::any_of(request.sample(), [&](const ItemRef &item) {
        return holdsXmp(*item) && item->rating() == request.tag;
    });
}

template <Turn turn>
void turnItems(Values request)
{
    const LeftOutMedia others(canBeTurned, request.items, LeftOutMedia::pictures);
    write(thoseThat(canBeTurned, request.items), [](const VextalItem &) {
        ItemChange change;
        change.turn = turn;
        return change;
    });
    if (turn == Turn::Left || turn == Turn::Right)
        others.tell(Text::PhotoNotRotated, Text::PhotosNotRotated, Text::WhyPhotosNotTurned);
    else
        others.tell(Text::PhotoNotFlipped, Text::PhotosNotFlipped, Text::WhyPhotosNotTurned);
}

void copyMetadata(Values request)
{
    const VextalItem &item = *request.items.first();
    const QString caption = item.iptcStringForType(IptcText::Caption);
    ClipboardValues::copy(
        ClipboardValues::Metadata, presetOfItem(item), caption.isEmpty() ? item.name() : caption);
}

void pasteMetadata(Values request)
{
    const ItemChange copied = changeOfPreset(ClipboardValues::value(ClipboardValues::Metadata));
    PasteMetadataDialog dialog(copied);
    if (!askAbout(request.items, dialog))
        return;
    const ItemChange chosen = PasteMetadataDialog::chosenOf(copied);
    const LeftOutMedia others = lackingValuesOf(chosen, request.items);
    write(thoseThat(holdsTagsOrXmp, request.items),
        [&chosen](const VextalItem &item) { return whatItTakes(item, chosen); });
    tellLackingValues(others);
}

void copyAnnotations(Values request)
{
    const QString lines = request.items.first()->iptcStringForType(IptcText::CustomFields);
    ClipboardValues::copy(ClipboardValues::Annotations, lines, lines);
}

// Pastes only annotations whose names are in use in this database.
void pasteAnnotations(Values request)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QStringList names = database ? database->annoationsFieldNames() : QStringList();
    ItemChange change;
    for (const QString &line : componentLines(ClipboardValues::value(ClipboardValues::Annotations))) {
        if (const QString name = annotationFieldName(line); names.contains(name))
            change.annotations.insert(name, annotationFieldValue(line));
    }
    write(request, holdsXmp, [&change](const VextalItem &) { return change; });
}

void copyCaptureDate(Values request)
{
    const QString date = request.items.first()->EXIFCaptureDateISO();
    ClipboardValues::copy(ClipboardValues::CaptureDate, date, date);
}

void pasteCaptureDate(Values request)
{
    ItemChange change;
    change.captureDate = convISODateStringToNSDate(ClipboardValues::value(ClipboardValues::CaptureDate));
    if (change.captureDate->isValid())
        write(
            request, holdsExifValues, [&change](const VextalItem &) { return change; },
            LeftOutMedia::pictures);
}

void addImageIds(Values request)
{
    ItemList items = thoseThat(takesImageId, request.items);
    items.removeIf([](const ItemRef &item) { return !item->exifTag(ExifText::ImageId).isEmpty(); });
    const auto question = [&] {
        return confirm(Text::AddImageIdsQuestion(), Text::AddImageIdsNote(), Text::Add);
    };
    if (items.isEmpty())
        displayMessage(Text::AllHaveImageIds());
    else if (askAbout(items, question))
        write(items, [](const VextalItem &) {
            ItemChange change;
            change.exifTexts = {{ExifText::ImageId, QUuid::createUuid().toString(QUuid::Id128)}};
            change.fillsGaps = true; // files may contain values that the catalog doesn't know
            return change;
        });
}

// Files that other programs have changed may contain newer values than the catalog. If people want to keep
// those, removes these files from `items`. Returns false if nothing should be written.
bool askAboutChangedFiles(ItemList &items)
{
    ItemList changed;
    const auto look = [&](Progress &progress) {
        changed = changedFilesAmong(items, progress);
        return progress.isCancelled() ? Result::Cancelled : Result::Ok;
    };
    if (runJob(ProgressLook{.title = Text::WritingMetadata()}, look) != Result::Ok)
        return false;
    if (changed.isEmpty())
        return true;
    const QString question = changed.size() == 1 ? Text::WriteIntoChangedFileQuestion(changed.first()->name())
                                                 : Text::WriteIntoChangedFilesQuestion(changed.size());
    QStringList buttons = {Text::Cancel(), Text::WriteMetadata()};
    if (changed.size() < items.size())
        buttons << Text::LeaveOutChangedFiles();
    const int answer = runAlert({question, Text::NewerValuesAreReplaced(), buttons, AlertStyle::Critical});
    if (answer == AlertAnswer::ThirdButton)
        items.removeIf([&](const ItemRef &item) { return changed.contains(item); });
    return answer == AlertAnswer::SecondButton || answer == AlertAnswer::ThirdButton;
}

void writeBack(Values request)
{
    ItemList items = thoseThat(holdsXmp, request.items);
    FileFinder finder; // only available files can be checked
    items.removeIf([&](const ItemRef &item) {
        return RealItem(*item).isItem() && !finder.bringMedium(RealItem(*item).catID);
    });
    if (askAbout(items, [&] { return askAboutChangedFiles(items); }))
        changeItems(
            items, {Text::WritingMetadata, Text::ToWriteMetadata, ChangeWhere::FileOnly}, valuesForFile);
}

void copyGeotag(Values request)
{
    const VextalItem &item = *request.items.first();
    const GeotagText geotag{.position = item.geotag().value_or(ExifPosition())};
    ClipboardValues::copy(ClipboardValues::Geotag, geotag.ofPosition(), item.GPSValueString());
}

void removeGeotags(Values request)
{
    const ItemList geotagged = thoseThat(isGeotagged, request.items);
    const ItemList items = thoseThat(takesGeotag, geotagged);
    const LeftOutMedia others(takesGeotag, geotagged, LeftOutMedia::pictures);
    const TextID why = whyNoGeotag(geotagged);
    if (items.isEmpty())
        return others.tell(why);
    const auto question = [&] { return confirm(Text::RemovePositionsQuestion(), {}, Text::RemovePosition); };
    if (!askAbout(items, question))
        return;
    changeItems(items, {Text::WritingPositions, Text::ToWriteGeotag}, [](const VextalItem &) {
        ItemChange change;
        change.removesPosition = true;
        return change;
    });
    others.tell(why);
}

void copyLocation(Values request)
{
    const VextalItem &item = *request.items.first();
    ClipboardValues::copy(
        ClipboardValues::Location, placeOfItem(item).ofPlace(), item.iptcStringForType(IptcText::Location));
}

template <const QString &type>
bool canPaste(Values request)
{
    return ClipboardValues::has(type) && takesValues(request);
}

const ItemCommand metadataRows[] = {
    {.name = "setStarRating",
        .title = Text::MenuRating,
        .place = MenuPart::Tools,
        .applies = any<holdsXmp>,
        .run = rate,
        .isPossible = takesValues,
        .describe = describeRating,
        .variants = {0, mostStars}},

    {"rotateLeft", Text::MenuRotateLeft, MenuPlace(Text::RotateMenu), any<canBeTurned>, turnItems<Turn::Left>,
        takesValues},
    {"rotateRight", Text::MenuRotateRight, MenuPlace(Text::RotateMenu), any<canBeTurned>,
        turnItems<Turn::Right>, takesValues},
    {"flipImageHorizontal", Text::MenuFlipHorizontally, MenuPlace(Text::RotateMenu), any<canBeTurned>,
        turnItems<Turn::MirrorHorizontally>, takesValues},
    {"flipImageVertical", Text::MenuFlipVertically, MenuPlace(Text::RotateMenu), any<canBeTurned>,
        turnItems<Turn::MirrorVertically>, takesValues},

    {"copyMetadata", Text::MenuCopyMetadata, metadataToCopy, any<hasValues>, copyMetadata, first<hasValues>},
    {"pasteMetadata", Text::MenuPasteMetadata, metadataToCopy, any<holdsTagsOrXmp>, pasteMetadata,
        canPaste<ClipboardValues::Metadata>},
    {"copyAnnotations", Text::MenuCopyAnnotations, metadataToCopy, any<holdsXmp>, copyAnnotations,
        first<isAnnotated>},
    {"pasteAnnotations", Text::MenuPasteAnnotations, metadataToCopy, any<holdsXmp>, pasteAnnotations,
        canPaste<ClipboardValues::Annotations>},
    {"copyEXIFDate", Text::MenuCopyCaptureDate, metadataToCopy, any<holdsExifValues>, copyCaptureDate,
        first<hasCaptureDate>},
    {"pasteEXIFDate", Text::MenuPasteCaptureDate, metadataToCopy, any<holdsExifValues>, pasteCaptureDate,
        canPaste<ClipboardValues::CaptureDate>},
    {"addImageID", Text::MenuAddImageIds, metadataOfFiles, any<takesImageId>, addImageIds, takesValues},
    {"writeMetadataBackToFile", Text::MenuWriteMetadataBack, metadataOfFiles, any<holdsXmp>, writeBack,
        takesValues},

    {"copyGPSGeotag", Text::MenuCopyPosition, MenuPlace(Text::PlaceMenu), any<canHaveGeotag>, copyGeotag,
        first<isGeotagged>},
    {"pasteGPSGeotag", Text::MenuPastePosition, MenuPlace(Text::PlaceMenu), any<canHaveGeotag>,
        [](Values r) {
            writePositionInto(
                r.items, ClipboardValues::geotag().value_or(ExifPosition()), AltitudeAndDirection::Replaced);
        },
        [](Values r) { return ClipboardValues::geotag() && takesValues(r); }},
    {"deleteGeotag", Text::MenuRemovePosition, MenuPlace(Text::PlaceMenu), any<canHaveGeotag>, removeGeotags,
        [](Values r) { return any<isGeotagged>(r) && takesValues(r); }},
    {"copyXMPLocation", Text::MenuCopyLocation, MenuPlace(Text::PlaceMenu), any<holdsXmp>, copyLocation,
        first<hasPlace>},
    {"pasteXMPLocation", Text::MenuPasteLocation, MenuPlace(Text::PlaceMenu), any<holdsXmp>,
        [](Values r) {
            const QString text = ClipboardValues::value(ClipboardValues::Location);
            pasteLocationInto(r.items, GeotagText::read(text).value_or(GeotagText()));
        },
        canPaste<ClipboardValues::Location>},
};
}

ItemChange whatItTakes(const VextalItem &item, ItemChange change)
{
    if (!item.canXMP()) {
        const ItemChange all = std::exchange(change, {});
        change.tags = all.tags;
        change.comment = all.comment;
        change.labelIndex = all.labelIndex;
    }
    if (!holdsExifValues(item))
        change.captureDate.reset();
    if (!takesGeotag(item))
        change.position.reset();
    change.removesPosition = change.position.has_value(); // so no altitude of the former place remains
    return change;
}

LeftOutMedia lackingValuesOf(const ItemChange &change, const ItemList &items)
{
    const bool needsXmp = !static_cast<const MetadataChange &>(change).isEmpty();
    return {[needsXmp](Holder item) { return !needsXmp || item.canXMP(); }, items};
}

void tellLackingValues(const LeftOutMedia &items)
{
    items.tell(Text::LacksValues, Text::LackValues, Text::WhyFilesNotChanged);
}

std::span<const ItemCommand> metadataCommands()
{
    return metadataRows;
}
