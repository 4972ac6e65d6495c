#include "catalog/items/annotationselector.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "core/text/strings.h"

std::optional<AnnotationSelector> AnnotationSelector::named(const QString &name)
{
    static const QString custom = "CUST-";
    AnnotationSelector selector;
    if (!name.startsWith(custom)) {
        selector.m_getter = ItemGetter::named(name);
    } else if (VXCoreDatabase *database = VXCoreDatabase::instance()) {
        const qint64 number = leadingNumber(name.mid(custom.size())).value_or(0);
        selector.m_customField = number > 0 ? database->annoationsFieldNames().value(number - 1) : QString();
    }
    return selector.m_getter || !selector.m_customField.isEmpty() ? std::optional(selector) : std::nullopt;
}

QString AnnotationSelector::text(const VextalItem &item) const
{
    return m_getter ? m_getter->text(item) : item.customFieldValue(m_customField);
}

QString AnnotationSelector::helpTag(const VextalItem &item) const
{
    const QString name = m_getter ? m_getter->name() : QString();
    if (name == "IPTCKeywordsWithComma")
        return item.xmpMixedKeywordsForDisplay().join('\n');
    return name == "IPTCPersons" ? item.xmpPersonsArray().join('\n') : text(item);
}

Pref<QString> Prefs::iconAnnotation(int row)
{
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

QList<IconAnnotation> iconAnnotations()
{
    QList<IconAnnotation> annotations;
    for (int row = 1; row <= Prefs::iconAnnotationCount; ++row) {
        if (const auto selector = AnnotationSelector::named(Prefs::iconAnnotation(row).get()))
            annotations << IconAnnotation{*selector, Prefs::iconAnnotationLines(row).get()};
    }
    return annotations;
}
