#pragma once

#include "core/stores/flexstore.h"
#include "core/values/dates.h"

#include <QStringList>
#include <array>
#include <optional>

// What iptcGetText() can return. Caption to CopyrightNotice (the "first texts") and the named members of
// iptcFullData are stored as texts; the rest is made from them.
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
    Category, // or the supplemental categories, one per line
    Keywords, // one per line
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
    Rating = 128, // number of stars
    Location = 129, // sub-location, city, state, country
    DateIso = 130,
    Persons = 131, // one per line
    PersonsWithComma = 132,
    CustomFields = 133, // one "name=value" per line
    HierarchicalKeywords = 134, // one per line, with levels separated by "|"
    MixedKeywords = 135,
};
}

// What people say about a photo or document, packed under ItemField::Iptc. Big-endian:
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

    // encode() adds this to the custom fields.
    QString eventName;
    // The readers pass these on to the item's other fields. They aren't packed.
    QString catalogSets; // one per line
    QString label;

    QString *text(int index); // null for codes that aren't stored as texts
    // Null if there is nothing to store. Each text is cut to 65,535 bytes.
    QByteArray encode() const;
    static std::optional<iptcFullData> decode(QByteArrayView packed);
    // Skips the texts, which take the most time to decode.
    static std::optional<iptcFullData> decodeNumbers(QByteArrayView packed);
};

QByteArray iptcGetEmptyData(); // a record without any values, as a starting point for edits

// Appends the record to the fields of a new item. Returns false if there was nothing to store.
bool iptcCompressAndSaveData(const iptcFullData &record, quint32 item, flexDynArray &fields);

// Returns one stored text without unpacking the others. Empty if it is missing or its length is wrong. Check
// iptcTextsAreUtf8() for the encoding of the first texts.
QByteArrayView iptcStoredText(QByteArrayView packed, IptcText::Code index);
// Whether the text has the maximum length, so its end may be missing.
bool iptcMayBeCut(QByteArrayView packed, IptcText::Code index);
struct IptcStoredText {
    IptcText::Code index = {};
    QByteArrayView bytes;
};
std::array<IptcStoredText, IptcText::FirstTexts + 6> iptcStoredTexts(
    QByteArrayView packed); // finds all texts in one pass
bool iptcTextsAreUtf8(QByteArrayView packed);

// Returns 0, -2 if there is no record, or -1 or -2 if the record has no such value.
int iptcGetText(QByteArrayView packed, IptcText::Code index, QString *text);
// The hierarchical keywords with all their levels, and the plain keywords that aren't a level of any of them.
QStringList iptcGetMixedKeywordsArrayForDisplay(QByteArrayView packed);

int iptcGetRating(QByteArrayView packed);
void iptcSetRating(QByteArray &packed, int rating);
QDateTime iptcGetNSDate(QByteArrayView packed); // invalid if there is none
