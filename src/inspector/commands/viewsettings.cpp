/*
 * Remembers the style and size of each root in a single preference, a map from the root's ID to a
 * small record with the day of its last use. Loading and storing both renew that day, and when the
 * map is full, the record with the oldest day makes room.
 */
#include "inspector/commands/viewsettings.h"

#include "core/preferences/pref.h"

#include <QDateTime>

namespace {
const Pref<QVariantMap> settingsOfRoots{"sViewSettings"};
const QString styleKey = "style", sizeKey = "size", usedKey = "used";
constexpr qsizetype mostRoots = 500;

std::optional<int> number(const QVariantMap &record, const QString &key)
{
    return record.contains(key) ? std::optional(record.value(key).toInt()) : std::nullopt;
}

void dropOldest(QVariantMap &all)
{
    const auto used = [](const QVariant &record) { return record.toMap().value(usedKey).toLongLong(); };
    all.erase(std::min_element(
        all.begin(), all.end(), [&](const QVariant &a, const QVariant &b) { return used(a) < used(b); }));
}
}

std::optional<RootViewSettings> RootViewSettings::load(const QString &root)
{
    const QVariantMap record = settingsOfRoots.get().value(root).toMap();
    if (record.isEmpty())
        return {};
    const RootViewSettings settings = {number(record, styleKey), number(record, sizeKey)};
    settings.store(root);
    return settings;
}

void RootViewSettings::store(const QString &root) const
{
    // Stores only the day, so that the preferences aren't written each time people open a folder.
    QVariantMap record = {{usedKey, QDate::currentDate().toJulianDay()}};
    if (style)
        record.insert(styleKey, *style);
    if (size)
        record.insert(sizeKey, *size);
    QVariantMap all = settingsOfRoots.get();
    // An equal record needs no writing. Otherwise take() has removed the old one, so the count
    // below is of the other roots: 499 leave room, while 500 lose their oldest and the map ends at
    // 500 again.
    if (all.take(root).toMap() == record)
        return;
    while (all.size() >= mostRoots)
        dropOldest(all);
    all.insert(root, record);
    settingsOfRoots.set(all);
}
