/*
 * Turns a packed IPTC record into the text for one requested code. Codes listed in a table get a
 * function that formats a number, a date or a list; other codes yield the stored text itself.
 * iptcGetText() is the way in: it first checks that the record's numbers decode, then looks up the
 * code and turns an empty text into an error result. The merged keyword list is built from two
 * stored texts, and the table uses it too. Each step reads the packed bytes again, so the
 * functions here can be called in any order.
 */
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/results.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <algorithm>

namespace {

constexpr QChar levelSeparator = u'|';

// The encoding matters only for codes below FirstTexts: these are read as Mac Roman unless the
// record says that its texts are UTF-8. Later codes are read as UTF-8 in both cases.
QString storedText(QByteArrayView packed, IptcText::Code index)
{
    const QByteArrayView bytes = iptcStoredText(packed, index);
    const bool isFirstText = index < IptcText::FirstTexts;
    return isFirstText && !iptcTextsAreUtf8(packed) ? PMRStringFromMacRoman(bytes) : PMRStringFromUTF8(bytes);
}

QStringList keywords(QByteArrayView packed)
{
    QStringList lines = componentLines(storedText(packed, IptcText::Keywords));
    if (Prefs::sortKeywords.get()) {
        // A stable sort leaves keywords that compare as equal in their stored order.
        std::stable_sort(lines.begin(), lines.end(),
            [](const QString &a, const QString &b) { return PMRStringCompare(a, b, false) < 0; });
    }
    return lines;
}

// A record that can't be decoded counts as one with default values, so the callers need no error
// path. They test for 0 and then give an empty text.
iptcFullData numbersOf(QByteArrayView packed)
{
    return iptcFullData::decodeNumbers(packed).value_or(iptcFullData{});
}

QString dateText(QByteArrayView packed, bool withTime, bool longForm)
{
    const TMTime date = numbersOf(packed).dateCreated;
    return date == 0 ? QString()
                     : PMRStringMakeDateTimeString(convTamblorTime2MacTime(date), withTime, longForm);
}

QString isoDate(QByteArrayView packed)
{
    const TMTime date = numbersOf(packed).dateCreated;
    return date == 0 ? QString() : convGetISODateStringFromTMTime(date);
}

QString urgency(QByteArrayView packed)
{
    const int number = numbersOf(packed).urgency;
    return number == 0 ? QString() : QString::number(number);
}

QString location(QByteArrayView packed)
{
    QStringList parts = {storedText(packed, IptcText::SubLocation), storedText(packed, IptcText::City),
        storedText(packed, IptcText::State), storedText(packed, IptcText::Country)};
    // Drops the empty parts, so no stray commas appear: with only a city "Oslo" and a country
    // "Norway", the result is "Oslo, Norway".
    parts.removeAll(QString());
    return parts.join(QStringLiteral(", "));
}

QString inOneLine(QByteArrayView packed, IptcText::Code index)
{
    return stringByReplacingReturnsWith(storedText(packed, index), QStringLiteral(", "));
}

QString withoutReturns(QByteArrayView packed, IptcText::Code index, QChar replacement)
{
    return storedText(packed, index).replace(u'\r', replacement);
}

struct IptcTextMaker {
    IptcText::Code index;
    QString (*make)(QByteArrayView packed);
};

// A code needs an entry only if its text differs from the stored one. The lambdas must not capture
// anything, because only then do they convert to the plain function pointer in `make`.
constexpr IptcTextMaker iptcTextMakers[] = {
    {IptcText::Urgency, urgency},
    {IptcText::DateLong, [](QByteArrayView packed) { return dateText(packed, true, true); }},
    {IptcText::DateTimeShort, [](QByteArrayView packed) { return dateText(packed, true, false); }},
    {IptcText::DateShort, [](QByteArrayView packed) { return dateText(packed, false, false); }},
    {IptcText::DateIso, isoDate},
    {IptcText::KeywordsWithComma, [](QByteArrayView packed) { return keywords(packed).join(", "); }},
    {IptcText::KeywordLines, [](QByteArrayView packed) { return keywords(packed).join(u'\n'); }},
    {IptcText::CategoryWithComma,
        [](QByteArrayView packed) { return withoutReturns(packed, IptcText::Category, u','); }},
    {IptcText::CaptionInOneLine,
        [](QByteArrayView packed) { return withoutReturns(packed, IptcText::Caption, u' '); }},
    {IptcText::UsageTermsInOneLine,
        [](QByteArrayView packed) { return inOneLine(packed, IptcText::UsageTerms); }},
    {IptcText::PersonsWithComma, [](QByteArrayView packed) { return inOneLine(packed, IptcText::Persons); }},
    {IptcText::Rating, [](QByteArrayView packed) { return ratingString(iptcGetRating(packed)); }},
    {IptcText::Location, location},
    {IptcText::MixedKeywords,
        [](QByteArrayView packed) { return iptcGetMixedKeywordsArrayForDisplay(packed).join(", "); }},
};

QString makeText(QByteArrayView packed, IptcText::Code index)
{
    for (const IptcTextMaker &maker : iptcTextMakers) {
        if (maker.index == index)
            return maker.make(packed);
    }
    return storedText(packed, index);
}

// Compares whole levels, with case: "shore" is a level of "lake|shore", but "sho" and "Shore" are
// not.
bool isLevelOf(const QString &keyword, const QStringList &hierarchicalKeywords)
{
    return std::any_of(hierarchicalKeywords.begin(), hierarchicalKeywords.end(),
        [&keyword](const QString &entry) { return entry.split(levelSeparator).contains(keyword); });
}
}

int iptcGetText(QByteArrayView packed, IptcText::Code index, QString *text)
{
    *text = QString();
    // The text is already cleared here, so callers never keep an old value after an error.
    if (!iptcFullData::decodeNumbers(packed))
        return Result::Missing;
    *text = makeText(packed, index);
    if (!text->isEmpty())
        return Result::Ok;
    // An empty text has two results: Missing for codes from IccProfile on, and Failed for those
    // below.
    const bool isSecondTable = index >= IptcText::IccProfile;
    return isSecondTable ? Result::Missing : Result::Failed;
}

// The paths come first, then the plain keywords that no path covers. For the paths "lake" and
// "lake|shore" and the plain keywords "lake", "shore" and "boat", the result is "lake|shore" and
// "boat".
QStringList iptcGetMixedKeywordsArrayForDisplay(QByteArrayView packed)
{
    QStringList mixed;
    // The separator belongs to the comparison below: without it, "lakeside" would replace "lake".
    for (const QString &path : componentLines(storedText(packed, IptcText::HierarchicalKeywords))) {
        // If the list has the beginning of this path, the longer path replaces it.
        const auto shorter = std::find_if(mixed.begin(), mixed.end(),
            [&path](const QString &entry) { return path.startsWith(entry + levelSeparator); });
        if (shorter != mixed.end())
            *shorter = path;
        else if (!mixed.contains(path))
            mixed.append(path);
    }
    const QStringList plain = componentLines(storedText(packed, IptcText::Keywords));
    for (const QString &keyword : plain) {
        if (!mixed.contains(keyword) && !isLevelOf(keyword, mixed))
            mixed.append(keyword);
    }
    return mixed;
}
