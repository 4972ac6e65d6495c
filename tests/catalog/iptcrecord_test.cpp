/*
 * Checks the packed form of IPTC captions against one handwritten pair: captionedPhoto() holds the
 * values and packedCaptions the bytes they must become. Encoding, decoding and reading single
 * texts are measured against that pair. Other tests change a length, a flag or some letters in a
 * copy of the bytes, or build small records of their own, to see how the reader copes with them.
 */
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

namespace {

iptcFullData captionedPhoto()
{
    iptcFullData record;
    record.urgency = 3;
    record.rating = 4;
    record.dateCreated = 0x01020304;
    record.texts[IptcText::Caption] = "a\rb";
    record.texts[IptcText::City] = "Köln";
    record.texts[IptcText::Country] = "DE";
    record.texts[IptcText::Category] = "x\ry";
    record.texts[IptcText::Keywords] = "b\ra";
    record.subLocation = "Dom";
    record.persons = "Ann\rBo";
    record.hierarchicalKeywords = "x|a";
    record.customFields = "Job=1";
    // The event name has no length of its own: it is packed behind the custom fields as
    // "Job=1\nEvent=Fair", which makes the 16 bytes (0010) among the last six lengths.
    record.eventName = "Fair";
    return record;
}

// Head, sixteen lengths, six lengths, flags.
const QByteArray packedCaptions = QByteArray::fromHex("69707431 0000002c 00000044 0003 01020304 0010"
                                                      "0003 0000 0000 0000 0000 0000 0000 0000"
                                                      "0000 0005 0000 0002 0000 0003 0003 0000"
                                                      "0000 0003 0000 0006 0010 0003 0000 0009")
    + "a\rbK\xC3\xB6lnDEx\ryb\ra" + "DomAnn\rBoJob=1\nEvent=Fairx|a";

// Returns the text, or the result in decimal if it isn't 0, so "-1" and "-2" in the tests below
// are results and not texts.
std::string iptcText(QByteArrayView packed, IptcText::Code index)
{
    QString text;
    const int result = iptcGetText(packed, index, &text);
    return result == 0 ? text.toStdString() : std::to_string(result);
}
}

TEST(IptcRecord, RoundTripsByteForByte)
{
    EXPECT_EQ(captionedPhoto().encode().toHex(' ').toStdString(), packedCaptions.toHex(' ').toStdString());
    const std::optional<iptcFullData> read = iptcFullData::decode(packedCaptions);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->encode(), packedCaptions);
    EXPECT_EQ(read->rating, 4);
}

TEST(IptcRecord, IsEmptyWithoutValues)
{
    EXPECT_TRUE(iptcFullData{}.encode().isNull());
    const QByteArray empty = iptcGetEmptyData();
    EXPECT_EQ(empty.size(), 68);
    EXPECT_TRUE(iptcTextsAreUtf8(empty));
    EXPECT_TRUE(iptcFullData::decode(empty)->encode().isNull());
}

TEST(IptcRecord, Texts)
{
    const struct {
        int index;
        const char *text;
    } cases[] = {
        {IptcText::City, "Köln"},
        {IptcText::Headline, "-1"},
        {IptcText::Urgency, "3"},
        {IptcText::KeywordsWithComma, "a, b"},
        {IptcText::KeywordLines, "a\nb"},
        {IptcText::CategoryWithComma, "x,y"},
        {IptcText::CaptionInOneLine, "a b"},
        {IptcText::UsageTerms, "-2"},
        {IptcText::PersonsWithComma, "Ann, Bo"},
        {IptcText::Rating, "★★★★☆"},
        {IptcText::Location, "Dom, Köln, DE"},
        {IptcText::CustomFields, "Job=1\nEvent=Fair"},
        {IptcText::MixedKeywords, "x|a, b"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(iptcText(packedCaptions, IptcText::Code(c.index)), c.text) << c.index;
    EXPECT_EQ(iptcText({}, IptcText::City), "-2");

    // The keywords are stored as b, a and were sorted for the cases above. The preference is set
    // back because its manager outlives this test.
    VXPrefsManager::singleton().prefSetBOOL(false, "sortKeywords");
    EXPECT_EQ(iptcText(packedCaptions, IptcText::KeywordLines), "b\na");
    VXPrefsManager::singleton().prefSetBOOL(true, "sortKeywords");
}

TEST(IptcRecord, OldTextsAreMacRoman)
{
    QByteArray old = packedCaptions;
    // 0x9A is ö in Mac Roman. The added s keeps the city at five bytes, as in UTF-8, so the
    // lengths still fit. Byte 67 is the last one of the head; with 0 there, the texts aren't read
    // as UTF-8.
    old.replace("K\xC3\xB6ln", "K\x9Alns");
    old[67] = 0;
    EXPECT_EQ(iptcText(old, IptcText::City), "Kölns");
    EXPECT_EQ(iptcFullData::decode(old)->texts[IptcText::City], QString::fromUtf8("Kölns"));
}

TEST(IptcRecord, MixedKeywords)
{
    const struct {
        const char *hierarchical, *plain, *mixed;
    } cases[] = {
        {"Places|Ham\rPlaces|Ham|Old town", "Ham\rSea", "Places|Ham|Old town, Sea"},
        {"Ham\rHamburg", "", "Ham, Hamburg"}, // not a keyword below "Ham"
        {"a\ra", "b\rb", "a, b"},
        {"Tools|Saw", "Tools|Saw", "Tools|Saw"},
        {"", "", "-2"},
    };
    for (const auto &c : cases) {
        iptcFullData record;
        // Keeps the last case from encoding to a null array, for which "-2" would say nothing
        // about keywords.
        record.urgency = 1;
        record.hierarchicalKeywords = c.hierarchical;
        record.texts[IptcText::Keywords] = c.plain;
        EXPECT_EQ(iptcText(record.encode(), IptcText::MixedKeywords), c.mixed);
    }
}

TEST(IptcRecord, RatingIsSetInPlace)
{
    QByteArray packed = packedCaptions;
    iptcSetRating(packed, 9);
    EXPECT_EQ(iptcGetRating(packed), 5);
    iptcSetRating(packed, 4);
    EXPECT_EQ(packed, packedCaptions);
    QByteArray missing;
    iptcSetRating(missing, 3);
    EXPECT_EQ(iptcGetRating(missing), 0);
}

TEST(IptcRecord, WrongLengthsMakeTextsAbsent)
{
    QByteArray packed = packedCaptions;
    // Turns the length 2 into 0xFF02, far past the end. City lies before it and is still found,
    // Persons lies behind it and isn't.
    packed[20 + 2 * IptcText::Country] = char(0xFF);
    EXPECT_EQ(iptcText(packed, IptcText::City), "Köln");
    EXPECT_EQ(iptcText(packed, IptcText::Country), "-1");
    EXPECT_EQ(iptcText(packed, IptcText::Persons), "-2");
    EXPECT_EQ(iptcText(packed.first(67), IptcText::City), "-2");
}

TEST(IptcRecord, LongTextsAreCutAtACharacter)
{
    iptcFullData record;
    // Each é takes two bytes in UTF-8, so 80000 bytes meet a 16-bit length of at most 65535. The
    // cut at 65534 leaves no half character.
    record.texts[IptcText::Caption] = QString(40000, QChar(0xE9));
    record.persons = "Ann";
    const QByteArray packed = record.encode();
    EXPECT_EQ(iptcText(packed, IptcText::Caption).size(), 65534u);
    EXPECT_EQ(iptcText(packed, IptcText::Persons), "Ann");
}

TEST(IptcRecord, DamagedRecordsAreReadSafely)
{
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QByteArrayView bytes = fuzzer.damaged(packedCaptions);
        QString text;
        for (int index = -1; index < 140; ++index)
            iptcGetText(bytes, IptcText::Code(index), &text);
        if (const auto record = iptcFullData::decode(bytes)) {
            const QByteArray again = record->encode();
            // Damaged bytes needn't survive decoding unchanged, so the first re-encoding is the
            // measure: another round must reproduce it. A null result is compared with itself, as
            // there is nothing to decode.
            EXPECT_EQ(again.isNull() ? again : iptcFullData::decode(again)->encode(), again);
        }
    }
}
