/*
 * Guesses the encoding of bytes by decoding them in each candidate encoding and counting what
 * looks odd in the result. bestReading() keeps the text with the fewest oddities, which oddities()
 * adds up from words and from the signs between them. guessedText() does this once for all
 * languages and once for the likely one, and settles a tie with the help of ICU's detector. The
 * candidates are built once and shared, and their order decides between equal counts.
 */
#include "core/text/unknownencoding.h"

#include <unicode/ucsdet.h>
#include <unicode/ulocdata.h>
#include <unicode/uset.h>

#include <QStringDecoder>
#include <QStringEncoder>
#include <algorithm>
#include <limits>
#include <span>
#include <vector>

namespace {
// Copies share the same set of letters. The sets are never closed, because encodings() keeps them
// until the program ends.
struct Alphabet {
    QLocale language;
    const USet *letters;
};
using Alphabets = std::span<const Alphabet>;

// The weights add up over a text. One undecodable character counts as much as four strange ones.
enum Oddity : int { Slight = 1, Strange = 2, Undecodable = 8 };

struct Encoding {
    const char *name;
    std::vector<Alphabet> alphabets;
    // With a rarity of 1, an encoding without any oddities beats one that has 2, but not one that
    // has 1.
    int rarity = 0; // counts as an oddity, so DOS encodings are chosen only if they make more sense
};

std::vector<Alphabet> alphabetsOf(const QByteArray &languages)
{
    std::vector<Alphabet> alphabets;
    // A locale with a script, such as zh_Hant, stays distinct from plain zh, since bestReading()
    // compares scripts as well as languages.
    for (const QByteArray &language : languages.split(' ')) {
        UErrorCode error = U_ZERO_ERROR;
        ULocaleData *data = ulocdata_open(language.constData(), &error);
        USet *letters =
            ulocdata_getExemplarSet(data, nullptr, USET_CASE_INSENSITIVE, ULOCDATA_ES_STANDARD, &error);
        ulocdata_close(data);
        uset_freeze(letters); // threads may share it now
        alphabets.push_back({QLocale(QString::fromLatin1(language)), letters});
    }
    return alphabets;
}

// If a text makes sense in several encodings, the first of them is chosen.
struct Encodings {
    std::vector<Encoding> ofTexts, ofDosNames;
};

const Encodings &encodings()
{
    static const Encodings all = [] {
        const auto western = alphabetsOf("de fr es pt it sv da nb fi nl is"),
                   central = alphabetsOf("cs pl sk hu hr sl ro"), japanese = alphabetsOf("ja"),
                   russian = alphabetsOf("ru"), chinese = alphabetsOf("zh"),
                   traditional = alphabetsOf("zh_Hant"), korean = alphabetsOf("ko");
        return Encodings{
            {{"windows-1252", western}, {"windows-1250", central}, {"ISO-8859-2", central},
                {"windows-1251", alphabetsOf("ru uk bg")}, {"KOI8-R", russian}, {"Shift_JIS", japanese},
                {"EUC-JP", japanese}, {"GB18030", chinese}, {"Big5", traditional}, {"windows-949", korean},
                {"windows-1253", alphabetsOf("el")}, {"windows-1254", alphabetsOf("tr")},
                {"windows-1255", alphabetsOf("he")}, {"windows-1256", alphabetsOf("ar")},
                {"IBM850", western, Slight}, {"IBM852", central, Slight}, {"IBM866", russian, Slight}},
            {{"IBM850", western}, {"IBM852", central}, {"IBM866", russian}, {"Shift_JIS", japanese},
                {"GB18030", chinese}, {"Big5", traditional}, {"windows-949", korean}}};
    }();
    return all;
}

bool isBeyondAscii(QChar c)
{
    return c >= u'\u0080';
}

bool isLatin(QChar c)
{
    return c.script() == QChar::Script_Latin;
}

// For Unicode, signs such as "º" and "µ" are letters, too.
bool isInWords(QChar c)
{
    return c.isMark() || (c.isLetter() && (!isBeyondAscii(c) || c >= u'\u00C0'));
}

// The following functions count what is odd about a decoded text, given the alphabets it may be written in.
int odditiesOfWord(QStringView word, Alphabets alphabets)
{
    if (std::ranges::none_of(word, isBeyondAscii))
        return 0;
    // The word is measured against one language at a time and the best fit counts. Letters that
    // occur only in different languages therefore don't excuse each other.
    qsizetype strangeLetters = word.size();
    for (const Alphabet &alphabet : alphabets) {
        const auto isStrange = [&](QChar c) {
            return isBeyondAscii(c) && !uset_contains(alphabet.letters, c.unicode());
        };
        strangeLetters = qMin(strangeLetters, std::ranges::count_if(word, isStrange));
    }
    int count = Strange * int(strangeLetters);
    for (qsizetype i = 1; i < word.size(); ++i) {
        const QChar before = word[i - 1], c = word[i];
        // Pairs of ASCII letters read the same in all these encodings, so they tell nothing about
        // the choice.
        if (!isBeyondAscii(before) && !isBeyondAscii(c))
            continue;
        // KOI8-R has capitals where Windows-1251 has small letters.
        if (c.isUpper() && before.isLower())
            count += Slight;
        // Catches words that mix scripts, such as a Cyrillic letter next to a Latin one.
        if (isLatin(before) != isLatin(c))
            count += Strange;
    }
    return count;
}

constexpr QChar firstArrow = u'←'; // all symbols from here on are rare in texts

// Quotes, footnote marks and "™" may. Other signs right after a letter are usually misread letters.
bool mayFollowLetter(QChar sign)
{
    switch (sign.category()) {
    case QChar::Punctuation_Open:
    case QChar::Symbol_Math:
    case QChar::Symbol_Modifier:
        return false;
    case QChar::Punctuation_Other:
        return QStringView(u"†‡").contains(sign);
    case QChar::Number_Other:
        return QStringView(u"¹²³").contains(sign);
    default:
        return !sign.isSymbol() || sign < firstArrow;
    }
}

// Judges one character outside words by its neighbours; at the edges of the text, oddities()
// passes spaces for them. The checks go from the worst case to the mildest and the first match
// decides. When the UTF-8 bytes of "schön" are read as Windows-1252, they give "schÃ¶n": the
// capital after a small letter counts 1 and the "¶" between letters 2, so 3 in all.
int odditiesOfSign(QChar c, QChar before, QChar after)
{
    constexpr QChar substitute = u'\u001A', firstQuote = u'‘';
    constexpr QStringView joining = u"\u00A0·’‘–—…"; // as in "it’s"
    const bool isHidden = c.category() == QChar::Other_Format; // such as a soft hyphen
    // Some decoders put one of these two characters where bytes have no meaning. Other unprintable
    // characters beyond ASCII, such as control codes, are just as unlikely in a text.
    if (c == substitute || c == QChar::ReplacementCharacter
        || (isBeyondAscii(c) && !c.isPrint() && !isHidden))
        return Undecodable;
    if (!isBeyondAscii(c) || isHidden || joining.contains(c))
        return 0;
    const bool isWestern = c <= u'\u00FF' || (c >= firstQuote && c < firstArrow);
    // Between letters of other scripts, signs from outside the western ranges are normal, such as
    // the full stop between Chinese characters.
    if (isInWords(before) && isInWords(after) && (isWestern || isLatin(before)))
        return Strange;
    if (isLatin(before) && !mayFollowLetter(c))
        return Strange;
    // "£5" is fine, but a currency sign or a fraction right before a letter is a bit odd.
    const bool isOfNumber = c.category() == QChar::Symbol_Currency || c.category() == QChar::Number_Other;
    if (isOfNumber && isInWords(after))
        return Slight;
    return c.category() == QChar::Symbol_Modifier || (c.isSymbol() && c >= firstArrow) ? Slight : 0;
}

// Stops once the count reaches `enough`. The result may then be too low, but it can't win in
// bestReading(), which wants a smaller count than that.
int oddities(QStringView text, Alphabets alphabets, int enough)
{
    int count = 0;
    for (qsizetype i = 0; i < text.size() && count < enough; ++i) {
        const auto end = std::find_if_not(text.begin() + i, text.end(), isInWords);
        const qsizetype size = end - text.begin() - i;
        count += odditiesOfWord(text.sliced(i, size), alphabets);
        // Now `i` is at the sign that ended the word, or at the end. The loop's own step skips the
        // sign after it was judged. Two signs in a row have a word of size 0 between them.
        i += size;
        if (i < text.size())
            count += odditiesOfSign(
                text[i], i > 0 ? text[i - 1] : QChar(' '), i + 1 < text.size() ? text[i + 1] : QChar(' '));
    }
    return count;
}

// The names that ICU has for the encoding of a part of Europe.
struct Region {
    const char *windowsName, *isoName;
};
constexpr Region western = {"windows-1252", "ISO-8859-1"}, central = {"windows-1250", "ISO-8859-2"};

// Compares groups of letters with those that are frequent in each language. `sure` is in percent.
bool soundsLike(const Region &region, const QString &text, int sure)
{
    // The detector works on bytes, so the text is encoded again, in the Windows encoding of the
    // region. That way a name read from a DOS encoding can be checked, too.
    const QByteArray bytes = QStringEncoder(region.windowsName, QStringEncoder::Flag::Stateless)(text);
    UErrorCode error = U_ZERO_ERROR;
    UCharsetDetector *detector = ucsdet_open(&error);
    ucsdet_setText(detector, bytes.data(), int(bytes.size()), &error);
    int count = 0;
    const UCharsetMatch **matches = ucsdet_detectAll(detector, &count, &error); // the best is first
    const auto confidence = [&](int i) { return i < count ? ucsdet_getConfidence(matches[i], &error) : 0; };
    const QByteArray name = count ? ucsdet_getName(matches[0], &error) : "";
    // A tie with the second match counts as no answer. If nothing matches, the name is empty and
    // the confidence 0.
    const bool isLikely = (name == region.isoName || name == region.windowsName) && confidence(0) >= sure
        && confidence(0) > confidence(1);
    // The matches belong to the detector, so they must be read before this. The name was copied.
    ucsdet_close(detector);
    return isLikely;
}

struct Reading {
    QString text;
    int oddities = std::numeric_limits<int>::max();
};

// With `onlyLanguage`, only encodings for that language take part, and words are measured against
// its alphabet alone. If there is none, the result has no text and the highest possible count, so
// it can't tie with a real reading.
Reading bestReading(
    QByteArrayView bytes, const std::vector<Encoding> &encodings, const QLocale *onlyLanguage = nullptr)
{
    Reading best;
    for (const Encoding &encoding : encodings) {
        // Nothing can beat 0, and later encodings lose ties anyway.
        if (best.oddities == 0)
            break;
        Alphabets alphabets = encoding.alphabets;
        if (onlyLanguage) {
            const auto found = std::ranges::find_if(alphabets, [&](const Alphabet &alphabet) {
                return alphabet.language.language() == onlyLanguage->language()
                    && alphabet.language.script() == onlyLanguage->script();
            });
            if (found == alphabets.end())
                continue;
            alphabets = {found, 1};
        }
        const QString text = QStringDecoder(encoding.name, QStringDecoder::Flag::Stateless)(bytes);
        const int count = encoding.rarity + oddities(text, alphabets, best.oddities);
        if (count < best.oddities)
            best = {text, count};
    }
    return best;
}

QString guessedText(QByteArrayView bytes, const std::vector<Encoding> &known, const QLocale &likely)
{
    const Reading usual = bestReading(bytes, known), own = bestReading(bytes, known, &likely);
    // The bytes 62 79 B3 are "by³" in Windows-1252 and "był" in Windows-1250, both without
    // oddities. The first is the usual reading. If Polish is likely, the second replaces it,
    // unless the detector is at least 30 percent sure that the usual text is western.
    const bool isOwn =
        own.oddities == usual.oddities && own.text != usual.text && !soundsLike(western, usual.text, 30);
    return isOwn ? own.text : usual.text;
}
}

QString textOfUnknownEncoding(QByteArrayView bytes, const QLocale &likely, bool isCut)
{
    // A decoder with state doesn't output an incomplete character at the end.
    QStringDecoder utf8(
        QStringDecoder::Utf8, isCut ? QStringDecoder::Flag::Default : QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    if (!utf8.hasError())
        return text;
    // The other decoders never do, so a line end makes them notice it.
    const std::vector<Encoding> &known = encodings().ofTexts;
    // The added line end is cut off again after decoding. A cut text gets none, since its last
    // character may be incomplete without being an error.
    return isCut ? guessedText(bytes, known, likely)
                 : guessedText(bytes.toByteArray() + '\n', known, likely).chopped(1);
}

QString nameFromDos(QByteArrayView bytes, const QLocale &likely)
{
    const QByteArray line = bytes.toByteArray() + '\n';
    const std::vector<Encoding> &known = encodings().ofDosNames;
    const QString name = guessedText(line, known, likely);
    // Many Polish names also make sense in IBM850.
    const QString polish = guessedText(line, known, QLocale(QLocale::Polish));
    // The Polish reading is tried whatever language is likely, and 10 percent is enough for it
    // because it already had to tie with the usual one.
    return (polish != name && soundsLike(central, polish, 10) ? polish : name).chopped(1);
}
