/*
 * Compares an old IPTC record with a new one. If the old one has both a caption and keywords and
 * the new one has neither, these are copied over with the hierarchical keywords and the rating,
 * and the new record is encoded again.
 */
#include "catalog/records/lasttexts.h"

#include "catalog/records/iptcrecord.h"

bool keepLastTexts(QByteArrayView before, QByteArray &now)
{
    const auto has = [](const iptcFullData &record, IptcText::Code code) {
        return !record.texts[code].isEmpty();
    };
    const auto old = iptcFullData::decode(before);
    iptcFullData record = iptcFullData::decode(now).value_or(iptcFullData());
    // In these cases `now` stays exactly as it was, byte for byte.
    if (!old || !has(*old, IptcText::Caption) || !has(*old, IptcText::Keywords)
        || has(record, IptcText::Caption) || has(record, IptcText::Keywords))
        return false;
    record.texts[IptcText::Caption] = old->texts[IptcText::Caption];
    record.texts[IptcText::Keywords] = old->texts[IptcText::Keywords];
    record.hierarchicalKeywords = old->hierarchicalKeywords;
    record.rating = old->rating;
    now = record.encode();
    return true;
}
