#include "catalog/items/annotationselector.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "core/preferences/preferences.h"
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

QList<AnnotationSelector> iconAnnotations()
{
    static constexpr struct {
        const char *key, *byDefault;
    } rows[] = {{"mfivsel751", "objectInfo"}, {"msecvsel751", ""}, {"mthrdvsel751", ""}, {"mthrdvsel4", ""},
        {"mthrdvsel5", ""}, {"mthrdvsel6", ""}};
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    QList<AnnotationSelector> selectors;
    for (const auto &[key, byDefault] : rows) {
        const QString name = preferences.hasValueForKey(key) ? preferences.getStringForKey(key) : byDefault;
        if (const auto selector = AnnotationSelector::named(name))
            selectors << *selector;
    }
    return selectors;
}

int iconAnnotationLines(int row)
{
    return VXPrefsManager::singleton().prefGetNumber(QString("annNumLines%1").arg(row), 1, 1, 5);
}
