#include "catalog/records/metadatachange.h"

#include "core/text/stringutils.h"

#include <algorithm>

static constexpr QChar levelMark = '|';

QString ListChange::entryAfter(const QString &entry, Qt::CaseSensitivity sensitivity) const
{
    const auto isIt = [&](const QString &old) { return old.compare(entry, sensitivity) == 0; };
    const auto old = std::ranges::find_if(remove, isIt);
    if (old == remove.end())
        return entry;
    return renames ? add.value(old - remove.begin()) : QString();
}

QStringList changedList(QStringList list, const ListChange &change)
{
    if (change.replaces)
        list.clear();
    for (QString &entry : list)
        entry = change.entryAfter(entry, Qt::CaseSensitive);
    list += change.add;
    list.removeAll(QString());
    list.removeDuplicates();
    return list;
}

QString presetList(const QStringList &list)
{
    const bool needsLines =
        std::ranges::any_of(list, [](const QString &entry) { return entry.contains(','); });
    return needsLines ? list.join('\n') + '\n' : list.join(", ");
}

QStringList listOfPreset(const QString &text)
{
    if (text.contains('\n') || text.contains('\r'))
        return componentLines(text);
    QStringList list;
    for (const QString &entry : text.split(',')) {
        if (const QString trimmed = entry.trimmed(); !trimmed.isEmpty())
            list << trimmed;
    }
    return list;
}

static QStringList levelsOf(const QStringList &keywords)
{
    QStringList levels;
    for (const QString &keyword : keywords)
        levels += keyword.split(levelMark, Qt::SkipEmptyParts);
    return levels;
}

QStringList withoutLevelsOf(const QStringList &paths, QStringList keywords)
{
    keywords.removeIf([levels = levelsOf(paths)](const QString &word) { return levels.contains(word); });
    return keywords;
}

void KeywordsAndPaths::change(const ListChange &change)
{
    const auto isPath = [](const QString &keyword) { return keyword.contains(levelMark); };
    // Another program may have removed some levels of a path from the plain keywords. Adding the path again
    // must not bring them back.
    QStringList added;
    for (const QString &keyword : change.add) {
        QStringList levels = levelsOf({keyword});
        if (isPath(keyword) && paths.contains(keyword))
            levels.removeIf([&](const QString &level) { return !plain.contains(level); });
        added += levels;
    }
    const auto pathsAmong = [&](QStringList keywords) {
        keywords.removeIf([&](const QString &keyword) { return !isPath(keyword); });
        return keywords;
    };
    const bool hadPaths = !paths.isEmpty() && !change.replaces;
    paths = changedList(paths, {change.replaces, pathsAmong(change.add), change.remove});
    QStringList removed = levelsOf(change.remove);
    removed.removeIf([used = levelsOf(paths)](const QString &level) { return used.contains(level); });
    plain = changedList(plain, {change.replaces, added, removed});
    // Programs that read hierarchical keywords ignore the plain ones, so the paths must include those, too.
    if (!paths.isEmpty())
        paths = changedList(paths, {.add = withoutLevelsOf(paths, hadPaths ? added : plain)});
}

QString changedAnnotations(const QString &lines, const QMap<QString, QString> &values)
{
    QStringList kept = componentLines(lines);
    for (const auto &[name, value] : values.asKeyValueRange()) {
        const QString line = name + '=' + QString(value).replace('\r', ' ').replace('\n', ' ');
        const auto old = std::ranges::find_if(
            kept, [&](const QString &entry) { return annotationFieldName(entry) == name; });
        if (value.isEmpty() && old != kept.end())
            kept.erase(old);
        else if (old != kept.end())
            *old = line;
        else if (!value.isEmpty())
            kept << line;
    }
    return kept.join('\n');
}

bool MetadataChange::isEmpty() const
{
    return texts.isEmpty() && keywords.isEmpty() && people.isEmpty() && albums.isEmpty()
        && annotations.isEmpty() && !rating && !label && !dateCreated && !captureDate && exifTexts.isEmpty()
        && !lens && !position && !removesPosition && turn == Turn::None && !takesBack;
}
