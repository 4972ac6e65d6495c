/*
 * Overlays edits that aren't written yet on rows that have already been described.
 * showWaitingValues() passes each waiting change to each row, and the row's tag selects the part
 * of the change that concerns it. Only the rows passed in are altered, and parts that a change
 * leaves unset keep what the row shows. Changes are applied in the order given, so a later text
 * replaces an earlier one, while list changes build on each other.
 */
#include "inspector/editing/waitingvalues.h"

#include "catalog/records/metadatachange.h"
#include "core/text/safetexts.h"
#include "typing/editeditems.h"

using Tag = VXInspectorFieldTag;

// An unset text means "not changed". An empty one is a value and clears the row.
static void show(const std::optional<QString> &text, InspectorRow &row)
{
    if (!text)
        return;
    row.text = *text;
    row.isMixed = false;
}

static void show(const std::optional<QDateTime> &date, InspectorRow &row)
{
    if (!date)
        return;
    row.date = *date;
    row.isMixed = false;
}

// The row holds one word per line. Skipping empty parts makes an empty row an empty list, not a
// list with one empty word.
static void show(const ListChange &change, InspectorRow &row)
{
    row.text = changedList(row.text.split('\n', Qt::SkipEmptyParts), change).join('\n');
}

template <typename Key>
static void show(const QMap<Key, QString> &texts, const Key &key, InspectorRow &row)
{
    if (const auto text = texts.constFind(key); text != texts.cend())
        show(std::optional(*text), row);
}

// Replaces the whole row, not just its text, with the one that addLabel() builds.
static void showLabel(int label, InspectorRow &row)
{
    InspectorSection section(SectionID::File, QString());
    section.addLabel(label, true);
    row = section.rows.first();
}

static void show(const TypedChange &change, InspectorRow &row)
{
    switch (row.tag) {
    case Tag::Name:
        return show(change.name ? std::optional(shownName(*change.name)) : std::nullopt, row);
    case Tag::Excerpt:
        return show(change.excerpt, row);
    case Tag::Comment:
        return show(change.comment, row);
    case Tag::Label:
        return change.labelIndex ? showLabel(*change.labelIndex, row) : void();
    case Tag::Rating:
        row.number = change.rating.value_or(row.number);
        return;
    case Tag::Keywords:
        return show(change.keywords, row);
    case Tag::People:
        return show(change.people, row);
    case Tag::FinderTags:
        return show(change.tags, row);
    case Tag::Annotation:
        // Annotation rows share one tag, so the row's title is the key that tells them apart.
        return show(change.annotations, row.title, row);
    case Tag::XmpDate:
        return show(change.dateCreated, row);
    case Tag::ExifDate:
        return show(change.captureDate, row);
    default:
        if (const InspectorField *field = fieldWithTag(row.tag))
            show(change.texts, codeOfField(*field), row);
    }
}

void showWaitingValues(InspectorSections &sections, const ItemList &items)
{
    for (const TypedChange &change : EditedItems::waitingChanges(items)) {
        for (InspectorSection &section : sections) {
            for (InspectorRow &row : section.rows)
                show(change, row);
        }
    }
}
