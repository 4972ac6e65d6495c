/*
 * Applies edits to lists of keywords, people and annotations, finds the edit that leads back, and
 * reduces an edit to what it removes. changedList() is the core: it passes each old entry through
 * entryAfter() and then adds the new ones. Keywords need more work, because
 * KeywordsAndPaths::change() must keep the plain keywords and the hierarchical paths in agreement.
 * removals() replays an edit on the lists that people saw and compares the results.
 */
#include "catalog/records/metadatachange.h"

#include "catalog/records/iptcrecord.h"
#include "core/text/stringutils.h"

#include <QSet>
#include <algorithm>

static constexpr QChar levelMark = '|';

QString ListChange::entryAfter(const QString &entry, Qt::CaseSensitivity sensitivity) const
{
    // This test comes first, so Undo keeps an entry that the list had before, even if `remove`
    // names it too.
    if (former.contains(entry))
        return entry;
    const auto isIt = [&](const QString &old) { return old.compare(entry, sensitivity) == 0; };
    const auto old = std::ranges::find_if(remove, isIt);
    if (old == remove.end())
        return entry;
    // The position in `remove` selects the new name. If `add` is shorter, value() gives an empty
    // text, and the entry is removed.
    return renames ? add.value(old - remove.begin()) : QString();
}

ListChange ListChange::forList(const QStringList &list, Qt::CaseSensitivity sensitivity) const
{
    const bool isUndo = !former.isEmpty();
    if (!renames || addsMissing || isUndo)
        return *this;
    // Both lists must stay in step, as entryAfter() pairs them by position. If the list has only
    // "sea", renaming "lake" to "pond" and "sea" to "ocean" is reduced to the second pair.
    ListChange change = {.renames = true};
    for (qsizetype i = 0; i < remove.size(); ++i) {
        if (list.contains(remove[i], sensitivity)) {
            change.remove << remove[i];
            change.add << add.value(i);
        }
    }
    return change;
}

QStringList changedList(const QStringList &before, const ListChange &change, Qt::CaseSensitivity sensitivity)
{
    QStringList list;
    QSet<QString> known;
    const auto append = [&](const QString &entry) {
        const QString key = sensitivity == Qt::CaseSensitive ? entry : entry.toCaseFolded();
        // Removed entries arrive here as empty texts and are dropped. Of duplicates, the first one
        // stays; it also decides the spelling if case is ignored.
        if (!entry.isEmpty() && !known.contains(key)) {
            known.insert(key);
            list << entry;
        }
    };
    if (!change.replaces) {
        for (const QString &entry : before)
            append(change.entryAfter(entry, sensitivity));
    }
    // In a rename, names that have already taken their places are known and skipped here. A name
    // whose old entry is not in the list would be added at the end, which forList() prevents.
    std::ranges::for_each(change.add, append);
    // The remaining former entries share out the places they hold now, in their former order;
    // other entries don't move. With `former` "a", "b", "c", the list "c", "x", "a" becomes "a",
    // "x", "c". Without duplicates, there is exactly one entry for each place, so takeFirst()
    // below never runs out.
    QStringList ordered = change.former;
    ordered.removeIf([&](const QString &entry) { return !list.contains(entry); });
    ordered.removeDuplicates();
    for (QString &entry : list) {
        if (change.former.contains(entry))
            entry = ordered.takeFirst();
    }
    return list;
}

ListChange differenceOf(const QStringList &before, const QStringList &after)
{
    ListChange change = {.add = changedList(after, {.remove = before}),
        .remove = changedList(before, {.remove = after}),
        .renames = true};
    // Tries out the rename: from "a", "b" to "x", "b" it gives the wanted list. From "a", "b" to
    // "b", "x" it would give "x", "b", so that counts as removing and adding.
    change.renames = changedList(before, change) == after;
    return change;
}

ListChange changeBack(const QStringList &now, const QStringList &before)
{
    ListChange change = differenceOf(now, before);
    change.former = before;
    return change;
}

QString presetList(const QStringList &list)
{
    const bool needsLines =
        std::ranges::any_of(list, [](const QString &entry) { return entry.contains(','); });
    // The line break at the end is needed for a single entry such as "lake, north": without it,
    // listOfPreset() would see no line break and split the entry at its comma.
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

static QStringList withoutLevelsOf(const QStringList &paths, QStringList keywords)
{
    keywords.removeIf([levels = levelsOf(paths)](const QString &word) { return levels.contains(word); });
    return keywords;
}

// The plain keywords that a new path needs. `former` is the path that it replaces, or the path itself.
// Another program may have left some of its levels out of the plain keywords. They must not come back, so
// they are empty here.
static QStringList neededLevels(const QString &path, const QString &former, const KeywordsAndPaths &before)
{
    QStringList levels = levelsOf({path});
    const QStringList old = levelsOf({former});
    if (old.size() < 2 || !before.paths.contains(former))
        return levels;
    // For "a|b|c" renamed to "x|c", this is 1, so "x" is compared with "b", and "c" with "c". If
    // the new path is deeper, this is negative, and the extra first levels are compared with the
    // first old one.
    const qsizetype more = old.size() - levels.size(); // the last levels correspond to each other
    for (qsizetype i = 0; i < levels.size(); ++i) {
        // Cleared, not erased, so that the levels still match those of the old path by position in
        // changeWords().
        if (!before.plain.contains(old[qMax(0, i + more)]) && !before.plain.contains(levels[i]))
            levels[i].clear();
    }
    return levels;
}

void KeywordsAndPaths::change(const MetadataChange &change)
{
    // If `keywords` is set, the two separate list changes are ignored. A rename may name a path or
    // a plain keyword, so both lists count when it is reduced to what is there.
    if (change.keywords.isEmpty())
        changeLists(change.plainKeywords, change.keywordPaths);
    else
        changeWords(change.keywords.forList(paths + plain, Qt::CaseSensitive));
}

void KeywordsAndPaths::changeLists(const ListChange &ofPlain, ListChange ofPaths)
{
    plain = changedList(plain, ofPlain);
    if (paths.isEmpty() && !ofPaths.bringsListBack())
        return; // a photo with only plain keywords gets no others
    // Undoing the first path also removes the keywords that it brought along (see changeWords()). But they
    // must stay if another program has added a path since.
    const QStringList left = changedList(paths, ofPaths);
    // `plain` has already changed here. These are the plain keywords that none of the remaining
    // paths cover, and programs that prefer paths would miss them. If Undo removes the paths
    // "boat" and "lake|shore" but "forest|oak" has been added since, a plain "boat" also stays as
    // a path.
    const QStringList needed = left.isEmpty() ? QStringList() : withoutLevelsOf(left, plain);
    for (QString &path : ofPaths.remove) {
        if (needed.contains(path))
            path.clear();
    }
    paths = changedList(paths, ofPaths);
}

void KeywordsAndPaths::changeWords(const ListChange &change)
{
    const auto isPath = [](const QString &keyword) { return keyword.contains(levelMark); };
    const bool hadPaths = !paths.isEmpty() && !change.replaces;
    // Must be found before either list changes, as it compares the old paths with the old plain
    // keywords.
    const QStringList onlyPlain = withoutLevelsOf(paths, plain);

    // The same edit, translated for the plain keywords: each path is replaced by its levels.
    ListChange levels = {.replaces = change.replaces, .remove = levelsOf(change.remove)};
    for (qsizetype i = 0; i < change.add.size(); ++i) {
        const QString &keyword = change.add[i], old = change.renames ? change.remove.value(i) : QString();
        const bool replacesPath = paths.contains(old) && !plain.contains(old);
        levels.add += neededLevels(keyword, replacesPath ? old : keyword, *this);
    }
    // Levels can be paired only if their numbers are equal: "lake|shore" to "lake|beach" renames
    // "shore" in its place. Otherwise, the old levels are removed and the new ones added at the
    // end. This must be decided before the next line makes `remove` longer.
    levels.renames = change.renames && levels.add.size() == levels.remove.size();
    levels.remove += change.remove; // other programs may store whole paths as plain keywords

    // Programs that read hierarchical keywords ignore the plain ones, so the first path brings those along.
    // Later, another program may have left some out on purpose, such as synonyms. Of these, only the levels
    // of new paths are needed: after "lake|shore" is added and removed again, "lake" must still be there.
    QStringList missing = onlyPlain;
    if (hadPaths)
        missing.removeIf([&](const QString &keyword) { return !levels.add.contains(keyword); });
    // If there were no paths and none is added, the photo keeps only plain keywords. The paths are
    // also cleared if plain keywords replace the whole list.
    if (hadPaths || std::ranges::any_of(change.add, isPath))
        paths = changedList(paths + missing, change);
    else
        paths.clear();

    // A level stays as long as another keyword uses it: when "lake|shore" is removed but
    // "lake|boat" remains, only "shore" goes. Clearing the entry keeps the positions for a rename.
    const QStringList used = levelsOf(paths) + changedList(onlyPlain, {.remove = change.remove});
    for (QString &level : levels.remove) {
        if (used.contains(level))
            level.clear();
    }
    plain = changedList(plain, levels);
}

QString changedAnnotations(const QString &lines, const QMap<QString, QString> &values)
{
    QStringList kept = componentLines(lines);
    for (const auto &[name, value] : values.asKeyValueRange()) {
        // Each annotation takes one line, so line breaks within a value become spaces.
        const QString line = name + '=' + QString(value).replace('\r', ' ').replace('\n', ' ');
        const auto old = std::ranges::find_if(
            kept, [&](const QString &entry) { return annotationFieldName(entry) == name; });
        // A changed value keeps its place in the list, and a new one goes to the end. An empty
        // value for a name that isn't there has no effect.
        if (value.isEmpty() && old != kept.end())
            kept.erase(old);
        else if (old != kept.end())
            *old = line;
        else if (!value.isEmpty())
            kept << line;
    }
    return kept.join('\n');
}

void FormerLists::takeLists(const FormerLists &others)
{
    // Only the four lists are taken over; the flags and the date keep their own values.
    for (const auto list : {&FormerLists::keywords, &FormerLists::hierarchicalKeywords, &FormerLists::people,
             &FormerLists::annotations})
        this->*list = others.*list;
}

FormerLists listsToChange(QByteArrayView iptc, const MetadataChange &change)
{
    FormerLists lists = {.hadIptc = !iptc.isEmpty()};
    if (iptc.isEmpty())
        return lists;
    const auto list = [&](IptcText::Code code) {
        QString text;
        iptcGetText(iptc, code, &text);
        return componentLines(text);
    };
    // A list that the change concerns is set even if the record has no entries for it. removals()
    // relies on this: it skips lists that are not set.
    if (change.changesKeywords()) {
        lists.keywords = list(IptcText::Keywords);
        lists.hierarchicalKeywords = list(IptcText::HierarchicalKeywords);
    }
    if (!change.people.isEmpty())
        lists.people = list(IptcText::Persons);
    if (!change.annotations.isEmpty())
        lists.annotations = list(IptcText::CustomFields);
    return lists;
}

bool MetadataChange::changesKeywords() const
{
    return !keywords.isEmpty() || !plainKeywords.isEmpty() || !keywordPaths.isEmpty();
}

MetadataChange MetadataChange::removals() const
{
    MetadataChange removals;
    for (const auto &[code, text] : texts.asKeyValueRange()) {
        if (text.isEmpty())
            removals.texts.insert(code, text);
    }
    // A rating that isn't set doesn't equal 0, so only an explicit 0 counts as a removal.
    if (rating == 0)
        removals.texts.insert(IptcText::Rating, {});
    const auto removalFrom = [](const QStringList &before, const QStringList &now) {
        // If nothing is left, `replaces` with an empty `add` clears the whole list, including
        // entries that people didn't see.
        return ListChange{.replaces = now.isEmpty(), .remove = differenceOf(before, now).remove};
    };
    const FormerLists &seen = seenLists;
    if (changesKeywords() && seen.keywords) {
        // A copy, on which the edit is replayed. Comparing paths and plain keywords together also
        // finds the levels that disappear with a path.
        KeywordsAndPaths words = {*seen.keywords, seen.hierarchicalKeywords.value_or(QStringList())};
        const QStringList before = words.paths + words.plain;
        words.change(*this);
        removals.keywords = removalFrom(before, words.paths + words.plain);
    }
    // Names of people are matched without regard to case, unlike keywords.
    if (!people.isEmpty() && seen.people)
        removals.people = removalFrom(*seen.people, changedList(*seen.people, people, Qt::CaseInsensitive));
    for (const auto &[name, value] : annotations.asKeyValueRange()) {
        if (value.isEmpty())
            removals.annotations.insert(name, value);
    }
    // A new position takes the place of the old one, so this is a removal only without one.
    removals.removesPosition = removesPosition && !position;
    removals.isForSidecar = isForSidecar;
    return removals;
}

bool MetadataChange::isEmpty() const
{
    // Optional values count as soon as they are set, whatever they hold: a rating of 0 or an empty
    // label is a change, too.
    return texts.isEmpty() && !changesKeywords() && people.isEmpty() && albums.isEmpty()
        && annotations.isEmpty() && !rating && !label && !dateCreated && !captureDate && exifTexts.isEmpty()
        && !lens && !position && !removesPosition && turn == Turn::None && !takesBack;
}
