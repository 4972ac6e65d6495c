/*
 * Turns a link into a search request. parseFindUrl strips the scheme and "find", chooses a parser
 * by the next word and gives it the rest as Parameters, which split the text at "&" and pick up
 * comparison words such as "is" or "larger". Most parsers build a findQueryRecord from the first
 * word that they can use, while quick searches and city searches return their own request types. A
 * parser returns an empty request if the words it needs are missing. A word with an unusable value
 * can leave a query to which no condition was added.
 */
#include "app/findurl.h"

#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "core/values/conversions.h"
#include "core/values/datescanner.h"

#include <QUrl>
#include <cmath>
#include <span>

namespace {
// The segments after the first "&". If several segments begin with the same word, the last one counts.
class Parameters {
public:
    // "&is&name=ab" splits into "", "is" and "name=ab", and mid(1) drops the empty piece before
    // the first "&".
    explicit Parameters(const QString &text)
        : m_segments(text.split('&').mid(1))
    {
        for (const QString &segment : m_segments)
            takeOperator(segment);
    }

    // Null means that the word is missing, while an empty value still counts, so a bare "hasGPS"
    // is enough.
    bool has(const char *word) const { return !raw(word).isNull(); }
    bool hasAny(std::initializer_list<const char *> words) const
    {
        return std::ranges::any_of(words, [this](const char *word) { return has(word); });
    }
    QString text(const char *word) const // never null
    {
        // Decoding comes after the split at "&", so "name=a%26b" stays one segment and gives
        // "a&b".
        const QString decoded = QUrl::fromPercentEncoding(raw(word).toUtf8());
        return decoded.isNull() ? QString("") : decoded;
    }
    // A missing word, an unreadable number and a real 0 all give 0, so the parsers treat 0 as not
    // given.
    qint64 integer(const char *word) const { return leadingNumber(raw(word)).value_or(0); }
    double real(const char *word) const { return leadingDouble(raw(word)).value_or(0); }

    quint16 textOperator = FindText::Contains;
    quint16 amountOperator = FindAmount::Same;

private:
    QString raw(const char *word) const;
    void takeOperator(const QString &segment);

    QStringList m_segments;
};

struct Word {
    const char *word;
    quint16 comparison;
    quint16 valueClass = FindValue::String;
};
}

QString Parameters::raw(const char *word) const
{
    QString value;
    for (const QString &segment : m_segments) {
        // Only the beginning is compared, so "date" also matches "dateafter=2020-05-1" and gets
        // the value "fter=2020-05-1". Appending to "" keeps the result from being null when
        // nothing follows the word.
        if (segment.startsWith(word, Qt::CaseInsensitive))
            value = QString("").append(segment.mid(qstrlen(word) + 1));
    }
    return value;
}

void Parameters::takeOperator(const QString &segment)
{
    static const struct {
        const char *word;
        std::optional<quint16> text, amount;
    } operators[] = {{"contains", FindText::Contains}, {"doesnotcontain", FindText::DoesntContain},
        {"is", FindText::Is, FindAmount::Same}, {"isnot", FindText::IsNot}, {"begins", FindText::BeginsWith},
        {"ends", FindText::EndsWith}, {"smaller", {}, FindAmount::Less}, {"larger", {}, FindAmount::More}};
    for (const auto &candidate : operators) {
        // The whole segment must be the operator, so "name=is" sets nothing. "is" sets both
        // operators, while the other words set one and leave the other as it was.
        if (segment.compare(candidate.word, Qt::CaseInsensitive) == 0) {
            textOperator = candidate.text.value_or(textOperator);
            amountOperator = candidate.amount.value_or(amountOperator);
        }
    }
}

static findQueryRecord emptyQuery()
{
    return findPrepareFindQuery(FindSource::All, false, false, true);
}

static bool isAmount(double value)
{
    // NaN, infinity and negative numbers are kept out here, because later steps convert the value
    // to unsigned integers.
    return std::isfinite(value) && value >= 0;
}

// Makes a query with one condition from the first of these words in the link. Returns nothing if the link has
// none of them.
static std::optional<findQueryRecord> queryOfFirst(
    const Parameters &parameters, quint16 kind, std::span<const Word> words)
{
    std::optional<findQueryRecord> query;
    for (const Word &word : words) {
        if (!parameters.has(word.word))
            continue;
        // Each word found starts a new query. An unreadable number or date therefore leaves a
        // query without rows, which differs from the empty optional returned when no word was
        // found.
        query = emptyQuery();
        const QString text = parameters.text(word.word);
        if (word.valueClass == FindValue::String) {
            findAddStringParamToQuery(*query, kind, word.comparison, text);
        } else if (word.valueClass == FindValue::Number) {
            if (const auto number = leadingNumber(text))
                findAddIntegerParamToQuery(*query, kind, word.comparison, *number);
        } else if (const QDateTime date = scanDate(text, "yyyy-MM-d HH:mm:ss"); date.isValid()) {
            findAddDateParamToQuery(*query, kind, word.comparison, date);
        }
        // Without a condition the next word gets its turn. This lets "dateafter" count after
        // "date" has matched the same segment but scanDate found no date in it.
        if (!query->rows.empty())
            break;
    }
    return query;
}

static FindRequest parseAny(const Parameters &parameters)
{
    const Word name[] = {{"name", parameters.textOperator}};
    const auto query = queryOfFirst(parameters, FindKind::AnyText, name);
    return query ? *query : FindRequest();
}

static FindRequest parseQuickFind(const Parameters &parameters)
{
    using enum QuickFindKind;
    // The value is part of the word here, so has() tests for "kind=photo" as a whole. A missing or
    // unknown kind searches everything.
    const std::pair<const char *, QuickFindKind> kinds[] = {
        {"kind=photo", Photos}, {"kind=audio", Songs}, {"kind=video", Movies}, {"kind=media", AllMedia}};
    if (!parameters.has("name"))
        return {};
    const auto kind = std::ranges::find_if(kinds, [&](const auto &k) { return parameters.has(k.first); });
    return QuickFindRequest{parameters.text("name"), kind == std::end(kinds) ? Everything : kind->second};
}

static FindRequest parseBase64QuickFind(const Parameters &parameters)
{
    FindRequest request = parseQuickFind(parameters);
    if (auto *quickFind = std::get_if<QuickFindRequest>(&request))
        quickFind->text = QByteArray::fromBase64(quickFind->text.toUtf8());
    return request;
}

static FindRequest parseFile(const Parameters &parameters)
{
    if (!parameters.hasAny({"name", "size"}))
        return {};
    findQueryRecord query = emptyQuery();
    // A name takes precedence over a size, and a size of 0 adds no condition.
    if (parameters.has("name"))
        findAddStringParamToQuery(query, FindKind::Name, parameters.textOperator, parameters.text("name"));
    else if (const qint64 size = parameters.integer("size"))
        findAddIntegerParamToQuery(query, FindKind::Size, parameters.amountOperator, size);
    return query;
}

static FindRequest parseFolder(const Parameters &parameters)
{
    FindRequest request = parseFile(parameters);
    // Folders use the same words as files, with a second condition that narrows the result. An
    // empty request stays empty.
    if (auto *query = std::get_if<findQueryRecord>(&request))
        findAddIntegerParamToQuery(*query, FindKind::Kind, FindChoice::Is, FindFileKind::Folder);
    return request;
}

static quint16 fractionPart(double value)
{
    // Keeps the number within quint16 and above zero: 100000 becomes 65535, and 0.4 becomes 1.
    return quint16(std::clamp(value, 1.0, 65535.0));
}

static void addExposure(findQueryRecord &query, double seconds, quint16 amountOperator)
{
    const PackedRational time = exifConvGetExposureTimeFromFloat(seconds); // as stored in photos
    // The addition works only while the exposure comparisons in FindExif follow each other in the
    // order of the FindAmount values.
    findAddRationalParamToQuery(
        query, FindKind::Exif, FindExif::ExposureIs + amountOperator, numeratorOf(time), denominatorOf(time));
}

// "Larger" means a larger aperture, which has a smaller f-number.
static void addFStop(findQueryRecord &query, double fStop, quint16 amountOperator)
{
    // The operator is the index, so this order depends on the values in FindAmount.
    constexpr quint16 comparisons[] = {FindExif::FStopIs, FindExif::FStopMore, FindExif::FStopLess};
    constexpr double roundingError = 1e-9;
    // f/5.6 is passed as 56/10. The conversion cuts off decimals, so without the small addition a
    // product just below 56 would become 55.
    findAddRationalParamToQuery(
        query, FindKind::Exif, comparisons[amountOperator], fractionPart(fStop * 10 + roundingError), 10);
}

static FindRequest parseExif(const Parameters &parameters)
{
    const double exposure = parameters.real("exposure"), fStop = parameters.real("fstop");
    // Missing numbers are 0 and pass isAmount. A negative exposure or f-number rejects the whole
    // link, even if another word is usable.
    if (!parameters.hasAny({"any", "iso", "exposure", "fstop", "flash", "hasEXIF", "hasGPS"})
        || !isAmount(exposure) || !isAmount(fStop))
        return {};
    findQueryRecord query = emptyQuery();
    // Only the first usable word in this order adds a condition, so "iso" wins over "fstop" if a
    // link has both. "flash=1" passes 0, as hasEXIF and hasGPS do, while "flash=0" or a bare
    // "flash" passes 1.
    if (parameters.has("any"))
        findAddStringParamToQuery(query, FindKind::Exif, FindExif::AnyContains, parameters.text("any"));
    else if (const qint64 iso = parameters.integer("iso"))
        findAddIntegerParamToQuery(query, FindKind::Exif, FindExif::Iso, iso);
    else if (parameters.has("flash"))
        findAddKindParamToQuery(query, FindKind::Exif, FindExif::Flash, parameters.integer("flash") == 0);
    else if (parameters.has("hasEXIF"))
        findAddKindParamToQuery(query, FindKind::Exif, FindExif::HasExif, 0);
    else if (parameters.has("hasGPS"))
        findAddKindParamToQuery(query, FindKind::Exif, FindExif::HasPosition, 0);
    else if (exposure > 0)
        addExposure(query, exposure, parameters.amountOperator);
    else if (fStop > 0)
        addFStop(query, fStop, parameters.amountOperator);
    return query;
}

FindRequest findNear(const ExifPosition &position, quint32 metres)
{
    // Exactly 0 counts as missing, because Parameters::real returns 0 for an absent word.
    const auto isGiven = [](double degrees) { return std::isfinite(degrees) && degrees != 0; };
    if (!isGiven(position.latitude) || !isGiven(position.longitude))
        return {};
    findQueryRecord query = emptyQuery();
    // The query takes radians. Degrees outside the range are moved to its edge, so a latitude of
    // 95 becomes 90.
    findAddGPSParamToQuery(query, FindKind::Exif, FindExif::NearPosition, metres,
        radians(std::clamp(position.latitude, -90.0, 90.0)),
        radians(std::clamp(position.longitude, -180.0, 180.0)));
    return query;
}

static FindRequest parseGPS(const Parameters &parameters)
{
    constexpr double usualMetres = 5000, mostMetres = std::numeric_limits<qint32>::max();
    const double distance = parameters.real("distance");
    if (!isAmount(distance))
        return {};
    // A missing distance or 0 means 5000 metres. The upper limit is applied before the conversion,
    // because a double too large for quint32 has no defined result.
    const auto metres = quint32(distance == 0 ? usualMetres : std::min(distance, mostMetres));
    const ExifPosition position{.latitude = parameters.real("lat"), .longitude = parameters.real("long")};
    // The position is not checked for a city, since it is only the fallback and may be 0, 0.
    // findNear gives an empty request for such a position.
    if (parameters.has("city"))
        return CityRequest{parameters.text("city"), position, metres};
    return findNear(position, metres);
}

static FindRequest parseAudio(const Parameters &parameters)
{
    static const Word words[] = {{"album", FindMp3::Album}, {"artist", FindMp3::Artist},
        {"song", FindMp3::Title}, {"composer", FindMp3::Composer}, {"genre", FindMp3::Genre}};
    // The year is looked at only if the link has none of the words in the table.
    if (const auto query = queryOfFirst(parameters, FindKind::Mp3Info, words))
        return *query;
    if (!parameters.has("year"))
        return {};
    findQueryRecord query = emptyQuery();
    if (const qint64 year = parameters.integer("year"))
        findAddIntegerParamToQuery(query, FindKind::Mp3Info, FindMp3::YearIs, year);
    return query;
}

static FindRequest parseIptc(const Parameters &parameters)
{
    using namespace FindIptc;
    // The order decides which word wins. The comparisons are fixed, so operator words such as
    // "isnot" have no effect here.
    static const Word words[] = {{"any", AnyContains}, {"caption", Caption}, {"writer", CaptionWriter},
        {"headline", Headline}, {"objectname", ObjectName}, {"keyword", Keyword}, {"category", Category},
        {"author", Author}, {"title", AuthorTitle}, {"credit", Credit}, {"source", Source},
        {"instructions", Instructions}, {"date", DateIs, FindValue::Date},
        {"dateanyear", DateIsAnyYear, FindValue::Date}, {"dateafter", DateAfter, FindValue::Date},
        {"datebefore", DateBefore, FindValue::Date}, {"city", City}, {"state", State}, {"country", Country},
        {"reference", Reference}, {"copyright", Copyright}, {"priority", PriorityIs, FindValue::Number},
        {"hasiptc", HasIptc}};
    const auto query = queryOfFirst(parameters, FindKind::Iptc, words);
    return query ? *query : FindRequest();
}

// Returns what follows the word and the character after it, or null if the text doesn't begin with the word.
static QString behind(const QString &text, const char *word)
{
    // Text that ends right after the word also gives null, because mid then starts past its end.
    // "file/" gives an empty string instead, which counts as a match.
    return text.startsWith(word, Qt::CaseInsensitive) ? text.mid(qstrlen(word) + 1) : QString();
}

FindRequest parseFindUrl(const QString &url)
{
    static const std::pair<const char *, FindRequest (*)(const Parameters &)> kinds[] = {{"any", parseAny},
        {"quickfind", parseQuickFind}, {"b64quickfind", parseBase64QuickFind}, {"file", parseFile},
        {"folder", parseFolder}, {"exif", parseExif}, {"gps", parseGPS}, {"audio", parseAudio},
        {"iptc", parseIptc}};
    const QString request = behind(url.section("://", 1), "find");
    for (const auto &[word, parse] : kinds) {
        // Kinds match by their beginning, so a new kind that starts with another one's word has to
        // come before it in the table.
        if (const QString rest = behind(request, word); !rest.isNull())
            return parse(Parameters(rest));
    }
    return {};
}
