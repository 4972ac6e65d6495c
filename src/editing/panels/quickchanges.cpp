/*
 * Carries a rating, label, keywords or caption from a panel to the catalog and the files.
 * writeQuickChange() packs the change into a list of five variants and hands it to EditedItems
 * together with the edit kind quickEdit, whose functions use changeIn() to turn such a list back
 * into a change. A label by itself goes to the catalog first and then, if the preference allows
 * it, into the files as a name. Other changes go through writeMetadata() in a single call.
 */
#include "editing/panels/quickchanges.h"

#include "catalog/entries/changecheck.h"
#include "catalog/items/realitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/unsavedtext.h"
#include "core/base/notifications.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "editing/panels/panels.texts.h"
#include "typing/editeditems.h"

// Turns a missing value into an invalid QVariant, which changeIn() takes as "not changed". A value
// of 0 stays valid, so setting the rating to 0 still counts as a change.
template <class Value>
static QVariant stored(const std::optional<Value> &value)
{
    return value ? QVariant(*value) : QVariant();
}

// The positions must match the list built in writeQuickChange(): 0 rating, 1 label, 2 keywords to
// add, 3 keywords to remove, 4 caption. value() returns an invalid QVariant beyond the end, so a
// shorter list just changes less.
static TypedChange changeIn(const QVariantList &typed)
{
    TypedChange change;
    if (typed.value(0).isValid())
        change.rating = typed[0].toInt();
    if (typed.value(1).isValid())
        change.labelIndex = typed[1].toInt();
    change.keywords = {.add = typed.value(2).toStringList(), .remove = typed.value(3).toStringList()};
    if (typed.value(4).isValid())
        change.texts.insert(IptcText::Caption, typed[4].toString());
    return change;
}

static QString typedText(const QVariantList &typed)
{
    return typedTextIn(changeIn(typed));
}

// Returns a line for each typed field except keywords, with the item's current value, or the typed
// value if `item` is null. Typing rating 3 and label 2 gives "3\n2" for null.
static QString valuesOf(const VextalItem *item, const QVariantList &typed)
{
    const ItemChange change = changeIn(typed);
    QStringList values;
    if (change.rating)
        values << QString::number(item ? item->rating() : *change.rating);
    if (change.labelIndex)
        values << QString::number(item ? item->currentLabelIndex() : *change.labelIndex);
    if (change.texts.contains(IptcText::Caption))
        values << (item ? item->iptcStringForType(IptcText::Caption) : change.texts[IptcText::Caption]);
    return values.join('\n');
}

// Sets the labels in the catalog first. Those in the files follow together, because they take longer.
static void labelInCatalog(const ItemList &items, int label)
{
    ItemList inCatalogs, others;
    for (const ItemRef &item : items)
        (RealItem(*item).isItem() ? inCatalogs : others) << item;
    ItemChange change;
    change.labelIndex = label;
    if (!inCatalogs.isEmpty())
        changeItems(inCatalogs,
            {.title = Text::Label,
                .operation = Text::ToSetLabel,
                .where = ChangeWhere::CatalogOnly,
                .notification = Notify::LabelChanged},
            [&](const VextalItem &) { return change; });
    const ItemJob job = {Text::Label, Text::ToSetLabel, ItemJob::Files::Untouched, ItemJob::Thread::Main};
    runOnItems(others, job, [label](VextalItem &item, const QString &) -> Result {
        // If the label was set but the item isn't editable, the result is FileLocked. A failure of
        // setLabelIndex() itself is passed on unchanged.
        const Result result = item.setLabelIndex(label);
        return result && !item.isEditable() ? Result(Result::FileLocked) : result;
    });
}

static void writeLabelNames(ItemList items, int label)
{
    {
        const ManyItemReads reads;
        items.removeIf([](const ItemRef &item) {
            return !RealItem(*item).isItem() || !item->isEditable() || !item->isOnlineNow()
                || !item->canXMP();
        });
    }
    changeItems(items, {Text::Label, Text::ToSetLabel, ChangeWhere::FileOnly}, [label](const VextalItem &) {
        ItemChange change;
        // Files get the label's name instead of its index. Index 0 means no label and is written
        // as "None".
        change.label = label ? prefGetLabelName(label) : "None";
        return change;
    });
}

static void writeLabel(const ItemList &items, int label)
{
    Notifications::center().post(Notify::BulkStart);
    labelInCatalog(items, label);
    Notifications::center().post(Notify::BulkEnd);
    if (Prefs::readColorLabels.get() && !refusalOfChanges())
        writeLabelNames(items, label);
}

static void writeMetadata(const ItemList &items, const ItemChange &change)
{
    const bool isDone = changeItems(items,
        {.title = Text::WritingMetadata,
            .operation = Text::ToWriteMetadata,
            .use = ItemUse::EditsPhoto, // EditedItems keeps other edits until the end of an update
            .tellFailures = tellingText(change)},
        [&change](const VextalItem &) { return change; });
    // If people didn't connect the disk, they know that. But their text would be gone.
    const QString text = typedTextIn(change);
    if (!isDone && !text.isEmpty() && !items.first()->isOnlineNow())
        tellUnsavedText(Text::ToWriteMetadata, Result::MediumMissing, items.first()->name(), text);
}

static const EditKind quickEdit(
    "quickEdit", typedText, valuesOf, changeIn, [](const ItemList &items, const QVariantList &typed) {
        const ItemChange change = changeIn(typed);
        // A label goes the two-step way only if nothing else was changed. With a rating beside it,
        // for example, both are written together by writeMetadata().
        if (change.labelIndex && change.MetadataChange::isEmpty())
            writeLabel(items, *change.labelIndex);
        else
            writeMetadata(items, change);
    });

void writeQuickChange(const EditedItems &items, const ItemChange &change)
{
    // An emptied caption is present in `texts` and becomes a valid, empty QVariant, so it is
    // written. Only a missing one becomes invalid.
    const auto caption = change.texts.constFind(IptcText::Caption);
    items.write(quickEdit,
        {stored(change.rating), stored(change.labelIndex), change.keywords.add, change.keywords.remove,
            caption == change.texts.cend() ? QVariant() : QVariant(*caption)});
}
