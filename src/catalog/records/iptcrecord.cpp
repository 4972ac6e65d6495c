/*
 * Builds and reads the packed record of captions, keywords, places and ratings. Its texts lie back
 * to back behind a head of 68 bytes, and each is found by adding up the lengths before it. Writers
 * and readers must therefore agree on one order: the codes below FirstTexts, then the rows of
 * moreTexts. Rating, date, single texts and the place hash are taken straight from the packed
 * bytes, without decoding the rest. The readers here test for a packed record before they touch
 * its head.
 */
#include "catalog/records/iptcrecord.h"

#include "catalog/records/fieldcodes.h"
#include "catalog/records/iptcplace.h"
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/text/strings.h"

#include <algorithm>

namespace {
constexpr char iptcMagic[] = "ipt1";
constexpr quint32 iptcHeadSize = 68;
constexpr qsizetype urgencyOffset = 12;
constexpr qsizetype iptcLengthsOffset = 20;
constexpr qsizetype flagsOffset = 66;
constexpr qsizetype largestText = 65535;

constexpr quint16 utf8Flag = 0x100;
constexpr int ratingShift = 9;
// Three bits, 0xE00. They could hold up to 7, so both writing and reading limit the rating to 5.
constexpr quint16 ratingMask = 7 << ratingShift;
constexpr int highestRating = 5;

// The texts of the second table, in its order.
constexpr struct {
    IptcText::Code index;
    QString iptcFullData::*text;
} moreTexts[] = {
    {IptcText::IccProfile, &iptcFullData::iccProfile},
    {IptcText::SubLocation, &iptcFullData::subLocation},
    {IptcText::UsageTerms, &iptcFullData::usageTerms},
    {IptcText::Persons, &iptcFullData::persons},
    {IptcText::CustomFields, &iptcFullData::customFields},
    {IptcText::HierarchicalKeywords, &iptcFullData::hierarchicalKeywords},
};

// Returns the index of a text in the two tables of lengths, which follow each other; -1 if the text isn't
// stored.
int placeInTables(int index)
{
    if (index >= 0 && index < IptcText::FirstTexts)
        return index;
    const auto *found = std::find_if(
        std::begin(moreTexts), std::end(moreTexts), [index](const auto &row) { return row.index == index; });
    // Example: SubLocation is in row 1 of moreTexts, so its place is 16 + 1 = 17.
    return found == std::end(moreTexts) ? -1 : IptcText::FirstTexts + int(found - std::begin(moreTexts));
}

bool isPackedIptc(QByteArrayView packed)
{
    return packed.size() >= qsizetype(iptcHeadSize) && packed.startsWith(iptcMagic);
}

quint16 flagsOf(QByteArrayView packed)
{
    return isPackedIptc(packed) ? qFromLittleEndian<quint16>(packed.data() + flagsOffset) : 0;
}

// Replaces just the rating bits and keeps the others. With flags of 0x100, a rating of 3 gives
// 0x700. Ratings below 0 become 0, and those above 5 become 5.
quint16 withRating(quint16 flags, int rating)
{
    return quint16((flags & ~ratingMask) | qBound(0, rating, highestRating) << ratingShift);
}

// The event has no place of its own in the record, so it becomes one more "name=value" line after
// the existing ones.
QString customFieldsWithEvent(const iptcFullData &record)
{
    if (record.eventName.isEmpty())
        return record.customFields;
    const QString event = QLatin1String("Event=") + record.eventName;
    return record.customFields.isEmpty() ? event : record.customFields + u'\n' + event;
}

// Takes a copy because it changes the custom fields. The list has 22 entries in table order, with
// empty ones for missing texts, since pack() writes one length for each entry. Every text has its
// own limit of 65,535 bytes, as the total is stored in 32 bits.
QList<QByteArray> storedTexts(iptcFullData record)
{
    record.customFields = customFieldsWithEvent(record);
    QList<QByteArray> texts;
    for (const QString &text : record.texts)
        texts.append(cutUtf8(PMRStringGetUTF8Bytes(text), largestText));
    for (const auto &row : moreTexts)
        texts.append(cutUtf8(PMRStringGetUTF8Bytes(record.*row.text), largestText));
    return texts;
}

QByteArray pack(const iptcFullData &record, const QList<QByteArray> &texts)
{
    const QByteArray allTexts = texts.join();
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes(iptcMagic).u32(quint32(allTexts.size())).u32(iptcHeadSize);
    writer.u16(quint16(record.urgency)).u32(record.dateCreated).u16(IptcText::FirstTexts);
    for (const QByteArray &text : texts)
        writer.u16(quint16(text.size()));
    // The 22 lengths end at offset 64. The zeros fill the gap up to the flags at 66.
    writer.zeros(flagsOffset - writer.size());
    // The writer is big-endian but the flags are stored little-endian, hence the swap: 0x0700 has
    // to be written as 00 07.
    writer.u16(qbswap(withRating(utf8Flag, record.rating)));
    return writer.bytes(allTexts).result();
}
}

// The pointer leads into this record, so callers can change the text through it. It is valid as
// long as the record is.
QString *iptcFullData::text(int index)
{
    if (index >= 0 && index < IptcText::FirstTexts)
        return &texts[size_t(index)];
    for (const auto &[more, member] : moreTexts) {
        if (more == index)
            return &(this->*member);
    }
    return nullptr;
}

QByteArray iptcFullData::encode() const
{
    const QList<QByteArray> texts = storedTexts(*this);
    // Looks at the texts after conversion, so an event name alone is enough to make a record worth
    // storing.
    const bool hasText =
        std::any_of(texts.begin(), texts.end(), [](const auto &text) { return !text.isEmpty(); });
    if (!hasText && urgency == 0 && dateCreated == 0 && rating <= 0)
        return {};
    return pack(*this, texts);
}

std::optional<iptcFullData> iptcFullData::decodeNumbers(QByteArrayView packed)
{
    if (!isPackedIptc(packed))
        return std::nullopt;
    ByteReader reader(packed, ByteReader::BigEndian);
    reader.seek(urgencyOffset);
    iptcFullData record;
    record.urgency = reader.i16();
    record.dateCreated = reader.u32();
    record.rating = iptcGetRating(packed);
    return record;
}

std::optional<iptcFullData> iptcFullData::decode(QByteArrayView packed)
{
    std::optional<iptcFullData> record = decodeNumbers(packed);
    if (!record)
        return record;
    for (int i = 0; i < IptcText::FirstTexts; ++i)
        iptcGetText(packed, IptcText::Code(i), &record->texts[i]);
    for (const auto &row : moreTexts)
        iptcGetText(packed, row.index, &((*record).*row.text));
    return record;
}

// Calls pack() directly, because encode() returns null for a record without values. The result is
// a head with all lengths at 0.
QByteArray iptcGetEmptyData()
{
    return pack({}, storedTexts({}));
}

// Also returns false if the record couldn't be appended, not just if there was nothing to store.
bool iptcCompressAndSaveData(const iptcFullData &record, quint32 item, flexDynArray &fields)
{
    const QByteArray packed = record.encode();
    return !packed.isNull()
        && memAddFlexDataAtEnd(fields, item, ItemField::Iptc, quint64(packed.size()), packed.constData())
        == Result::Ok;
}

QByteArrayView iptcStoredText(QByteArrayView packed, IptcText::Code index)
{
    const int place = placeInTables(index);
    if (!isPackedIptc(packed) || place < 0)
        return {};
    ByteReader lengths(packed, ByteReader::BigEndian);
    lengths.seek(iptcLengthsOffset);
    qsizetype offset = iptcHeadSize;
    // Afterwards, the reader stands at the length of the wanted text itself. For Headline, place
    // 3, the loop adds up the lengths of the three texts before it.
    for (int i = 0; i < place; ++i)
        offset += lengths.u16();
    const quint16 length = lengths.u16();

    ByteReader texts(packed);
    texts.seek(offset);
    return texts.take(length);
}

// A cut between whole characters can end up to three bytes before the limit, so 65,532 bytes or
// more count as possibly cut.
bool iptcMayBeCut(QByteArrayView packed, IptcText::Code index)
{
    constexpr qsizetype longestSign = 4; // in UTF-8
    return iptcStoredText(packed, index).size() > largestText - longestSign;
}

std::array<IptcStoredText, IptcText::FirstTexts + std::size(moreTexts)> iptcStoredTexts(QByteArrayView packed)
{
    decltype(iptcStoredTexts(packed)) all;
    if (!isPackedIptc(packed))
        return all;
    ByteReader lengths(packed.sliced(iptcLengthsOffset), ByteReader::BigEndian);
    // The two readers advance in step, one length and one text at a time. Calling iptcStoredText()
    // for each text would add up the same lengths again and again.
    ByteReader texts(packed.sliced(iptcHeadSize));
    for (int place = 0; place < int(all.size()); ++place) {
        const IptcText::Code index = place < IptcText::FirstTexts
            ? IptcText::Code(place)
            : moreTexts[place - IptcText::FirstTexts].index;
        all[size_t(place)] = {index, texts.take(lengths.u16())};
    }
    return all;
}

// City, state and country are neighbours in the first table, so their bytes are hashed as one run.
// The sub-location is in the second table and is hashed first; its hash then serves as the seed
// for the others.
quint64 iptcPlaceHash(QByteArrayView packed)
{
    if (!isPackedIptc(packed))
        return 0;
    const auto lengthAt = [&packed](int place) {
        return qFromBigEndian<quint16>(
            packed.data() + iptcLengthsOffset + place * qsizetype(sizeof(quint16)));
    };
    const auto lengthOf = [&lengthAt](int begin, int end) {
        qsizetype length = 0;
        for (int place = begin; place < end; ++place)
            length += lengthAt(place);
        return length;
    };
    constexpr int afterCountry = IptcText::Country + 1, subLocation = IptcText::FirstTexts + 1;
    const qsizetype city = iptcHeadSize + lengthOf(0, IptcText::City);
    const qsizetype wider = lengthOf(IptcText::City, afterCountry); // city, state and country
    const qsizetype location = city + wider + lengthOf(afterCountry, subLocation);
    const quint16 ofLocation = lengthAt(subLocation);
    // A record that ends before the sub-location does is treated like one without a place.
    if (wider + ofLocation == 0 || packed.size() < location + ofLocation)
        return 0;
    // The lengths of city and state keep "AB", "C" apart from "A", "BC", which have the same bytes
    // in a row. The encoding counts because equal bytes can mean different characters. Each length
    // has 16 bits of its own, so size_t must have 64 bits here.
    const size_t seed = size_t(lengthAt(IptcText::City)) << 32 | size_t(lengthAt(IptcText::State)) << 16
        | size_t(iptcTextsAreUtf8(packed)) << 1 | 1;
    return qHashBits(
        packed.data() + city, size_t(wider), qHashBits(packed.data() + location, size_t(ofLocation), seed));
}

bool iptcTextsAreUtf8(QByteArrayView packed)
{
    return flagsOf(packed) & utf8Flag;
}

int iptcGetRating(QByteArrayView packed)
{
    return qMin((flagsOf(packed) & ratingMask) >> ratingShift, highestRating);
}

// Overwrites the two bytes of the flags in place. Texts, lengths and the encoding bit stay the
// same, and anything but a packed record is left alone.
void iptcSetRating(QByteArray &packed, int rating)
{
    if (isPackedIptc(packed))
        qToLittleEndian(withRating(flagsOf(packed), rating), packed.data() + flagsOffset);
}

QDateTime iptcGetNSDate(QByteArrayView packed)
{
    // Without a record, the default one supplies a date of 0, so both cases end in an invalid
    // date.
    const TMTime date = iptcFullData::decodeNumbers(packed).value_or(iptcFullData{}).dateCreated;
    return date == 0 ? QDateTime() : convTMTimeToNSDate(date);
}
