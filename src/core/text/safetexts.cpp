/*
 * Prepares names, paths and sentences for showing or copying, and reverses this where people edit
 * or copy the result. shownName() and nameAsTyped() share one table of direction characters.
 * withOrderMarks() and withoutOrderMarks() must get the same separators, or marks stay behind. The
 * sentence functions combine these steps and add a line break in front while they work.
 */
#include "core/text/safetexts.h"

#include <algorithm>

QString filenameForShell(const QString &path)
{
    // The backslash has to be the first in this list. Later, it would double the backslashes
    // already put before other characters. For example, a$b becomes "a\$b".
    QString word = path;
    for (const QChar special : {u'\\', u'"', u'$', u'`'})
        word.replace(special, QString('\\') + special);
    return '"' + word + '"';
}

// Characters that change the direction of text, and those that end such a change.
static constexpr char16_t directionMarks[] = {
    0x202A, 0x202B, 0x202C, 0x202D, 0x202E, 0x2066, 0x2067, 0x2068, 0x2069};

static QString codeOf(char16_t mark)
{
    return "[U+" + QString::number(mark, 16).toUpper() + ']';
}

QString shownName(const QString &name)
{
    // The binary search needs the table in ascending order.
    const auto isMark = [](QChar c) { return std::ranges::binary_search(directionMarks, c.unicode()); };
    if (std::none_of(name.begin(), name.end(), isMark))
        return name;
    QString shown = name;
    for (const char16_t mark : directionMarks)
        shown.replace(QChar(mark), codeOf(mark));
    return shown;
}

QString nameAsTyped(const QString &shown)
{
    // Finds only codes spelled as codeOf() spells them, with upper-case digits. Codes of other
    // characters, such as "[U+0041]", stay as they are.
    QString name = shown;
    for (const char16_t mark : directionMarks)
        name.replace(codeOf(mark), QString(QChar(mark)));
    return name;
}

static constexpr char16_t leftToRightMark = 0x200E;

// As in the Hebrew word for giraffe, which is spelled with an apostrophe.
static bool isInsideWord(const QString &text, qsizetype i)
{
    return QStringView(u"'”").contains(text[i]) && i > 0 && i + 1 < text.size() && text[i - 1].isLetter()
        && text[i + 1].isLetter();
}

QString withOrderMarks(QString text, QStringView separators)
{
    const auto isRightToLeft = [](QChar c) {
        return c.direction() == QChar::DirR || c.direction() == QChar::DirAL;
    };
    if (std::none_of(text.cbegin(), text.cend(), isRightToLeft))
        return text;
    // Goes backwards, so that an inserted mark doesn't move the positions that are still to come.
    for (qsizetype i = text.size() - 1; i >= 0; --i) {
        if (separators.contains(text[i]) && !isInsideWord(text, i))
            text.insert(i + 1, QChar(leftToRightMark));
    }
    return text;
}

QString withoutOrderMarks(QString text, QStringView separators)
{
    for (const QChar separator : separators)
        text.replace(QString(separator) + leftToRightMark, separator);
    return text;
}

// Our sentences put names between quotation marks or on a line of their own.
static constexpr QStringView aroundNames = u"\n/'”";

QString shownSentence(const QString &sentence)
{
    // The line break counts as a separator, so a mark can follow it. Only the break is cut off
    // again, and the mark stays at the beginning.
    return withOrderMarks('\n' + shownName(sentence), aroundNames).sliced(1); // it begins a line
}

QString copiedSentence(const QString &shown)
{
    return withoutOrderMarks('\n' + shown, aroundNames).sliced(1);
}

QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length)
{
    // Subtracts instead of adding start and length, because a huge length could overflow the sum.
    // In a text of 5 characters, start 3 allows a length of 2 but not 3.
    const bool isInside = start >= 0 && length >= 0 && length <= s.size() - start;
    return isInside ? s.sliced(start, length) : QString();
}
