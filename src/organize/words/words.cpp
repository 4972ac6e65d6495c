/*
 * Keeps words sorted by a folded form that ignores case and ends each level with a character that
 * sorts first, so a word is directly followed by everything below it and range() finds them all by
 * binary search. arrange() restores this order, drops duplicates and rebuilds m_text, which joins
 * the folded entries into one string, and m_starts, which tells where each begins. It has to run
 * after entries change and before the next search. Searches within words go through forEachPlace()
 * on m_text, and entryAt() leads back to the entry.
 */
#include "organize/words/words.h"

#include "core/text/strings.h"

#include <QSet>
#include <QStringTokenizer>
#include <algorithm>

static constexpr QChar levelEnd(1); // sorts before any character that could follow in a longer word

std::optional<Words> Words::decode(QByteArrayView file, Levels levels)
{
    // Fails as a whole instead of dropping bad lines, since the next change would save the list
    // without them.
    if (!isValidUtf8(file) || file.contains('\0') || file.count('\n') > most)
        return {};
    QStringList lines = QString::fromUtf8(file).split('\n', Qt::SkipEmptyParts);
    if (std::ranges::any_of(lines, [](const QString &line) { return line.size() > longest; }))
        return {};
    Words words(levels);
    words.add(lines);
    return words;
}

QByteArray Words::encode() const
{
    QByteArray file(""); // not null, because an empty list is valid, too
    for (const Entry &entry : m_entries)
        file += entry.word.toUtf8() + '\n';
    return file;
}

bool Words::operator==(const Words &other) const
{
    return std::ranges::equal(m_entries, other.m_entries, {}, &Entry::word, &Entry::word);
}

// Leaves no empty levels and no spaces around separators: " lake | | shore " becomes "lake|shore".
// A separator waits in `between` until another character follows, so none is left at the end.
// Without levels, "|" counts as a space.
QString Words::cleaned(const QString &word) const
{
    QString text;
    text.reserve(word.size());
    QChar between; // the separator to add before the next character
    for (const QChar c : word) {
        if (c == '|' && m_levels == Levels::Many) {
            between = c;
        } else if (c == '|' || c.isSpace() || c.category() == QChar::Other_Control) {
            if (between.isNull())
                between = ' ';
        } else {
            if (!between.isNull() && !text.isEmpty())
                text += between;
            between = {};
            text += c;
        }
    }
    return text;
}

// Expects a cleaned word. That has no control characters, so levelEnd can stand only for "|".
QString Words::folded(const QString &word) const
{
    return word.normalized(QString::NormalizationForm_C).toCaseFolded().replace('|', levelEnd);
}

QString Words::renamed(const QString &word, const QString &from, const QString &to) const
{
    const QString name = cleaned(word), key = folded(name), old = cleaned(from), renamedKey = folded(old);
    if (key != renamedKey && !key.startsWith(renamedKey + levelEnd))
        return {};
    const QStringList levels = name.split('|'), oldLevels = old.split('|');
    QStringList renamed = to.split('|');
    // The levels above may be spelled differently in each photo, and stay as they are.
    const qsizetype most = qMin(renamed.size(), oldLevels.size());
    // From "Lake|shore" to "Lake|beach", "LAKE|shore|sand" keeps its "LAKE" and becomes
    // "LAKE|beach|sand".
    for (qsizetype i = 0; i < most && renamed[i] == oldLevels[i]; ++i)
        renamed[i] = levels[i];
    return (renamed + levels.sliced(oldLevels.size())).join('|');
}

Words::Range Words::range(const QString &folded) const
{
    // Of "lake", "lake|shore" and "lakeside", the range of "lake" is 0 to 2, with the end
    // excluded. If only "lake|shore" is there, the range of "lake" still has it.
    const auto begin = std::ranges::lower_bound(m_entries, folded, {}, &Entry::folded);
    const auto isBelow = [&](const Entry &entry) {
        return entry.folded == folded
            || (entry.folded.startsWith(folded) && entry.folded[folded.size()] == levelEnd);
    };
    const auto end = std::partition_point(begin, m_entries.end(), isBelow);
    return {begin - m_entries.begin(), end - m_entries.begin()};
}

void Words::arrange()
{
    // Stable, so that of equal entries the one added first survives with its spelling.
    if (!std::ranges::is_sorted(m_entries, {}, &Entry::folded))
        std::ranges::stable_sort(m_entries, {}, &Entry::folded);
    const auto repeated = std::ranges::unique(m_entries, {}, &Entry::folded);
    m_entries.erase(repeated.begin(), repeated.end());

    qsizetype length = 1;
    for (const Entry &entry : m_entries)
        length += entry.folded.size() + 1;
    m_text.clear();
    m_text.reserve(length);
    // This line break gives even the first entry a character before it, which the searches read
    // without a test. "lake" and "sea" become 10 characters, with starts 1 and 6.
    m_text += '\n';
    m_starts.clear();
    m_starts.reserve(m_entries.size());
    for (const Entry &entry : m_entries) {
        m_starts.push_back(m_text.size());
        m_text += entry.folded;
        m_text += '\n';
    }
}

bool Words::add(const QStringList &words)
{
    const size_t before = m_entries.size();
    m_entries.reserve(before + size_t(words.size()));
    for (const QString &word : words) {
        const QString text = cleaned(word);
        if (!text.isEmpty() && text.size() <= longest)
            m_entries.push_back({text, folded(text)});
    }
    arrange();
    return m_entries.size() != before;
}

// Finds whole entries only, while contains() also finds their levels. True if there are no words
// to look for.
bool Words::has(const QStringList &words) const
{
    return std::ranges::all_of(words, [&](const QString &word) {
        return std::ranges::binary_search(m_entries, folded(cleaned(word)), {}, &Entry::folded);
    });
}

bool Words::addUnknown(const QStringList &words)
{
    QStringList paths, single;
    for (const QString &word : words)
        (word.contains('|') ? paths : single) << word;
    // Paths go first, so that of "lake|shore" and "shore", the second is already known as a level.
    const bool hasNewPaths = add(paths);
    constexpr qsizetype few = 20; // for so few words, searching one by one is faster
    if (single.size() <= few) {
        single.removeIf([&](const QString &word) { return contains(word); });
    } else {
        QSet<QString> levels;
        for (const Entry &entry : m_entries) {
            for (const QStringView level : QStringTokenizer(entry.folded, levelEnd))
                levels.insert(level.toString());
        }
        single.removeIf([&](const QString &word) { return levels.contains(folded(cleaned(word))); });
    }
    // add() comes first, because it has to run even if there are new paths.
    return add(single) || hasNewPaths;
}

void Words::remove(const QString &word)
{
    const Range gone = range(folded(word));
    // Otherwise, this would add the parent again, which may have been removed just before.
    if (gone.begin == gone.end)
        return;
    m_entries.erase(m_entries.begin() + gone.begin, m_entries.begin() + gone.end);
    // Both branches below arrange the list, since erasing has left m_text out of step.
    const QString parent = word.section('|', 0, -2);
    if (!parent.isEmpty()) // the parent may have existed only as part of this word
        add({parent});
    else
        arrange();
}

void Words::rename(const QString &from, const QString &to)
{
    const Range old = range(folded(from));
    // Built before erasing, while the places in `old` still hold. If a new name exists already,
    // add() merges the two.
    QStringList words;
    for (qsizetype i = old.begin; i < old.end; ++i)
        words << renamed(m_entries[size_t(i)].word, from, to);
    m_entries.erase(m_entries.begin() + old.begin, m_entries.begin() + old.end);
    add(words);
    const QString parent = from.section('|', 0, -2);
    if (!parent.isEmpty() && !contains(parent)) // the last word below the parent has moved away
        add({parent});
}

// `place` must be at least 1. With starts 1 and 6, place 7 lies in entry 1.
size_t Words::entryAt(qsizetype place) const
{
    return size_t(std::ranges::upper_bound(m_starts, place) - m_starts.begin() - 1);
}

// Calls `use` with each position of the text in m_text. `use` returns where to continue.
template <typename Use>
void Words::forEachPlace(const QString &folded, const Use &use) const
{
    // An empty text would match everywhere, and a line break could match across two entries.
    if (folded.isEmpty() || folded.contains('\n'))
        return;
    qsizetype place = m_text.indexOf(folded);
    while (place >= 0)
        place = m_text.indexOf(folded, use(place));
}

bool Words::contains(const QString &word) const
{
    const QString wanted = folded(cleaned(word));
    const bool isPath = wanted.contains(levelEnd);
    const auto endsLevel = [](QChar c) { return c == '\n' || c == levelEnd; };
    bool isThere = false;
    forEachPlace(wanted, [&](qsizetype place) {
        const QChar before = m_text[place - 1];
        // A path has to start an entry, while a single word may be any level. The end is tested,
        // too, so "lake" isn't found in "lakeside".
        isThere = (isPath ? before == '\n' : endsLevel(before)) && endsLevel(m_text[place + wanted.size()]);
        return isThere ? m_text.size() : place + 1;
    });
    return isThere;
}

QStringList Words::suggestions(const QString &typed, qsizetype atMost) const
{
    const QString wanted = folded(typed.simplified());
    if (wanted.isEmpty())
        return {};
    QStringList found;
    for (auto entry = std::ranges::lower_bound(m_entries, wanted, {}, &Entry::folded);
         entry != m_entries.end() && found.size() < atMost && entry->folded.startsWith(wanted); ++entry)
        found << entry->word;
    // After the entries that begin with the text come those where a later word begins with it:
    // "sh" finds "lake shore", "ho" doesn't.
    forEachPlace(wanted, [&](qsizetype place) {
        if (found.size() >= atMost)
            return m_text.size();
        const QChar before = m_text[place - 1];
        if (before.isLetterOrNumber() || before.isMark())
            return place + 1;
        const Entry &entry = m_entries[entryAt(place)];
        if (!entry.folded.startsWith(wanted))
            found << entry.word;
        return m_text.indexOf('\n', place);
    });
    return found;
}

Words Words::containing(const QString &text) const
{
    Words found(m_levels);
    forEachPlace(folded(text.trimmed()), [&](qsizetype place) {
        found.m_entries.push_back(m_entries[entryAt(place)]);
        return m_text.indexOf('\n', place);
    });
    found.arrange();
    return found;
}

// Two levels of "a|b|c" are "a|b"; a path with fewer levels comes back whole.
static QString firstLevels(const QString &path, QChar separator, int count)
{
    qsizetype end = -1;
    for (int level = 0; level < count; ++level) {
        end = path.indexOf(separator, end + 1);
        if (end < 0)
            return path;
    }
    return path.first(end);
}

std::vector<Words::Child> Words::children(const QString &parent) const
{
    // A child has one level more than its parent: for "lake", 0 separators give 2 levels.
    const int levels = parent.isEmpty() ? 1 : int(parent.count('|')) + 2;
    const Range all = parent.isEmpty() ? Range{0, count()} : range(folded(parent));
    std::vector<Child> children;
    qsizetype at = all.begin;
    if (!parent.isEmpty() && at < all.end && m_entries[size_t(at)].folded == folded(parent))
        ++at;
    while (at < all.end) {
        const Entry &first = m_entries[size_t(at)];
        const QString child = firstLevels(first.folded, levelEnd, levels);
        qsizetype next = at + 1;
        // "lakeside" also starts with "lake", so range() has to tell which entries are really
        // below.
        if (next < all.end && m_entries[size_t(next)].folded.startsWith(child))
            next = range(child).end;
        const bool isWord = child.size() == first.folded.size();
        // The flag is true if something is below the child. If only "lake|shore" exists, the child
        // "lake" is no entry itself, but has a level below.
        children.push_back({firstLevels(first.word, '|', levels), next - at > 1 || !isWord});
        at = next;
    }
    return children;
}
