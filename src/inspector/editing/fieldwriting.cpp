/*
 * Writes a value that people changed in a row, to one item or to many, and tells them what
 * couldn't be saved. With EditedItems, writeField() packs the row and the value into a list of
 * variants, from which the functions of fieldEdit later rebuild the row and call the other
 * writeField(). That one chooses the way by kind, tag and number of items: words, label, place,
 * catalog record, or an ItemChange. Those changes end in writeChange(), which sorts out files that
 * can't be changed or are offline.
 */
#include "inspector/editing/fieldwriting.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/leftoutmedia.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/itemplace.h"
#include "catalog/items/realitem.h"
#include "catalog/items/taggercache.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/metadatafields.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/unsavedtext.h"
#include "controls/displays/transparentnotification.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/text/countedtext.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/editing/wordchanges.h"
#include "inspector/sections/inspectorrows.h"
#include "online/places/placecompletions.h"
#include "online/places/placesengine.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <set>

using Tag = VXInspectorFieldTag;

namespace {
// Success and canceling are passed over silently; a result that converts to true is an error.
void tellFailure(Result result, const VextalItem &item, const QString &typed = {})
{
    if (result && result != Result::Cancelled)
        tellUnsavedText(Text::ToWriteMetadata, result, item.name(), typed);
}

// A long text is only shown in part, so the rest is added again. If people delete everything, they mean the
// whole text.
QString wholeExcerpt(const VextalItem &item, const QString &shown, const QString &edited)
{
    // The stored text is read again, since the row has only its beginning. With "abcdef" stored,
    // "abc" shown and "abX" typed, the result is "abXdef". If the stored text no longer begins
    // with the shown one, the rest can't be matched, and the typed text is taken alone.
    const QString stored = ItemReader(item.itemID(), item.itemSubID()).text(ItemField::TextExcerpt);
    return edited.isEmpty() || !stored.startsWith(shown) ? edited : edited + stored.sliced(shown.size());
}

// Writes values that only the catalog stores. Returns false for all others.
bool writeIntoCatalog(VextalItem &item, const InspectorRow &row, const QVariant &value)
{
    // True means that the tag was handled here, even if writing failed, because the error has been
    // told by then. The caller must not try another way after that. The cast to StringType::Code
    // works because these tags have the same numbers as the string types.
    switch (row.tag) {
    case Tag::Name:
        renameAndTell(item, value.toString());
        return true;
    case Tag::Comment:
    case Tag::SerialNumber:
    case Tag::CatalogLocation:
    case Tag::Extra1:
    case Tag::Extra2:
    case Tag::Extra3:
    case Tag::Extra4:
    case Tag::Extra5:
    case Tag::DiscYear:
        setStringAndTell(item, value.toString(), StringType::Code(row.tag));
        return true;
    case Tag::DiscGenre:
        // The value is an index into the row's choices. An index out of range gives an empty
        // genre.
        tellFailure(dbSetCatalogString(
                        item.realToken().catID, CatalogString::Genre, row.choices.value(value.toInt())),
            item);
        return true;
    case Tag::MediaType:
        tellFailure(dbSetCatalogMediaType(item.realToken().catID, value.toUInt()), item);
        return true;
    case Tag::Excerpt:
        // An unchanged excerpt isn't written at all.
        if (const ItemRef real = item.realCatItem(); value.toString() != row.text)
            tellFailure(real->setContentString(wholeExcerpt(*real, row.text, value.toString())), item,
                value.toString());
        return true;
    default:
        return false;
    }
}

// If people choose a known place for one part of its name, the other parts are filled in, too.
ItemChange changeOfPlace(const QString &text, PlaceName name)
{
    const TavOnePlace place = placeOfCompletion(text, name);
    ItemChange change;
    for (const PlaceText &one : placeTexts) {
        // Parts that the place doesn't have are left out of the change, so the item keeps what it
        // has there.
        if (!(place.*one.name).isEmpty())
            change.texts.insert(one.ofItem, place.*one.name);
    }
    return change;
}

// Turns the value into a change that can be applied to any number of items. The inner braces fill
// the MetadataChange part, which writeChange() takes as a sign that files are needed; a comment
// lies outside of it. The last case needs a tag that belongs to a known field, because it uses the
// field without testing it.
ItemChange changeOf(const InspectorRow &row, const QVariant &value)
{
    // A bar marks a chosen completion, which can change several fields at once. Typed text without
    // a bar changes just the row's own field.
    const std::optional<PlaceName> place = placeNameOf(row);
    if (place && value.toString().contains('|'))
        return changeOfPlace(value.toString(), *place);
    switch (row.tag) {
    case Tag::Comment:
        return {.comment = value.toString()};
    case Tag::Rating:
        return {{.rating = value.toInt()}};
    case Tag::XmpDate:
        return {{.dateCreated = value.toDateTime()}};
    case Tag::ExifDate:
        return {{.captureDate = value.toDateTime()}};
    case Tag::Annotation:
        return {{.annotations = {{row.title, value.toString()}}}};
    default:
        return {{.texts = {{codeOfField(*fieldWithTag(row.tag)), value.toString()}}}};
    }
}

// Adds the place when all its parts are known. If there are several items, it uses the first.
void addPlaceToList(const VextalItem &item)
{
    const TavOnePlace place = TavOnePlace::of(placeOfItem(item));
    if (std::ranges::none_of(placeTexts, [&](const PlaceText &one) { return (place.*one.name).isEmpty(); }))
        TavPlacesEngine::singleton().mayAddLocationFromVextalItem(item);
}

void writePlace(const ItemList &items, const InspectorRow &row, const QString &text)
{
    // An empty text clears the field of a single item, but is ignored for several. The place is
    // read back from the first item, so it must be written before it's added to the list.
    if ((items.size() == 1 || !text.isEmpty()) && writeChange(items, changeOf(row, text)))
        addPlaceToList(*items.first());
}

void setLabel(const ItemList &items, int label)
{
    // A single loose file gets its label directly, and its failure is told here. The hub takes all
    // other lists, including an empty one.
    if (items.size() == 1 && items.first()->isLooseFile())
        tellFailure(items.first()->setLabelIndex(label), *items.first());
    else
        hub().setLabel(label, items);
}

void showNotice(const QString &text)
{
    // Without an active window, the notice is dropped.
    if (QWidget *window = QApplication::activeWindow())
        TavTransparentNotification::showTransparentNotification(text, window);
}

void writeIntoCatalogs(const ItemList &items, Tag tag, const QString &text)
{
    for (const ItemRef &item : items) {
        // Items that aren't catalogs are skipped. The first failure ends the loop, so catalogs
        // before it keep the new text and no success is shown.
        if (item->isCatalog() && !setStringAndTell(*item, text, StringType::Code(tag)))
            return;
    }
    showNotice(Text::ChangesWereSaved());
}

void writeSeveral(const ItemList &items, const InspectorRow &row, const QVariant &value)
{
    const bool isChosen = row.kind == InspectorRow::Kind::Vocabulary;
    // An empty text usually doesn't overwrite the values of several items. An empty choice from a
    // vocabulary counts as a real value, annotations can be emptied, and comments are deleted
    // after a question.
    const bool isEmptyText = !isChosen && value.typeId() == QMetaType::QString && value.toString().isEmpty();
    if (isEmptyText && row.tag != Tag::Comment && row.tag != Tag::Annotation)
        return;
    if (isEmptyText && row.tag == Tag::Comment
        && !confirm(Text::DeleteCommentsQuestion(), {}, Text::DeleteComments))
        return;
    // Relies on the order of the tags: whatever is numbered from CatalogLocation to Extra5 goes
    // into the catalog records.
    if (row.tag >= Tag::CatalogLocation && row.tag <= Tag::Extra5)
        return writeIntoCatalogs(items, row.tag, value.toString());
    writeChange(items, changeOf(row, value));
}
}

QString nameInTaggerCache(const InspectorRow &row)
{
    if (row.tag == Tag::Annotation)
        return row.title;
    // Rows of other kinds, and fields without a visibilityID or a metadata field, give a null
    // name. writeField() then remembers nothing for them.
    const InspectorField *field = row.kind == InspectorRow::Kind::Text ? fieldWithTag(row.tag) : nullptr;
    const bool isMetadata = field && field->visibilityID;
    const MetadataField *written = isMetadata ? metadataField(codeOfField(*field)) : nullptr;
    return written ? written->getter : QString();
}

std::optional<PlaceName> placeNameOf(const InspectorRow &row)
{
    const InspectorField *field = fieldWithTag(row.tag);
    // The end of placeTexts stands for "not a place", so that a row without a field and a field
    // that isn't found take the same path below.
    const PlaceText *text = field && row.tag != Tag::None
        ? std::ranges::find(placeTexts, codeOfField(*field), &PlaceText::ofItem)
        : std::end(placeTexts);
    return text == std::end(placeTexts) ? std::nullopt : std::optional(text->name);
}

void writeField(const ItemList &items, const InspectorRow &row, const QVariant &value)
{
    if (items.isEmpty())
        return;
    const std::optional<PlaceName> place = placeNameOf(row);
    // The value is remembered before it's written, so it stays in the cache even if writing fails.
    // Of a chosen place, only the part that belongs to this row is kept.
    if (const QString name = nameInTaggerCache(row); !name.isNull() && Prefs::remembersTypedValues.get()) {
        const QString text = value.toString();
        TavTaggerCache::sharedController().setNewFieldValue(
            place ? placeOfCompletion(text, *place).**place : text, name);
    }

    // The order matters. Words, labels and places handle one or several items themselves, so they
    // come before the number of items is tested. A single item is first offered to the catalog,
    // and what isn't stored there becomes a change.
    if (row.kind == InspectorRow::Kind::Tokens)
        writeWords(items, row, value.toStringList());
    else if (row.tag == Tag::Label)
        setLabel(items, value.toInt());
    else if (place)
        writePlace(items, row, value.toString());
    else if (items.size() > 1)
        writeSeveral(items, row, value);
    else if (!writeIntoCatalog(*items.first(), row, value))
        writeChange(items, changeOf(row, value));
}

static QString typedText(const QVariantList &typed)
{
    // A plain text converts to a list with one entry and so comes back as it is; several words get
    // a line each.
    return typed.value(5).toStringList().join('\n');
}

// Gives the stored value if there is an item, and the typed one if there is none, in the same
// form. That's why the index of a genre is turned into its name, and why the dates below go
// through QVariant, as the typed value does.
static QString valueOf(const VextalItem *item, const QVariantList &typed)
{
    const Tag tag = Tag(typed.value(3).toUInt());
    if (!item) {
        if (tag == Tag::DiscGenre)
            return typed.value(4).toStringList().value(typed.value(5).toInt());
        const QString value = typed.value(5).toString();
        const std::optional<PlaceName> place = placeNameOf({.tag = tag});
        return place ? placeOfCompletion(value, *place).**place : value;
    }
    switch (tag) {
    case Tag::Annotation: {
        QStringList texts;
        // An annotation that the item doesn't have gives the place -1, for which value() returns
        // an empty text.
        const qsizetype place = item->xmpCustomFields(&texts).indexOf(typed.value(1).toString());
        return texts.value(place);
    }
    case Tag::Rating:
        return QString::number(item->rating());
    case Tag::Label:
        return QString::number(item->currentLabelIndex());
    case Tag::XmpDate:
        return QVariant(item->iptcDate()).toString();
    case Tag::ExifDate:
        return QVariant(item->EXIFCrDate()).toString();
    case Tag::Excerpt:
        return item->contentExcerpt();
    case Tag::DiscGenre:
        return dbGetCatalogString(item->realToken().catID, CatalogString::Genre);
    default: // Texts have the same numbers as string types. Of keywords, only changes are written.
        return item->stringForType(StringType::Code(tag));
    }
}

static InspectorRow editedRow(const QVariantList &typed)
{
    // Restores the parts of the row that were packed; all others keep their defaults. If writing
    // needs another part, it must be added to the list in writeField() and read here.
    InspectorRow row{.kind = InspectorRow::Kind(typed.value(0).toInt()),
        .title = typed.value(1).toString(),
        .text = typed.value(2).toString(),
        .tag = Tag(typed.value(3).toUInt())};
    row.choices = typed.value(4).toStringList();
    return row;
}

static TypedChange typedChange(const QVariantList &typed)
{
    const InspectorRow row = editedRow(typed);
    const QVariant value = typed.value(5);
    if (row.tag == Tag::Name)
        return {.name = value.toString()};
    if (row.tag == Tag::Excerpt)
        return {.excerpt = value.toString()};
    // The old words are in the row's text, one per line. Empty parts are skipped because an empty
    // text would otherwise count as one empty word.
    if (row.kind == InspectorRow::Kind::Tokens)
        return {changeOfList(
            row.tag, changeOfWords(row.text.split('\n', Qt::SkipEmptyParts), value.toStringList(), false))};
    return {changeOf(row, value)};
}

// The items in the last function are a plain ItemList, so it calls the writeField() that writes,
// not the one that packs.
static const EditKind fieldEdit(
    "field", typedText, valueOf, typedChange, [](const ItemList &items, const QVariantList &typed) {
        writeField(items, editedRow(typed), typed.value(5));
    });

void writeField(const EditedItems &items, const InspectorRow &row, const QVariant &value)
{
    if (row.tag == Tag::Label) {
        // Labels don't go through fieldEdit. The current list can contain null entries, which must
        // go because setLabel() uses the first item directly.
        ItemList labeled = items.now();
        labeled.removeAll(nullptr);
        return setLabel(labeled, value.toInt());
    }
    // The positions are fixed: 0 kind, 1 title, 2 text, 3 tag, 4 choices, 5 value. The functions
    // of fieldEdit read them by number.
    items.write(fieldEdit, {int(row.kind), row.title, row.text, quint32(row.tag), row.choices, value});
}

// Files inside archives stay in the list, because changeItems() tells people about them.
static bool isForXmp(const VextalItem &item)
{
    return item.canXMP() || item.fileIsInsideArchive();
}

// Keeps real items and loose files. If metadata is to be written, those that can't take XMP are
// removed as well.
static ItemList filesToChange(ItemList items, bool needsXmp)
{
    const ManyItemReads reads;
    items.removeIf([needsXmp](const ItemRef &item) {
        const bool isFile = RealItem(*item).isItem() || item->isLooseFile();
        return !isFile || (needsXmp && !isForXmp(*item));
    });
    return items;
}

static ItemList onlineAmong(const ItemList &items)
{
    QHash<quint32, bool> known;
    ItemList online;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        // The first item of a catalog answers for all others in it: with 300 items from one
        // catalog, isOnlineNow() is called once. Loose files count as online.
        if (real.isItem() && !known.contains(real.catID))
            known.insert(real.catID, item->isOnlineNow());
        if (real.isItem() ? known.value(real.catID) : item->isLooseFile())
            online << item;
    }
    return online;
}

static bool writeToOne(VextalItem &item, const ItemChange &change)
{
    const bool needsFile = !static_cast<const MetadataChange &>(change).isEmpty() || !change.tags.isEmpty();
    UnsavedTexts *together = needsFile ? UnsavedTexts::current() : nullptr;
    const auto isThis = [&](const pmrToken &other) { return sameToken(other, item.realToken()); };
    // If this item has already failed in the same UnsavedTexts because its disk was missing, it
    // fails at once, without another attempt. Changes that don't need the file are still tried.
    const bool isRefused = together && std::ranges::any_of(together->withoutDisk, isThis);
    const Result result = isRefused ? Result(Result::MediumMissing) : changeItem(item, change);
    if (together && result && !item.isOnlineNow())
        together->withoutDisk.push_back(item.realToken());
    const QString text = typedTextIn(change);
    // Canceling is passed over only if no typed text would be lost by it.
    if (result && (result != Result::Cancelled || !text.isEmpty())) {
        // If people have canceled, they said that it isn't the right disk. By now, that one may be there.
        Result reason = result;
        if (result == Result::Cancelled)
            reason = ask<Volumes>()->volumeIsCertain(item.catalogID(), false) ? Result::Failed
                                                                              : Result::MediumMissing;
        tellUnsavedText(Text::ToWriteMetadata, reason, item.name(), text);
    }
    // A result that converts to false is success.
    return !result;
}

static ItemList without(ItemList items, const ItemList &others)
{
    // Compares the references themselves, so both lists must come from the same items. The order
    // of the remaining items is kept.
    const std::set<ItemRef> left(others.begin(), others.end());
    items.removeIf([&](const ItemRef &item) { return left.contains(item); });
    return items;
}

static void tellOffline(const ItemList &offline, const ItemChange &change, bool wereOthersChanged)
{
    constexpr qsizetype mostNamed = 5;
    QStringList names;
    // first() must not get more than the list has, hence the minimum. With seven items offline,
    // five names and an ellipsis are shown.
    for (const ItemRef &item : offline.first(std::min(offline.size(), mostNamed)))
        names << item->name();
    if (offline.size() > mostNamed)
        names << QChar(0x2026);
    const QString notice =
        CountedText{Text::OneItemIsOffline, Text::ItemsAreOffline}(offline.size()) + '\n' + names.join('\n');
    TavForceLog(formatText("could not %@: %@", {Text::ToWriteMetadata(), notice}));
    if (!wereOthersChanged) // a notice would be covered by the message about them
        return tellUnsavedText(Text::ToWriteMetadata, Result::MediumMissing, notice, typedTextIn(change));
    EditedItems::writingFails();
    showNotice(notice);
}

// The list may be empty only if the change is, too. The result covers the files that were tried:
// it can be true although others were offline or left out.
bool writeChange(const ItemList &items, const ItemChange &change)
{
    if (change.isEmpty())
        return true;
    if (items.size() == 1)
        return writeToOne(*items.first(), change);
    const bool needsXmp = !static_cast<const MetadataChange &>(change).isEmpty();
    const bool needsFiles = needsXmp || !change.tags.isEmpty(); // comments are stored in the catalog
    const ItemChangeJob job = {.title = Text::WritingMetadata,
        .operation = Text::ToWriteMetadata,
        .where = needsFiles ? ChangeWhere::FileAndCatalog : ChangeWhere::CatalogOnly,
        .tellFailures = tellingText(change)};
    const ItemList files = needsFiles ? filesToChange(items, needsXmp) : items;
    if (files.isEmpty()) // says why it can't be written
        return writeToOne(*items.first(), change);
    // Only metadata can leave out media that don't take XMP. For tags and comments the list is
    // empty, so nothing is told about them at the end.
    const LeftOutMedia others(isForXmp, needsXmp ? items : ItemList());
    ItemList online = needsFiles ? onlineAmong(files) : files;
    // If none is online, the disk has gone away while people were typing. Only then are they asked for it.
    const bool isDone =
        changeItems(online.isEmpty() ? files : online, job, [&](const VextalItem &) { return change; });
    // If all were offline at first but the change succeeded, none is left to report. If it failed,
    // the disks are looked at again, since one may have come back meanwhile.
    if (online.isEmpty())
        online = isDone ? files : onlineAmong(files);
    // Of 10 items with 8 usable files, 6 online means that 2 are told as offline; with all 8
    // online, the notice says 8 of 10. If media were left out, their own message replaces the
    // notice.
    if (files.size() > online.size())
        tellOffline(without(files, online), change, isDone);
    else if (isDone && files.size() < items.size() && others.isEmpty())
        showNotice(Text::ChangesWereSavedInSome(files.size(), items.size()));
    else if (isDone && others.isEmpty())
        showNotice(Text::ChangesWereSaved());
    others.tell();
    return isDone;
}
