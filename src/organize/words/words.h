#pragma once

#include <QStringList>
#include <optional>
#include <vector>

// Keywords or names of people, each once whatever the case of its letters. Keywords can have levels,
// "Animals|Birds|Owl"; what lies below one follows it. A value, made for a hundred thousand words.
//
// Its file is UTF-8 with one word a line.
class Words {
public:
    enum class Levels { None, Many };

    static constexpr qsizetype most = 1'000'000, longest = 1'000; // characters

    explicit Words(Levels levels = Levels::Many)
        : m_levels(levels)
    {
    }
    // Empty for what is no such file, or has more or longer words.
    static std::optional<Words> decode(QByteArrayView file, Levels levels);
    QByteArray encode() const;
    // As Words stores it, without empty levels and control characters; null when nothing is left.
    QString cleaned(const QString &word) const;

    bool operator==(const Words &other) const;
    qsizetype count() const { return qsizetype(m_entries.size()); }
    bool add(const QStringList &words); // false: they were all there
    bool addUnknown(const QStringList &words); // but none that is a level of a keyword already
    bool has(const QStringList &words) const; // all of them, and not only as levels
    void remove(const QString &word); // with all below it
    void clear() { *this = Words(m_levels); }
    void rename(const QString &from, const QString &to); // with all below it
    // Whole words only, but also a level alone ("Birds") and the beginning of a path ("Animals|Birds").
    bool contains(const QString &word) const;

    // Those in which a word or level begins with the text; first the ones whose first word does.
    QStringList suggestions(const QString &typed, qsizetype atMost) const;
    Words containing(const QString &text) const; // anywhere, whatever the case

    struct Child {
        QString path; // of all its levels
        bool hasChildren = false;
    };
    std::vector<Child> children(const QString &parent = {}) const;

private:
    struct Entry {
        QString word;
        QString folded; // compares and is searched whatever the case
    };
    struct Range {
        qsizetype begin = 0, end = 0;
    };

    QString folded(const QString &word) const;
    Range range(const QString &folded) const; // of the word and all below it
    void arrange();
    size_t entryAt(qsizetype place) const; // in the text
    template <typename Use>
    void forEachPlace(const QString &folded, const Use &use) const;

    Levels m_levels;
    std::vector<Entry> m_entries; // in the order of their folded forms
    QString m_text; // all folded forms, each between line ends, to be searched in one go
    std::vector<qsizetype> m_starts; // of each in that text
};
