/*
 * Fills the context menus of inspector fields and of single words in them. addFieldCommands()
 * picks the commands by the kind of row and the number of items, and addWordCommands() does the
 * same for one word. Their helpers add searches, item commands that go through the hub, and
 * changes that are written to the items. An entry runs after its menu has been built, so it holds
 * copies of the items, texts and queries that it needs.
 */
#include "inspector/editing/fieldmenus.h"

#include "catalog/changes/itemchange.h"
#include "catalog/hooks/wordlists.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/metadatafields.h"
#include "controls/commands/commands.texts.h"
#include "controls/commands/itemmenus.h"
#include "controls/commands/itemwindows.h"
#include "controls/commands/socialtags.h"
#include "core/text/stringutils.h"
#include "core/values/timeofday.h"
#include "editing/panels/transfermetadata.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/editing/fieldqueries.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/editing/mediacommands.h"
#include "inspector/editing/wordchanges.h"
#include "inspector/sections/editability.h"
#include "inspector/sections/inspectorrows.h"
#include "online/windows/articles/articles.texts.h"
#include "online/windows/articles/wikipediainspector.h"
#include "online/windows/places/placepanels.h"
#include "organize/words/wordedits.h"

#include <QMenu>

using Tag = VXInspectorFieldTag;

namespace {
void addFind(QMenu &menu, const QString &title, const findQueryRecord &query)
{
    addNamedEntry(menu, title, [query] { ask<ItemWindows>()->runQuery(query); });
}

// Adds one of the program's commands on items if it applies to these items.
void addItemCommand(QMenu &menu, const ItemList &items, const char *name)
{
    const ItemCommand *command = itemCommandNamed(name);
    // The entry keeps the name as a pointer until people choose it, so pass a string that lasts,
    // such as a literal.
    if (command && command->applies({items, {}}) && hub().validateMenuItem(name, items).enabled)
        addItemEntry(&menu, command->title(), [items, name] { hub().runCommand(name, items); });
}

// The name that TransferField uses.
QString nameForTransfer(Tag tag)
{
    // Tags other than FinderTags need an inspector field with a metadata field behind it, because
    // both lookups are dereferenced.
    return tag == Tag::FinderTags ? QString("tags") : metadataField(codeOfField(*fieldWithTag(tag)))->getter;
}

void addTransfer(QMenu &menu, const ItemList &items, Tag tag)
{
    const char *const name = "openTavMoveMetadataController";
    const ItemCommand *command = itemCommandNamed(name);
    // Uses the conditions of the command but not its action, so that the panel opens with this
    // field as the source.
    if (command && command->applies({items, {}}) && hub().validateMenuItem(name, items).enabled)
        addItemEntry(&menu, Text::MoveToOtherField(), [items, source = nameForTransfer(tag)] {
            TavTransferMetadataController::showTransferMetadataGuiForItems(items, source);
        });
}

bool isList(Tag tag)
{
    return tag == Tag::FinderTags || tag == Tag::Keywords || tag == Tag::People;
}

ItemChange clearing(Tag tag)
{
    // A list is cleared by replacing it with no words at all, a text by writing an empty one.
    if (isList(tag))
        return changeOfList(tag, {.replaces = true});
    return {{.texts = {{codeOfField(*fieldWithTag(tag)), QString()}}}};
}

void addTextCommands(QMenu &menu, const ItemList &items, const InspectorRow &row)
{
    // The query text starts with signs for the comparison: ## for empty, @@ for not empty, and
    // further below == for equal and != for different. Without them it means contains.
    addFind(menu, Text::FindWhereEmpty(row.title), buildQueryForTag(row.tag, "##"));
    addFind(menu, Text::FindWhereNotEmpty(row.title), buildQueryForTag(row.tag, "@@"));
    if (items.size() == 1 && !row.text.isEmpty()) {
        // The title needs a single line, but the query keeps the line break. "Old" and "harbour"
        // on two lines read "Old harbour" in the menu and are still searched as two lines.
        const QString value = QString(row.text).replace('\n', isList(row.tag) ? ", " : " ");
        if (!isList(row.tag)) {
            addFind(menu, Text::FindWhereContains(row.title, value), buildQueryForTag(row.tag, row.text));
            addFind(menu, Text::FindWhereIs(row.title, value), buildQueryForTag(row.tag, "==" + row.text));
            addFind(menu, Text::FindWhereIsNot(row.title, value), buildQueryForTag(row.tag, "!=" + row.text));
        } else if (!row.text.contains('\n')) {
            // With two keywords in the row there is no search by value here. addWordCommands()
            // offers searches for a single word.
            addFind(menu, Text::FindWhereContains(row.title, value), buildQueryForTag(row.tag, row.text));
        }
    }
    menu.addSeparator();
    addTransfer(menu, items, row.tag);
    if (items.size() > 1 && row.isEditable) {
        menu.addSeparator();
        addNamedEntry(menu, Text::RemoveFromAllSelected(row.title),
            [items, tag = row.tag] { writeChange(items, clearing(tag)); });
    }
}

// For fields that look empty when the values differ, so that people can't empty them there.
void addRemoval(QMenu &menu, const ItemList &items, const InspectorRow &row)
{
    // A row with differing values can have an empty text, so isMixed counts as a value too.
    const bool hasValue = row.isMixed || !row.text.isEmpty();
    if (items.size() < 2 || !row.isEditable || !hasValue)
        return;
    // The comment has its own place in an ItemChange. Any other row is taken as an annotation with
    // the row's title as its name.
    const ItemChange removal = row.tag == Tag::Comment
        ? ItemChange{.comment = QString()}
        : ItemChange{{.annotations = {{row.title, QString()}}}};
    menu.addSeparator();
    addNamedEntry(menu, Text::RemoveFromAllSelected(row.title), [items, removal, title = row.title] {
        if (askToRemove(items, {title}))
            writeChange(items, removal);
    });
}

void addAnnotationCommands(QMenu &menu, const InspectorRow &row)
{
    const auto add = [&](const QString &title, quint16 comparison) {
        addFind(menu, title, queryForAnnotation(row.title, comparison, row.text));
    };
    if (!row.text.isEmpty()) {
        add(Text::FindWhereIs(row.title, row.text), FindAnnotation::OneIs);
        add(Text::FindWhereIsNot(row.title, row.text), FindAnnotation::OneIsNot);
        add(Text::FindWhereContains(row.title, row.text), FindAnnotation::OneContains);
        menu.addSeparator();
    }
    add(Text::FindWhereEmpty(row.title), FindAnnotation::IsEmpty);
    add(Text::FindWhereNotEmpty(row.title), FindAnnotation::NotEmpty);
}

void addValueFinds(QMenu &menu, const VextalItem &item, const InspectorRow &row)
{
    for (const ValueFind &find : valueFinds()) {
        const QString text = row.text;
        // A valid date is enough, even if the row has no text.
        const bool hasValue = !text.isEmpty() || row.date.isValid();
        if (find.tag != row.tag || !hasValue)
            continue;
        // Each entry starts with a new query, so that the rows of one search don't end up in the
        // next.
        findQueryRecord query = queryInAllCatalogs();
        find.addRow(query, item, text);
        addFind(menu, formatText(find.title.words(), {find.named ? find.named(item, text) : text}), query);
    }
}

// Commands to use another date of the item.
void addDateCommands(QMenu &menu, const ItemRef &item, const InspectorRow &row)
{
    const bool isXmp = row.tag == Tag::XmpDate;
    // In an ExifDate row the third date is invalid, so the loop skips it and the capture date
    // isn't offered for itself. An XmpDate row can get all three.
    const std::pair<TextTaking<1>, QDateTime> dates[] = {
        {Text::UseCreationDate, item->creationDate()},
        {Text::UseModificationDate, item->modificationDate()},
        {Text::UseCaptureDate, isXmp ? item->EXIFCrDate() : QDateTime()},
    };
    // Here date refers to the array above, which is gone when people choose an entry, so the entry
    // takes a copy.
    for (const auto &[title, date] : dates) {
        if (date.isValid() && row.isEditable)
            addNamedEntry(menu, title(isoDateString(date)),
                [item, row, date = date] { writeField({item}, row, date); });
    }
}

void addCommandsForOne(QMenu &menu, const ItemRef &item, const InspectorRow &row)
{
    addValueFinds(menu, *item, row);
    switch (row.tag) {
    case Tag::XmpDate:
        addDateCommands(menu, item, row);
        break;
    case Tag::ExifDate:
        menu.addSeparator();
        addDateCommands(menu, item, row);
        addItemCommand(menu, {item}, "adjustEXIFDateAndTime");
        break;
    case Tag::Created:
        menu.addSeparator();
        addItemCommand(menu, {item}, "setCRDateFromEXIF");
        addItemCommand(menu, {item}, "setCRDateFromXMP");
        break;
    case Tag::Position:
        // The search nearby needs both coordinates. Its entry keeps a copy of the position.
        if (const auto position = item->geotag(); position && position->latitude && position->longitude)
            addNamedEntry(menu, Text::FindPhotosNear(row.text), [=] { placesOpenGPSSearchPanel(*position); });
        menu.addSeparator();
        addItemCommand(menu, {item}, "copyGPSGeotag");
        addItemCommand(menu, {item}, "editGeotag");
        addNamedEntry(menu, Text::ShowArticlesNearby(), [position = item->geotag().value_or(ExifPosition())] {
            VXWikipediaInspector::showNear(position);
        });
        addItemCommand(menu, {item}, "gpsFindPlaceNames");
        addItemCommand(menu, {item}, "gpsKMZExport");
        menu.addSeparator();
        addItemCommand(menu, {item}, "deleteGeotag");
        break;
    case Tag::ViewDirection:
    case Tag::Altitude:
        addItemCommand(menu, {item}, "editGeotag");
        break;
    default:
        addMediaCommands(menu, item, row);
    }
}
}

void addFieldCommands(QMenu &menu, const ItemList &items, const InspectorRow &row)
{
    // The order matters: an annotation must not reach the text searches, which go by tag and not
    // by title. Rows that can't be searched get commands here only for a single item.
    if (row.tag == Tag::Annotation)
        addAnnotationCommands(menu, row);
    else if (canBeSearched(row.tag))
        addTextCommands(menu, items, row);
    else if (items.size() == 1)
        addCommandsForOne(menu, items.first(), row);
    // Comes in addition to the commands above, and adds nothing for fewer than two items.
    if (row.tag == Tag::Annotation || row.tag == Tag::Comment)
        addRemoval(menu, items, row);
}

static void addWordCommandsForSeveral(QMenu &menu, const ItemList &items, Tag tag, const QString &word)
{
    addNamedEntry(menu, Text::RemoveFromAllSelected(word), [=] {
        if (askToRemove(items, {word}))
            writeChange(items, changeOfList(tag, {.remove = {word}}));
    });
    addNamedEntry(menu, Text::AddToAllSelected(word), [=] {
        // WordLists hears only of people, and only if the change was written.
        const bool isAdded = writeChange(items, changeOfList(tag, {.add = {word}}));
        if (isAdded && tag == Tag::People)
            ask<WordLists>()->wereGiven(WordLists::Kind::People, {word});
    });
}

void addWordCommands(QMenu &menu, const ItemList &items, const InspectorRow &row, const QString &word)
{
    const bool areSeveral = items.size() > 1;
    if (areSeveral)
        addWordCommandsForSeveral(menu, items, row.tag, word);
    // For several items, people get just the two entries above and no searches.
    if (row.tag == Tag::People && areSeveral)
        return;
    menu.addSeparator();
    if (row.tag == Tag::People) {
        addFind(menu, Text::FindPerson(word), queryForText(FindKind::People, FindPeople::OneIs, word));
        addFind(menu, Text::FindPersonContains(word),
            queryForText(FindKind::People, FindPeople::OneContains, word));
        return;
    }
    // "Places|Europe|Paris" gives "Paris", and a word without levels gives itself. The exact
    // search uses the whole word, the looser one only this last level.
    const QString lastLevel = word.section('|', -1);
    addFind(menu, Text::FindTag(word), queryForText(FindKind::Tags, FindTags::OneIs, word));
    addFind(menu, Text::FindTagContains(lastLevel),
        queryForText(FindKind::Tags, FindTags::OneContains, lastLevel));
    // Only the titles use this form. The searches online get the last level as it is.
    const QString joined = stringNoBlanks(lastLevel);
    addNamedEntry(menu, Text::SearchPixelfed(joined),
        [lastLevel] { TavSocMedConnector::searchForTagOnPixelfed(lastLevel); });
    addNamedEntry(menu, Text::SearchMastodon(joined),
        [lastLevel] { TavSocMedConnector::searchForTagOnMastodon(lastLevel); });
    // Passes on the whole keyword with its levels, not just the last one.
    if (row.tag == Tag::Keywords) {
        menu.addSeparator();
        addNamedEntry(menu, Text::DeleteKeywordEverywhere(word), [word] { bulkRemoveKeyword(word); });
    }
}
