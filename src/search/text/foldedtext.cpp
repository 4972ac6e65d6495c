#include "search/text/foldedtext.h"

#include "core/text/strings.h"

#include <QList>
#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace {
constexpr char32_t endOfAscii = 0x80;
constexpr char32_t endOfTable = 0x3400; // the ideographs begin here
constexpr char32_t endOfIdeographs = 0xA000;
constexpr char32_t firstHangul = 0xAC00;
constexpr char32_t endOfHangul = 0xD7A4;
constexpr char32_t firstEmoji = 0x1F000;
constexpr char32_t endOfEmoji = 0x20000;
constexpr int firstAccent = 200; // a combining class; lower ones are vowel signs and the like
constexpr int mostBytesPerByte = 3; // how much longer folding can make a text
constexpr char32_t dotAbove = 0x307;

// Characters that people neither see nor type, such as joiners and marks for the direction of text. Marks in
// Arabic numbers are visible, and those beyond 16 bits are needed to tell flags apart.
bool isUnseen(uint code)
{
    constexpr uint softHyphen = 0xAD, firstUnseen = 0x2000, lastUnseen = 0xFFFF;
    return code == softHyphen
        || (code >= firstUnseen && code <= lastUnseen && QChar::category(code) == QChar::Other_Format);
}

// Many texts, and the names of screenshots, contain spaces that are narrower or don't end a line. People type
// an ordinary one.
bool isSpace(uint code)
{
    return QChar::category(code) == QChar::Separator_Space;
}

// "İ" becomes an "i" with an extra dot. It looks like any other "i", which is what people type.
void dropDotsOfSmallI(QString &folded)
{
    QChar before;
    folded.removeIf([&](QChar c) {
        if (before == u'i' && c == QChar(char16_t(dotAbove)))
            return true;
        before = c;
        return false;
    });
}

// Phones and word processors write a curved one. People type a straight one.
bool isApostrophe(uint code)
{
    constexpr uint left = 0x2018, right = 0x2019;
    return code == left || code == right;
}

QByteArray foldCodePoints(const QString &text, LetterRules rules)
{
    QList<uint> codes = text.normalized(QString::NormalizationForm_D).toUcs4();
    codes.removeIf(isUnseen);
    std::ranges::replace_if(codes, isSpace, uint(' '));
    std::ranges::replace_if(codes, isApostrophe, uint('\''));
    if (rules.ignoreDiacritics)
        codes.removeIf([](uint code) { return QChar::combiningClass(code) >= firstAccent; });
    const QString letters =
        QString::fromUcs4(reinterpret_cast<const char32_t *>(codes.constData()), codes.size());
    if (!rules.ignoreCase)
        return letters.toUtf8();
    QString folded = letters.toUpper().toCaseFolded(); // "ß" becomes "ss"
    dropDotsOfSmallI(folded);
    return folded.toUtf8();
}

// One character after folding.
struct FoldedLetter {
    char bytes[9] = {};
    quint8 size = 0;
    quint8 firstClass = 0; // combining classes; if marks aren't
    quint8 lastClass = 0; // in this order, they must be sorted
};

// Ignores upper and lower case, as nearly all searches do.
class LetterTable {
public:
    static const LetterTable &of(bool ignoreDiacritics)
    {
        static const LetterTable exact(false);
        if (!ignoreDiacritics)
            return exact;
        static const LetterTable plain(true);
        return plain;
    }
    const FoldedLetter &operator[](char32_t code) const { return m_letters[code - endOfAscii]; }

private:
    explicit LetterTable(bool ignoreDiacritics)
    {
        for (char32_t code = endOfAscii; code < endOfTable; ++code) {
            const QString parts = QString(QChar(code)).normalized(QString::NormalizationForm_D);
            const QByteArray folded = foldCodePoints(QChar(code), {true, ignoreDiacritics});
            FoldedLetter &letter = m_letters[code - endOfAscii];
            Q_ASSERT(folded.size() <= qsizetype(sizeof letter.bytes));
            memcpy(letter.bytes, folded.constData(), size_t(folded.size()));
            letter.size = quint8(folded.size());
            letter.firstClass = parts.front().combiningClass();
            letter.lastClass = parts.back().combiningClass();
        }
    }

    std::array<FoldedLetter, endOfTable - endOfAscii> m_letters;
};

// Returns the character at `at` and its size, or 0 if it isn't valid UTF-8.
char32_t decode(const char *at, const char *end, int *size)
{
    const auto byte = [at](int i) { return char32_t(quint8(at[i])); };
    const auto follows = [&](int i) { return at + i < end && (byte(i) & 0xC0) == 0x80; };
    if ((byte(0) & 0xE0) == 0xC0 && follows(1)) {
        *size = 2;
        return (byte(0) & 0x1F) << 6 | (byte(1) & 0x3F);
    }
    if ((byte(0) & 0xF0) == 0xE0 && follows(1) && follows(2)) {
        *size = 3;
        return (byte(0) & 0xF) << 12 | (byte(1) & 0x3F) << 6 | (byte(2) & 0x3F);
    }
    if ((byte(0) & 0xF8) == 0xF0 && follows(1) && follows(2) && follows(3)) {
        *size = 4;
        return (byte(0) & 7) << 18 | (byte(1) & 0x3F) << 12 | (byte(2) & 0x3F) << 6 | (byte(3) & 0x3F);
    }
    return 0;
}

char *encodeThreeBytes(char32_t code, char *out)
{
    *out++ = char(0xE0 | code >> 12);
    *out++ = char(0x80 | (code >> 6 & 0x3F));
    *out++ = char(0x80 | (code & 0x3F));
    return out;
}

char *foldHangul(char32_t code, char *out)
{
    constexpr char32_t vowels = 21, endings = 28;
    const char32_t index = code - firstHangul;
    out = encodeThreeBytes(0x1100 + index / (vowels * endings), out);
    out = encodeThreeBytes(0x1161 + index / endings % vowels, out);
    return index % endings ? encodeThreeBytes(0x11A7 + index % endings, out) : out;
}

// Writes the folded text. Returns null if the text needs the slow way.
char *foldQuickly(QByteArrayView text, const LetterTable &table, char *const begin)
{
    const char *const end = text.data() + text.size();
    char *out = begin;
    int lastClass = 0;
    int size = 0;
    for (const char *at = text.data(); at < end; at += size) {
        const quint8 first = quint8(*at);
        if (first < endOfAscii) {
            *out++ = char(first >= 'A' && first <= 'Z' ? first | 0x20 : first);
            size = 1;
            lastClass = 0;
            continue;
        }
        const char32_t code = decode(at, end, &size);
        if (code >= endOfAscii && code < endOfTable) {
            const FoldedLetter &letter = table[code];
            if (letter.firstClass != 0 && letter.firstClass < lastClass)
                return nullptr;
            lastClass = letter.lastClass;
            if (code == dotAbove && out > begin && out[-1] == 'i')
                continue;
            memcpy(out, letter.bytes, sizeof letter.bytes);
            out += letter.size;
            continue;
        }
        lastClass = 0;
        if (code >= firstHangul && code < endOfHangul) {
            out = foldHangul(code, out);
        } else if ((code >= endOfTable && code < endOfIdeographs)
            || (code >= firstEmoji && code < endOfEmoji)) {
            memcpy(out, at, size_t(size));
            out += size;
        } else {
            return nullptr;
        }
    }
    return out;
}
}

QByteArray TextFolder::fold(QStringView text) const
{
    return foldCodePoints(text.toString(), m_rules);
}

QByteArrayView TextFolder::fold(QByteArrayView utf8) const
{
    thread_local std::vector<char> buffer;
    thread_local QByteArray longWay;
    const size_t needed = size_t(utf8.size()) * mostBytesPerByte + sizeof(FoldedLetter);
    if (buffer.size() < needed)
        buffer.resize(needed);
    const LetterTable &table = LetterTable::of(m_rules.ignoreDiacritics);
    const char *end = m_rules.ignoreCase ? foldQuickly(utf8, table, buffer.data()) : nullptr;
    if (end)
        return {buffer.data(), end};
    longWay = foldCodePoints(PMRStringFromUTF8(utf8), m_rules);
    return longWay;
}

bool foldedLetterEndsAt(QByteArrayView folded, qsizetype at)
{
    if (at >= folded.size() || quint8(folded[at]) < endOfAscii)
        return true;
    int size = 0;
    const char32_t code = decode(folded.data() + at, folded.data() + folded.size(), &size);
    return code > 0xFFFF || !PMRStringContinuesLetter(QChar(char16_t(code)));
}
