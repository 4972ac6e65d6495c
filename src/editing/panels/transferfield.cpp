/*
 * Describes the fields whose values can be copied into one another, and translates between texts
 * and lists. all() builds the choices from three fixed fields, the metadata table and the
 * annotations of the open database. A transfer reads with valueFor(), merges with combined() and
 * records the result in an ItemChange with put(); holds() can confirm afterwards that the value
 * has arrived. The code of a field decides where it is read and stored.
 */
#include "editing/panels/transferfield.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/metadatafields.h"
#include "catalog/records/stringtypes.h"
#include "core/text/common.texts.h"

using Form = MetadataField::Form;

static const QString nameGetter = "name", commentGetter = "comment", tagsGetter = "tags";
// Must differ from -1, which marks the name, comment and tags, and from the codes in the metadata
// table.
static constexpr int annotationCode = -2;

TransferField::TransferField(const QString &name, const QString &title, Kind kind, int code)
    : m_name(name)
    , m_title(title)
    , m_kind(kind)
    , m_code(code)
{
}

static bool isTyped(const MetadataField &field)
{
    const bool isText =
        field.form == Form::Text || field.form == Form::LocalizedText || field.form == Form::FirstOfList;
    return isText && field.code != StringType::DigitalSource && field.code != StringType::DataMining;
}

QList<TransferField> TransferField::all()
{
    QList<TransferField> fields = {
        {nameGetter, Text::Name(), Kind::Text},
        {commentGetter, Text::Comment(), Kind::Text},
        {tagsGetter, Text::Tags(), Kind::List},
    };
    // Fields of other forms are left out, because they are neither a list of entries nor accepted
    // by isTyped().
    for (const MetadataField &field : metadataFields()) {
        if (field.form == Form::Keywords || field.form == Form::People)
            fields << TransferField(field.getter, field.title(), Kind::List, field.code);
        else if (isTyped(field))
            fields << TransferField(field.getter, field.title(), Kind::Text, field.code);
    }
    VXCoreDatabase *database = VXCoreDatabase::instance();
    for (const QString &name : database ? database->annoationsFieldNames() : QStringList())
        fields << TransferField(name, name, Kind::Text, annotationCode);
    return fields;
}

bool TransferField::canBeTarget() const
{
    // The code is tested too, because an annotation may also be called "name". It has
    // annotationCode and can be a target.
    return m_name != nameGetter || m_code != -1;
}

bool TransferField::liesBesideMetadata() const
{
    return m_code == -1;
}

QStringList TransferField::value(const VextalItem &item) const
{
    if (m_code == IptcText::Keywords)
        return item.xmpMixedKeywordsForDisplay();
    if (m_code == IptcText::Persons)
        return item.xmpPersonsArray();
    // Keywords and people are handled above, so the remaining list is the tags.
    if (m_kind == Kind::List)
        return item.finderTags();
    // Annotations come first, so that one called "name" isn't mistaken for the file's name.
    const QString text = m_code == annotationCode ? item.customFieldValue(m_name)
        : m_name == nameGetter                    ? item.nameNoSuffix()
                                                  : itemText(item, m_name);
    return text.isEmpty() ? QStringList() : QStringList(text);
}

QStringList TransferField::valueFor(const TransferField &target, const VextalItem &item) const
{
    const QStringList value = this->value(item);
    // The opposite direction needs nothing here: put() and combined() join a list with commas, so
    // the keywords "sea" and "sun" become the text "sea, sun".
    const bool becomesList = m_kind == Kind::Text && target.m_kind == Kind::List && !value.isEmpty();
    return becomesList ? listOfPreset(value.first()) : value;
}

ListChange *TransferField::listIn(ItemChange &change) const
{
    if (m_kind == Kind::Text)
        return nullptr;
    return m_code == IptcText::Keywords ? &change.keywords
        : m_code == IptcText::Persons   ? &change.people
                                        : &change.tags;
}

// Turns a list into a difference: from "a, b" to "b, c", it removes "a" and adds "c". An empty
// `value` removes everything in `former`, or clears a text. Must not be called for the name, which
// would end up in the comment.
void TransferField::put(const QStringList &value, const QStringList &former, ItemChange &change) const
{
    const QString text = value.join(", ");
    if (ListChange *list = listIn(change)) {
        for (const QString &entry : former) {
            if (!value.contains(entry))
                list->remove << entry;
        }
        for (const QString &entry : value) {
            if (!former.contains(entry))
                list->add << entry;
        }
    } else if (m_code == annotationCode) {
        change.annotations.insert(m_name, text);
    } else if (m_code == -1) {
        change.comment = text;
    } else {
        change.texts.insert(m_code, text);
    }
}

// Appending "sea" and "sun" to the text "Harbor" gives "Harbor, sea, sun". In a list, an entry
// that differs only in case counts as present, so "Sea" plus "sea" stays "Sea".
QStringList TransferField::combined(const QStringList &former, const QStringList &added, bool replaces) const
{
    if (m_kind == Kind::Text) {
        const QString text = added.join(", ");
        return {replaces || former.isEmpty() ? text : former.first() + ", " + text};
    }
    QStringList list = replaces ? QStringList() : former;
    for (const QString &entry : added) {
        if (!list.contains(entry, Qt::CaseInsensitive))
            list << entry;
    }
    return list;
}

bool TransferField::holds(const VextalItem &item, const QStringList &value) const
{
    const QStringList now = this->value(item);
    // Looks for a part, because the value may have been appended to an older text. An empty value
    // is found in any text, so callers must rule it out.
    if (m_kind == Kind::Text)
        return now.value(0).contains(value.join(", "));
    // If adding the value changes nothing, the list already has all its entries.
    return combined(now, value, false) == now;
}
