/*
 * Keeps the texts that the catalog shows in step with those in the file. follow() takes a newly
 * read record, merges it into the shown one if the two had differed, puts lost texts back, and
 * then remembers both for the next call. differentInFile() gives the file's record only if its
 * content differs from the shown one.
 */
#include "catalog/records/knowntexts.h"

#include "catalog/records/iptcrecord.h"
#include "catalog/records/recordmerge.h"

static QByteArray recordOf(const QByteArray &iptc)
{
    return iptc.isEmpty() ? iptcGetEmptyData() : iptc;
}

static int captionAndKeywords(const QByteArray &iptc)
{
    return !iptcStoredText(iptc, IptcText::Caption).isEmpty()
        + !iptcStoredText(iptc, IptcText::Keywords).isEmpty();
}

// The lists of readers have other line ends than those that people have edited.
static QByteArray comparable(const QByteArray &iptc)
{
    iptcFullData record = iptcFullData::decode(iptc).value_or(iptcFullData());
    for (QString *list : {&record.texts[IptcText::Keywords], &record.hierarchicalKeywords, &record.persons,
             &record.customFields})
        list->replace('\r', '\n');
    return record.encode();
}

QByteArray KnownTexts::differentInFile() const
{
    // An empty result stands for "the same as the catalog", as the constructor reads it. A file
    // without any texts therefore needs a real, empty record from recordOf().
    return comparable(inFile) == comparable(shown) ? QByteArray() : recordOf(inFile);
}

bool KnownTexts::follow(const QByteArray &found)
{
    // This must be known before `shown` and `inFile` change below. Texts count as lost only if the
    // file itself had a caption or keywords at the last reading, not if only the catalog had them.
    const bool hasLostThem =
        captionAndKeywords(shown) == 2 && captionAndKeywords(inFile) > 0 && captionAndKeywords(found) == 0;
    QByteArray now =
        inFile == shown ? found : mergeIptcRecords(recordOf(inFile), recordOf(found), recordOf(shown));
    if (hasLostThem) {
        const iptcFullData last = *iptcFullData::decode(shown);
        iptcFullData record = iptcFullData::decode(now).value_or(iptcFullData());
        record.texts[IptcText::Caption] = last.texts[IptcText::Caption];
        record.texts[IptcText::Keywords] = last.texts[IptcText::Keywords];
        record.hierarchicalKeywords = last.hierarchicalKeywords;
        record.rating = last.rating;
        now = record.encode();
    }
    shown = now;
    inFile = found;
    return hasLostThem;
}
