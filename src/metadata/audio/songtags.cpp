/*
 * Merges, packs and interprets the tag values that song parsers collect. Parsers gather text with
 * addTagText() and fill gaps from a second source with complete(), and mp3Compress() packs the
 * outcome for the catalog. The other functions turn stated text into numbers, years and genre
 * names.
 */
#include "metadata/audio/songtags.h"

#include "core/text/strings.h"
#include "core/text/unknownencoding.h"
#include "metadata/audio/audio.texts.h"

#include <QDate>
#include <QRegularExpression>
#include <algorithm>
#include <limits>

bool mp3TagsData::hasTexts() const
{
    const auto texts = {&title, &artist, &album, &composer, &comment, &genre, &lyrics, &encoder, &isrc};
    return std::ranges::any_of(texts, [](const QString *text) { return !text->isEmpty(); });
}

void mp3TagsData::complete(const mp3TagsData &other)
{
    using Tags = mp3TagsData;
    constexpr QString Tags::*texts[] = {&Tags::title, &Tags::artist, &Tags::album, &Tags::albumArtist,
        &Tags::composer, &Tags::comment, &Tags::genre, &Tags::lyrics, &Tags::encoder, &Tags::encodedBy,
        &Tags::isrc};
    for (const auto text : texts) {
        if ((this->*text).isEmpty())
            this->*text = other.*text;
    }
    // A count follows its number, so two sources never mix: track 3 without a count stays that way
    // even if `other` says 5 of 12.
    const auto completeNumber = [&](auto first, auto... others) { // `others` are copied together with `first`
        if (this->*first == 0) {
            this->*first = other.*first;
            ((this->*others = other.*others), ...);
        }
    };
    completeNumber(&Tags::year);
    completeNumber(&Tags::tempo);
    completeNumber(&Tags::track, &Tags::trackCount);
    completeNumber(&Tags::discNumber, &Tags::discCount);
    if (cover.isEmpty())
        cover = other.cover;
}

QByteArray mp3Compress(const mp3TagsData &tags)
{
    mp3TagsData packed = tags;
    // Cleared before the check below, so an ISRC alone doesn't count as text. readSongRecords()
    // stores it separately.
    packed.isrc.clear();
    if (packed.duration == 0 && !packed.hasTexts() && packed.channelMode != mp3CompressedTags::Mono)
        return {};
    if (packed.encoder.isEmpty())
        packed.encoder = tags.encodedBy;
    return packed.encode();
}

void addTagText(QString &tag, const QString &text, QChar separator)
{
    constexpr qsizetype longestTag = 65535; // catalogs never store more
    // Leaving early on empty text also keeps a stray separator out of the tag.
    if (text.isEmpty() || tag.size() >= longestTag)
        return;
    if (!tag.isEmpty())
        tag += separator;
    tag += text.left(longestTag);
}

bool isPlayersOwnText(const QString &text)
{
    const auto marks = {"iTunNORM", "iTunes_CDDB", "iTunSMPB", "iTunPGAP"};
    return std::ranges::any_of(
        marks, [&](const char *mark) { return text.contains(QLatin1String(mark), Qt::CaseInsensitive); });
}

QString zeroEndedText(QByteArrayView bytes)
{
    // Without a zero byte, the search ends at the end and all bytes are used.
    return textOfUnknownEncoding({bytes.begin(), std::find(bytes.begin(), bytes.end(), '\0')});
}

quint16 tagNumber(QStringView text)
{
    const qint64 number = leadingNumber(text).value_or(0);
    // Numbers out of range become 0 instead of wrapping around: 70000 would otherwise turn into
    // 4464.
    return number >= 0 && number <= std::numeric_limits<quint16>::max() ? quint16(number) : 0;
}

quint16 tagYear(const QString &text)
{
    // A date such as 20050312 has to be tried first, because as a plain number it is too large for
    // tagNumber() and would give 0.
    const QDate date = QDate::fromString(text.left(8), "yyyyMMdd");
    return date.isValid() ? quint16(date.year()) : tagNumber(text);
}

void mp3DecodeTrackInfo(QStringView text, quint16 *number, quint16 *count)
{
    const qsizetype slash = text.indexOf(u'/');
    *number = slash == text.size() - 1 ? 0 : tagNumber(text);
    *count = slash < 0 ? 0 : tagNumber(text.sliced(slash + 1));
}

QString mp3LoadGenreString(qint64 code)
{
    return Text::Genres[code - 1];
}

QStringList genreNames(const QString &stated)
{
    static const QRegularExpression number("^(\\d{1,3})$"), reference("^\\((\\d{1,3})\\)");
    const auto nameOf = [](const QRegularExpressionMatch &match) {
        // The stated numbers start at 0, but mp3LoadGenreString() counts from 1, so 17 is passed
        // on as 18.
        return mp3LoadGenreString(match.captured(1).toInt() + 1);
    };
    if (const auto match = number.match(stated); match.hasMatch()) {
        const QString name = nameOf(match);
        // A number without a name is kept as its digits.
        return {name.isEmpty() ? stated : name};
    }
    QStringList names;
    QString rest = stated;
    for (auto match = reference.match(rest); match.hasMatch(); match = reference.match(rest)) {
        names << nameOf(match);
        rest.remove(0, match.capturedLength());
    }
    if (const QString words = rest.trimmed(); !words.isEmpty()) {
        // Words after references replace the last one: "(4)(20)Club" gives the name of 4 and then
        // "Club".
        if (!names.isEmpty())
            names.removeLast();
        names << words;
    }
    // Empty names go only now, so that an unknown last reference is still the one that the words
    // replace.
    names.removeAll(QString());
    names.removeDuplicates();
    return names;
}
