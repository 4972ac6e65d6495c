#pragma once

#include <QStringList>
#include <optional>
#include <vector>

// A list of keywords or people's names. Names that differ only in case, extra spaces or the encoding of
// accents count as the same. Keywords can have levels, such as "Animals|Birds|Owl", and are followed by
// everything below them. This is a value type, fast enough for a hundred thousand words.
//
// The file format is UTF-8 with one word per line.
class Words {
public:
    enum class Levels { None, Many };

    static constexpr qsizetype most = 1'000'000, longest = 1'000; // in characters

    explicit Words(Levels levels = Levels::Many)
        : m_levels(levels)
    {
    }
    // Returns nothing if it isn't such a file, or if it has too many or too long words.
    static std::optional<Words> decode(QByteArrayView file, Levels levels);
    QByteArray encode() const;
    // Returns the word as it would be stored, without empty levels and control characters. Null if nothing is
    // left.
    QString cleaned(const QString &word) const;
    // Returns what the word is called after `from` is renamed to `to`. Null if that doesn't affect it.
    QString renamed(const QString &word, const QString &from, const QString &to) const;

    bool operator==(const Words &other) const;
    qsizetype count() const { return qsizetype(m_entries.size()); }
    bool add(const QStringList &words); // false if the list already had all of them
    bool addUnknown(const QStringList &words); // skips words that already are a level of a keyword
    // True if all of them are entries, not just levels of other entries.
    bool has(const QStringList &words) const;
    void remove(const QString &word); // and everything below it
    void clear() { *this = Words(m_levels); }
    void rename(const QString &from, const QString &to); // and everything below it
    // Finds only whole words, but also a single level ("Birds") and the beginning of a path
    // ("Animals|Birds").
    bool contains(const QString &word) const;

    // Returns entries in which any word or level starts with the text. Entries that start with it come first.
    QStringList suggestions(const QString &typed, qsizetype atMost) const;
    Words containing(const QString &text) const; // anywhere in the entry, ignoring case

    struct Child {
        QString path; // includes all levels
        bool hasChildren = false;
    };
    std::vector<Child> children(const QString &parent = {}) const;

private:
    struct Entry {
        QString word;
        QString folded; // for comparing and searching regardless of case
    };
    struct Range {
        qsizetype begin = 0, end = 0;
    };

    QString folded(const QString &word) const;
    Range range(const QString &folded) const; // the word and everything below it
    void arrange();
    size_t entryAt(qsizetype place) const; // the entry at this position in m_text
    template <typename Use>
    void forEachPlace(const QString &folded, const Use &use) const;

    Levels m_levels;
    std::vector<Entry> m_entries; // sorted by their folded forms
    // All folded forms, with a line break before and after each, so that one search finds them all.
    QString m_text;
    std::vector<qsizetype> m_starts; // where each entry begins in m_text
};
