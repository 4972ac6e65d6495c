/*
 * Keeps the texts of all fields in one map preference, which is read anew for each question and
 * written back whole.
 */
#include "catalog/items/taggercache.h"

#include "core/preferences/pref.h"

static const Pref<QVariantMap> typedValues{"xmpTaggerCache"};

TavTaggerCache &TavTaggerCache::sharedController()
{
    static TavTaggerCache cache;
    return cache;
}

void TavTaggerCache::setNewFieldValue(const QString &text, const QString &field)
{
    constexpr qsizetype shortest = 2, most = 30;
    QStringList values = copyFieldValues(field);
    // A known text keeps its place in the list, even if it is typed again in other case.
    if (text.size() < shortest || values.contains(text, Qt::CaseInsensitive))
        return;
    values.prepend(text);
    QVariantMap fields = typedValues.get();
    // With 30 texts stored, the new one makes 31, and the last, which is the oldest, is dropped.
    fields.insert(field, values.mid(0, most));
    typedValues.set(fields);
}

QStringList TavTaggerCache::copyFieldValues(const QString &field) const
{
    return typedValues.get().value(field).toStringList();
}

QStringList TavTaggerCache::copyCompletions(const QString &typed, const QString &field) const
{
    return copyFieldValues(field).filter(typed, Qt::CaseInsensitive);
}
