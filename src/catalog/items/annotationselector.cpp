/*
 * Resolves the names stored in preferences to selectors that read a text from an item, either
 * through an ItemGetter or from one of the database's annotation fields. The Prefs functions hand
 * out one preference for each position, and iconAnnotations() resolves those for icons. Since
 * "CUST-" names hold a field's position and not its name, followAnnotationFields() has to rewrite
 * them when the list of fields changes.
 */
#include "catalog/items/annotationselector.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "core/text/strings.h"

static const QString custom = "CUST-";

// "CUST-3" leaves "3" after the prefix, so the field at index 2 is returned. Without a number the
// index is -1, and value() returns an empty string for that as for numbers beyond the list.
static QString fieldOf(const QString &selector, const QStringList &fields)
{
    return fields.value(leadingNumber(selector.mid(custom.size())).value_or(0) - 1);
}

std::optional<AnnotationSelector> AnnotationSelector::named(const QString &name)
{
    AnnotationSelector selector;
    if (!name.startsWith(custom))
        selector.m_getter = ItemGetter::named(name);
    else if (VXCoreDatabase *database = VXCoreDatabase::instance())
        selector.m_customField = fieldOf(name, database->annoationsFieldNames());
    // An unknown getter, a missing database and a number without a field all end here with nothing
    // set. A selector that is returned therefore has a getter or a field name, which text() relies
    // on.
    return selector.m_getter || !selector.m_customField.isEmpty() ? std::optional(selector) : std::nullopt;
}

QString AnnotationSelector::text(const VextalItem &item) const
{
    return m_getter ? m_getter->text(item) : item.customFieldValue(m_customField);
}

QString AnnotationSelector::helpTag(const VextalItem &item) const
{
    // The name stays null for annotation fields, so they fall through to text().
    const QString name = m_getter ? m_getter->name() : QString();
    if (name == "IPTCKeywordsWithComma")
        return item.xmpMixedKeywordsForDisplay().join('\n');
    return name == "IPTCPersons" ? item.xmpPersonsArray().join('\n') : text(item);
}

Pref<QString> Prefs::iconAnnotation(int row)
{
    // Built once, at the first call. Rows start at 1, so `row` must be from 1 to
    // iconAnnotationCount.
    static const Pref<QString> rows[iconAnnotationCount] = {Pref<QString>{"mfivsel751", "objectInfo"},
        Pref<QString>{"msecvsel751"}, Pref<QString>{"mthrdvsel751"}, Pref<QString>{"mthrdvsel4"},
        Pref<QString>{"mthrdvsel5"}, Pref<QString>{"mthrdvsel6"}};
    return rows[row - 1];
}

Pref<int> Prefs::iconAnnotationLines(int row)
{
    return {QString("annNumLines%1").arg(row), 1, {1, 5}};
}

Pref<QString> Prefs::detailsAnnotation(int column)
{
    return Pref<QString>(QString("dtvwAnn%1").arg(column));
}

Pref<QString> Prefs::photoSheetDetail(int row)
{
    static constexpr const char *keys[photoSheetDetailRows] = {
        "csmfivsel751", "csmsecvsel751", "csmthrdvsel751", "csmIVD4", "csmIVD5", "csmIVD6"};
    return Pref<QString>(keys[row]);
}

void followAnnotationFields(const QStringList &before, const QStringList &now)
{
    QList<Pref<QString>> choices;
    for (int row = 1; row <= Prefs::iconAnnotationCount; ++row)
        choices << Prefs::iconAnnotation(row);
    for (int column = 1; column <= Prefs::detailsAnnotationCount; ++column)
        choices << Prefs::detailsAnnotation(column);
    for (int row = 0; row < Prefs::photoSheetDetailRows; ++row)
        choices << Prefs::photoSheetDetail(row);
    for (const Pref<QString> &choice : std::as_const(choices)) {
        // Getter names and empty choices give an empty field here and are left alone below.
        const QString field = choice.get().startsWith(custom) ? fieldOf(choice.get(), before) : QString();
        const qsizetype place = now.indexOf(field);
        // If the list went from A, B, C to A, C, then "CUST-3" becomes "CUST-2", and "CUST-2" is
        // cleared. If it went to A, X, C, its length is the same, so B counts as renamed to X and
        // "CUST-2" stays.
        const bool isRenamed = place < 0 && now.size() == before.size();
        if (!field.isEmpty() && !isRenamed)
            choice.set(place < 0 ? QString() : custom + QString::number(place + 1));
    }
}

QList<IconAnnotation> iconAnnotations()
{
    QList<IconAnnotation> annotations;
    for (int row = 1; row <= Prefs::iconAnnotationCount; ++row) {
        // Rows that select nothing are skipped, so an index in the result isn't a row number. The
        // number of lines is read here while the row is known.
        if (const auto selector = AnnotationSelector::named(Prefs::iconAnnotation(row).get()))
            annotations << IconAnnotation{*selector, Prefs::iconAnnotationLines(row).get()};
    }
    return annotations;
}
