#pragma once

#include "core/stores/flexstore.h"
#include "core/values/dates.h"

#include <QStringList>
#include <array>
#include <optional>

// What iptcGetText() answers. Caption to CopyrightNotice (the "first texts") and the named members of
// iptcFullData are texts of the record, the rest is made of them.
namespace IptcText {
enum Code : int {
    Caption = 0,
    ObjectName,
    CaptionWriter,
    Headline,
    Instructions,
    Byline,
    BylineTitle,
    Credit,
    Source,
    City,
    State,
    Country,
    TransmissionReference,
    Category, // or supplemental categories, one a line
    Keywords, // one a line
    CopyrightNotice,
    FirstTexts,

    Urgency = 116,
    DateLong = 117,
    DateTimeShort = 118,
    DateShort = 119,
    KeywordsWithComma = 120,
    CategoryWithComma = 121,
    CaptionInOneLine = 122,
    IccProfile = 123,
    SubLocation = 124,
    UsageTerms = 125,
    UsageTermsInOneLine = 126,
    KeywordLines = 127,
    Rating = 128, // stars
    Location = 129, // sub-location, city, state, country
    DateIso = 130,
    Persons = 131, // one a line
    PersonsWithComma = 132,
    CustomFields = 133, // lines of a name, "=" and a value
    HierarchicalKeywords = 134, // one a line, levels separated by "|"
    MixedKeywords = 135,
};
}

// What people say about a photo or a document, packed under ItemField::Iptc. Big-endian:
//    0  "ipt1"                         52  6 x u16  lengths of: ICC profile, sub-location, usage terms,
//    4  u32  bytes of all texts                     persons, custom fields, hierarchical keywords
//    8  u32  size of this head, 68     66  u16  little-endian: bit 8 = the first texts are UTF-8, else
//   12  u16  urgency                            MacRoman; bits 9 to 11 = rating, 0 to 5
//   14  u32  date created              68  the texts in the order of their lengths; those of the second
//   18  u16  number of first texts, 16          table are always UTF-8
//   20  16 x u16  their lengths
struct iptcFullData {
    qint16 urgency = 0;
    int rating = 0; // 0 to 5
    TMTime dateCreated = 0;
    std::array<QString, IptcText::FirstTexts> texts;
    QString iccProfile;
    QString usageTerms;
    QString subLocation;
    QString persons;
    QString customFields;
    QString hierarchicalKeywords;

    // Becomes one of the custom fields when packed.
    QString eventName;
    // Carried from the readers to the item's other fields, not packed.
    QString catalogSets; // one a line
    QString label;

    QString *text(int index); // by its IptcText; null when that is none of these
    // Null when there is nothing to store. Each text is cut to 65,535 bytes.
    QByteArray encode() const;
    static std::optional<iptcFullData> decode(QByteArrayView packed);
    // Everything but the texts, which cost the most.
    static std::optional<iptcFullData> decodeNumbers(QByteArrayView packed);
};

QByteArray iptcGetEmptyData(); // a record without any value, for edits to begin with

// Appends the record to the fields of a new item; false when there was nothing to store.
bool iptcCompressAndSaveData(const iptcFullData &record, quint32 item, flexDynArray &fields);

// One stored text without unpacking the others: empty when absent or when its length is wrong. The first
// texts are UTF-8 only when iptcTextsAreUtf8() says so.
QByteArrayView iptcStoredText(QByteArrayView packed, IptcText::Code index);
bool iptcMayBeCut(QByteArrayView packed, IptcText::Code index); // it fills all the room of a text
struct IptcStoredText {
    IptcText::Code index = {};
    QByteArrayView bytes;
};
std::array<IptcStoredText, IptcText::FirstTexts + 6> iptcStoredTexts(
    QByteArrayView packed); // all in one pass
bool iptcTextsAreUtf8(QByteArrayView packed);

// 0, or a negative code for a missing record (-2) or value (-1 or -2).
int iptcGetText(QByteArrayView packed, IptcText::Code index, QString *text);
// The hierarchical keywords, each with all its levels, and those keywords that are no level of one.
QStringList iptcGetMixedKeywordsArrayForDisplay(QByteArrayView packed);

int iptcGetRating(QByteArrayView packed);
void iptcSetRating(QByteArray &packed, int rating);
QDateTime iptcGetNSDate(QByteArrayView packed); // invalid when there is none
