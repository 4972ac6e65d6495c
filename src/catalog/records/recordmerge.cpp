/*
 * Merges two changed versions of a packed record with the help of the version both started from.
 * The IPTC and EXIF functions decode all three, change the decoded `theirs` member by member, and
 * encode it again; if one of the three can't be decoded, the record is merged as a single value.
 * Members with one value go through mergeValue(), and texts with one entry per line through
 * mergeLines(). Item details are read into maps, merged by their codes and packed again. Where
 * both sides changed the same single value, `mine` wins.
 */
#include "catalog/records/recordmerge.h"

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "catalog/records/valuemerge.h"
#include "core/base/bytes.h"

#include <QRegularExpression>

namespace {
// Replaces their value by ours if ours has changed.
template <typename Record>
class Merge {
public:
    // Keeps references to the records and writes into `theirs` directly, so all three must outlive
    // this object.
    Merge(const Record &base, const Record &mine, Record *theirs)
        : m_base(base)
        , m_mine(mine)
        , m_merged(theirs)
    {
    }

    // Takes pointers to members of different types and merges them one after the other. A member
    // that isn't passed keeps the value of `theirs`.
    template <typename... Value>
    void values(Value Record::*...value)
    {
        ((m_merged->*value = mergeValue(m_base.*value, m_mine.*value, m_merged->*value)), ...);
    }

private:
    const Record &m_base;
    const Record &m_mine;
    Record *m_merged;
};

QStringList linesOf(const QString &text)
{
    static const QRegularExpression lineEnd("[\r\n]+");
    return text.split(lineEnd, Qt::SkipEmptyParts);
}

// Merges entries rather than positions. With base "a, b", mine "a, c" and theirs "a, b, d", one
// per line, b is removed and c is appended, which gives "a, d, c". If both sides have changed, a
// new order in `mine` alone has no effect.
QString mergeLines(const QString &base, const QString &mine, const QString &theirs)
{
    // If only one side has changed, its text is taken as it is, with its order, duplicates and
    // line ends.
    if (mine == base || theirs == base)
        return mergeValue(base, mine, theirs);
    const QStringList before = linesOf(base);
    const QStringList now = linesOf(mine);
    QStringList merged = linesOf(theirs);
    for (const QString &line : before) {
        if (!now.contains(line))
            merged.removeAll(line);
    }
    // An entry that both sides have added is already in `merged` and isn't added twice.
    for (const QString &line : now) {
        if (!before.contains(line) && !merged.contains(line))
            merged.append(line);
    }
    // One '\r' on either side decides for the whole text. Because "\r\n" counts as one line end
    // when splitting, it becomes a single '\r'.
    return merged.join(mine.contains('\r') || theirs.contains('\r') ? '\r' : '\n');
}

using Details = QMap<quint16, QByteArray>;

// Each detail starts with 32 bits: the code in the upper half and the number of data bytes in the
// lower. So 0x70040004 announces 4 bytes for the code 0x7004. If a code occurs twice, the first
// one counts. Data that can't be read in full is left out and ends the loop.
Details readDetails(const QByteArray &field)
{
    Details details;
    ByteReader reader(field);
    while (reader.ok() && reader.left() >= 4) {
        const quint32 head = reader.u32();
        const QByteArrayView data = reader.take(head & 0xFFFF);
        if (reader.ok() && !details.contains(quint16(head >> 16)))
            details.insert(quint16(head >> 16), data.toByteArray());
    }
    return details;
}

bool isList(int text)
{
    return text == IptcText::Keywords || text == IptcText::Category;
}
}

QByteArray mergeIptcRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs)
{
    const std::optional<iptcFullData> before = iptcFullData::decode(base);
    const std::optional<iptcFullData> now = iptcFullData::decode(mine);
    std::optional<iptcFullData> merged = iptcFullData::decode(theirs);
    if (!before || !now || !merged)
        return mergeValue(base, mine, theirs);
    using Record = iptcFullData;
    Merge(*before, *now, &*merged)
        .values(&Record::urgency, &Record::rating, &Record::dateCreated, &Record::iccProfile,
            &Record::usageTerms, &Record::subLocation);
    for (QString Record::*list : {&Record::persons, &Record::customFields, &Record::hierarchicalKeywords})
        *merged.*list = mergeLines(*before.*list, *now.*list, *merged.*list);
    // The texts share one array, so the index is also the IptcText that decides between merging
    // entries and merging the whole text.
    for (int i = 0; i < IptcText::FirstTexts; ++i) {
        const auto merge = isList(i) ? mergeLines : mergeValue<QString>;
        merged->texts[i] = merge(before->texts[i], now->texts[i], merged->texts[i]);
    }
    const QByteArray packed = merged->encode();
    return packed.isNull() ? iptcGetEmptyData() : packed;
}

QByteArray mergeExifRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs)
{
    const std::optional<exifDataRecord> before = exifDataRecord::decode(base);
    const std::optional<exifDataRecord> now = exifDataRecord::decode(mine);
    std::optional<exifDataRecord> merged = exifDataRecord::decode(theirs);
    if (!before || !now || !merged)
        return mergeValue(base, mine, theirs);
    using Record = exifDataRecord;
    Merge(*before, *now, &*merged)
        .values(&Record::exifVersion, &Record::exifFlash, &Record::exifDateTime, &Record::exifISOSpeedRating,
            &Record::exifExposureTime, &Record::exifFNumber, &Record::exifFocalLength,
            &Record::exifGPSVersion, &Record::exifGPSLattitude, &Record::exifGPSLongitude,
            &Record::exifGPSBelowTheSea, &Record::exifGPSAltitude, &Record::exifGPSTilt,
            &Record::exifGPSDistance, &Record::exifGPSAzimuth);
    for (size_t i = 0; i < merged->exifStrings.size(); ++i)
        merged->exifStrings[i] =
            mergeValue(before->exifStrings[i], now->exifStrings[i], merged->exifStrings[i]);
    const QByteArray packed = merged->encode();
    // Unlike IPTC records, which fall back to an empty record, this falls back to one of the two
    // packed versions.
    return packed.isNull() ? mergeValue(base, mine, theirs) : packed;
}

QByteArray mergeItemDetails(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs)
{
    const Details merged = mergeMaps(readDetails(base), readDetails(mine), readDetails(theirs));
    ItemDetails details;
    for (auto value = merged.begin(); value != merged.end(); ++value)
        details.setData(value.key(), *value);
    return details.encode();
}

QByteArray mergeTextLines(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs)
{
    return mergeLines(QString::fromUtf8(base), QString::fromUtf8(mine), QString::fromUtf8(theirs)).toUtf8();
}
