/*
 * Pins down the bytes that the program and its helper exchange, and checks that decoding refuses
 * messages whose sizes do not fit. The expected messages are written as digits for bytes(), and
 * hex() turns the real ones into text, so a failed test shows the bytes that differ. The byte
 * order changes even within one message, which is why whole layouts are compared. The last tests
 * cut, lengthen and damage the message from fullResult().
 */
#include "metadata/client/helperprotocol.h"

#include "support/fuzz.h"

#include <gtest/gtest.h>

// Takes hex digits. Spaces are ignored, and "00*5" means five zero bytes.
static QByteArray bytes(const char *hex)
{
    // For example, "02 00*15 02010000" gives 1 + 15 + 4 = 20 bytes. A word without a star has no
    // second part, and value() then supplies a count of 1.
    QByteArray result;
    for (const QByteArray &word : QByteArray(hex).simplified().split(' ')) {
        const auto parts = word.split('*');
        result += QByteArray::fromHex(parts[0]).repeated(parts.value(1, "1").toInt());
    }
    return result;
}

static std::string hex(const QByteArray &bytes)
{
    return bytes.toHex(' ').toStdString();
}

TEST(HelperProtocol, SimpleRequestsAndRepliesByteForByte)
{
    // The numbers start with their highest byte, so 256 is 00000100. The length counts bytes in
    // UTF-8, which are 3 for the two characters of the path.
    EXPECT_EQ(hex(encodeHelperRequest(HelperCommand::PhotoThumbnail, 256, "/ä")),
        hex(bytes("0000000D 00000100 00000003 2FC3A4")));

    HelperReplyHead head{HelperCommand::SoundDesigner, {9, 61, 44100, 2, 16}, 0x1234};
    const QByteArray sent = head.encode();
    // The media information has two numbers of 16 bits and three of 32 bits, highest byte first:
    // 61 is 003D and 44100 is 0000AC44. The head has 28 bytes in all, and one byte less is
    // refused.
    EXPECT_EQ(hex(sent), hex(bytes("1C000000 00000000 0009 003D 0000AC44 00000002 00000010 00001234")));
    EXPECT_EQ(sent.size(), HelperReplyHead::size);
    const auto got = HelperReplyHead::decode(sent);
    ASSERT_TRUE(got);
    EXPECT_EQ(got->command, head.command);
    EXPECT_EQ(got->mediaInfo, head.mediaInfo);
    EXPECT_EQ(got->dataSize, head.dataSize);
    EXPECT_FALSE(HelperReplyHead::decode(sent.chopped(1)));
}

TEST(HelperProtocol, RecordsRequestByteForByte)
{
    cgSimpleParam param;
    param.kind = cgSimpleParam::Movie;
    param.thumbSize = 0x0102;
    param.thumbMaxBytes = 3;
    param.wantMetadata = true;
    param.videoThumbSize = 4;
    param.wantVideo = true;
    param.videoContactSheet = -2;
    param.pdfFullContent = true;
    param.analyzeImage = true;
    // In this record the numbers start with their lowest byte: 0x0102 is 02010000 and -2 is
    // FEFFFFFF. It always has 56 bytes, so the request contains it without a length. The length of
    // the path behind it starts with the highest byte again.
    const QByteArray record =
        bytes("02 00*15 02010000 03000000 01 00*3 04000000 01 00*7 FEFFFFFF 00*6 01 01 00*4");
    EXPECT_EQ(hex(param.encode()), hex(record));
    EXPECT_EQ(record.size(), cgSimpleParam::size);
    EXPECT_EQ(cgSimpleParam::decode(record), param);
    EXPECT_FALSE(cgSimpleParam::decode(record.chopped(1)));
    EXPECT_EQ(
        hex(encodeRecordsRequest(param, "/a")), hex(bytes("00000037") + record + bytes("00000002 2F61")));
}

// The byte fields repeat one digit each and differ in length, so a swapped field or size shows up
// in the encoded bytes.
static cgSimpleResult fullResult()
{
    cgSimpleResult result;
    result.compressedID3Tags = "33";
    result.compressedIPTCData = "4444";
    result.compressedEXIFData = "555";
    result.itemExtrasFDA.setText(ItemDetail::LensName, "f2");
    result.mediaInfo = {MediaType::Jpeg, 8, 0x00040003, 0x00480048, 0};
    result.colorLabelIndex = 3;
    result.visualThumbnail = "1";
    result.textContentData = "777777";
    result.extraDataDictionary = {{QString("content"), QString("x")}};
    return result;
}

TEST(HelperProtocol, RecordsReplyByteForByte)
{
    // A head of 160 bytes precedes 33 bytes of data. The data have another order than their sizes
    // in the head: thumbnail, IPTC, EXIF, more values, item extras, ID3 and text. The "more
    // values" are a CBOR map: A1 means one pair, 67 a text of 7 bytes and 61 a text of 1 byte,
    // which makes 11 bytes, or 0B.
    const QByteArray expected = bytes("00*8 02000000 00*4 " // ID3
                                      "00*8 04000000 00*4 " // IPTC
                                      "00*8 03000000" // EXIF
                                      " 0600000000000000 0600000000000000 00*8 06000000" // item extras
                                      " 03E9 0008 00040003 00480048 00000000" // media information
                                      " 0300 00*6"
                                      " 00*8 01000000 00*4" // thumbnail
                                      " 00*16"
                                      " 00*8 06000000 00*4" // text
                                      " 00*8 0B000000 00*4" // more values
                                      " 31 34343434 353535"
                                      " A1 67636F6E74656E74 6178"
                                      " 02000200 6632"
                                      " 3333 373737373737");
    const cgSimpleResult sent = fullResult();
    ASSERT_EQ(hex(sent.encode()), hex(expected));
    const auto got = cgSimpleResult::decode(expected);
    ASSERT_TRUE(got);
    EXPECT_EQ(hex(got->encode()), hex(expected));
    EXPECT_EQ(got->itemExtrasFDA.text(ItemDetail::LensName), "f2");
    EXPECT_EQ(got->extraDataDictionary.value(QString("content")).toString(), "x");
    EXPECT_EQ(got->colorLabelIndex, 3);
    EXPECT_EQ(cgSimpleResult().encode().size(), cgSimpleResult::headSize);
}

TEST(HelperProtocol, RecordsWithWrongSizesAreRefused)
{
    // The sizes in the head must add up to exactly the data that follow, so one byte less and one
    // byte more are both refused. The first 100 bytes do not even hold the whole head.
    const QByteArray sound = fullResult().encode();
    EXPECT_FALSE(cgSimpleResult::decode(sound.chopped(1)));
    EXPECT_FALSE(cgSimpleResult::decode(sound + 'x'));
    EXPECT_FALSE(cgSimpleResult::decode(sound.first(100)));
    QByteArray longer = sound;
    // The length takes the bytes 104 to 107, lowest first. Changing the highest one turns 1 into
    // 0xFF000001, which is negative as a signed number and far beyond the data as an unsigned one.
    longer[107] = char(0xFF); // the length of the thumbnail
    EXPECT_FALSE(cgSimpleResult::decode(longer));
}

TEST(HelperProtocol, SurvivesDamagedBytes)
{
    const QByteArray result = fullResult().encode(), param = cgSimpleParam().encode();
    const QByteArray head = HelperReplyHead().encode();
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        // Damaged bytes may still decode, for instance if only a letter within a text has changed.
        // Reading the item extras must then stay within their data, and the thumbnail cannot be
        // longer than the whole undamaged message.
        if (const auto read = cgSimpleResult::decode(fuzzer.damaged(result))) {
            read->itemExtrasFDA.text(ItemDetail::LensName);
            EXPECT_LE(read->visualThumbnail.size(), result.size());
        }
        cgSimpleParam::decode(fuzzer.damaged(param));
        HelperReplyHead::decode(fuzzer.damaged(head));
    }
}
