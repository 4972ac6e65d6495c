/*
 * Checks the packed binary form of a photo's metadata and the conversions that fill it. One sample
 * record and its literal bytes anchor many of the tests: encoding must give exactly those bytes,
 * decoding must lead back to them, and texts are looked up by index directly in the packed form.
 * Other tests alter the sample or start from an empty record to reach limits, absent values and
 * damage. The tests of values at the end leave the record aside and check how rationals, dates and
 * coordinates are made from text and floating point.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/exifvalues.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

namespace {

exifDataRecord photo()
{
    exifDataRecord record;
    record.exifVersion = 0x30323331; // 0231
    record.exifFlash = true;
    record.exifDateTime = 0x01020304;
    // 51200 is 0xc800, above the signed 16-bit limit of 32767, so reading the field as signed
    // would show a negative speed.
    record.exifISOSpeedRating = 51200;
    record.exifExposureTime = makeRational(1, 250);
    record.exifFNumber = makeRational(80, 10);
    record.exifFocalLength = 50;
    exifSetPosition(record, 51.5, -0.125);
    record.exifGPSAltitude = makeRational(305, 10);
    record.exifGPSBelowTheSea = true;
    record.exifGPSAzimuth = 90;
    record.exifGPSTilt = 5;
    record.exifGPSDistance = 120;
    record.exifStrings = {"Ufer", "Maker", "Model 1", {}, "Zoë", {}, {}, "ID"};
    return record;
}

// Numbers are big-endian. 0x0078, or 120, is the size of the fixed part. The texts follow it
// without separators, so each is found by adding up the lengths before it; the eight lengths start
// at byte 88, after their count. Some values are scaled: 51.5 degrees become 510/10 and 300/10
// minutes, the azimuth 90 is kept as 0x2d, or 45, and the distance 120 as 0x0c, or 12. fromHex
// skips the spaces.
const QByteArray packedPhoto = QByteArray::fromHex("65786931 0016 0078 30323331 00000032 01 00 c800 01020304"
                                                   "0000000000000000 0001 00fa 0050 000a 0000000000000000"
                                                   "00000001 01fe 000a 012c 000a 0000 03e8 4e 00"
                                                   "0000 000a 0046 000a 7530 03e8 57 00 0131 000a 01 00"
                                                   "0008 0004 0005 0007 0000 0004 0000 0000 0002"
                                                   "00000000 2d05 000c 0000000000000000")
    + "UferMakerModel 1Zo\xC3\xABID";

// Turns a failure into its result code as digits, so that one table can expect texts and failures
// alike: "-1" for an absent text, "-13" for a record too short to be read.
std::string text(QByteArrayView packed, int index)
{
    QString text;
    const int result = exifGetText(packed, ExifText::Code(index), &text);
    return result == 0 ? text.toStdString() : std::to_string(result);
}
}

TEST(ExifRecord, RoundTripsByteForByte)
{
    EXPECT_EQ(photo().encode().toHex(' ').toStdString(), packedPhoto.toHex(' ').toStdString());
    const std::optional<exifDataRecord> read = exifDataRecord::decode(packedPhoto);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->encode(), packedPhoto);
    EXPECT_EQ(read->exifStrings[ExifText::Artist], QString::fromUtf8("Zoë"));
}

TEST(ExifRecord, IsEmptyWithoutValues)
{
    EXPECT_TRUE(exifDataRecord{}.encode().isNull());
    exifDataRecord record;
    record.exifGPSAltitude = makeRational(12, 1); // ignored without a position
    // The version keeps the record from being empty, so that there are bytes to decode and the
    // loss of the altitude can be seen.
    record.exifVersion = 1;
    EXPECT_EQ(exifDataRecord::decode(record.encode())->exifGPSAltitude, 0u);
}

TEST(ExifRecord, IfTextsAreTooLongTheLongestIsCut)
{
    exifDataRecord record;
    // Each of these characters takes two bytes in UTF-8, so the comment needs 80000. All texts
    // together get 65535; less the 5 bytes of "Model" this leaves 65530, or 32765 whole
    // characters.
    record.exifStrings[ExifText::UserComment] = QString(40000, QChar(0xE9));
    record.exifStrings[ExifText::CameraModel] = "Model";
    const QByteArray packed = record.encode();
    EXPECT_EQ(text(packed, ExifText::CameraModel), "Model");
    EXPECT_EQ(text(packed, ExifText::UserComment).size(), 65530u);
}

TEST(ExifRecord, Texts)
{
    const QString longDate = PMRStringMakeDateTimeString(convTamblorTime2MacTime(0x01020304), true, true);
    // The version's bytes 30 32 33 31 are the digits 0231 and show as 2.3.1. The altitude 305/10
    // gets its minus sign from the flag for below the sea, and 0.125 degrees are 7.5 minutes,
    // hence 7'30". Index 8 lies just past the eight stored texts.
    const struct {
        int index;
        std::string text;
    } cases[] = {
        {ExifText::CameraModel, "Model 1"},
        {ExifText::Software, "-1"},
        {8, "-1"},
        {ExifText::FNumber, "f8.0"},
        {ExifText::FNumberShort, "f8"},
        {ExifText::ExposureTime, "1 / 250 sec."},
        {ExifText::ExposureTimeShort, "1/250s"},
        {ExifText::FocalLength, "50 mm"},
        {ExifText::FocalLengthShort, "50mm"},
        {ExifText::IsoSpeed, "51200"},
        {ExifText::Version, "2.3.1"},
        {ExifText::CaptureDateLong, longDate.toStdString()},
        {ExifText::CaptureDateIso, convGetISODateStringFromTMTime(0x01020304).toStdString()},
        {ExifText::PositionDecimal, "51.500000 -0.125000"},
        {ExifText::Position, "N 51°30'0.000\", W 0°7'30.000\""},
        {ExifText::Altitude, "-30.5 m"},
        {ExifText::Azimuth, "90°"},
        {ExifText::Tilt, "5"},
        {ExifText::Distance, "120 m"},
        {ExifText::AzimuthNumber, "90"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(text(packedPhoto, c.index), c.text) << c.index;
    EXPECT_EQ(text({}, ExifText::FNumber), "-13");
    EXPECT_EQ(exifAllInfoString(packedPhoto), "f8, 50mm, 1/250s, ISO51200");
}

TEST(ExifRecord, ExposuresOfASecondAndMore)
{
    // Times below a second show as a fraction, longer ones as a quotient: 5/2 gives 2.5. A zero
    // denominator makes the text absent instead of being divided by.
    const struct {
        PackedRational exposure;
        const char *longText, *shortText;
    } cases[] = {
        {makeRational(2, 1), "2 sec.", "2s"},
        {makeRational(5, 2), "2.5 sec.", "2.5s"},
        {makeRational(1, 0), "-1", "-1"},
    };
    for (const auto &c : cases) {
        exifDataRecord record;
        record.exifVersion = 1;
        record.exifExposureTime = c.exposure;
        EXPECT_EQ(text(record.encode(), ExifText::ExposureTime), c.longText);
        EXPECT_EQ(text(record.encode(), ExifText::ExposureTimeShort), c.shortText);
    }
}

TEST(ExifRecord, APositionWithoutExifShowsOnlyThePosition)
{
    exifDataRecord record;
    // No version is set, so the record has a position but no camera data. The altitude's text is
    // then absent although its number can still be read, and the flash is absent instead of being
    // reported as off.
    exifSetPosition(record, 1, 2);
    record.exifGPSAltitude = makeRational(5, 1);
    const QByteArray packed = record.encode();
    EXPECT_EQ(text(packed, ExifText::PositionDecimal), "1.000000 2.000000");
    EXPECT_EQ(text(packed, ExifText::Altitude), "-1");
    EXPECT_EQ(text(packed, ExifText::Flash), "-1");
    EXPECT_EQ(exifGetAltitude(packed), 5);
}

TEST(ExifRecord, APositionOnTheEquatorIsKept)
{
    exifDataRecord record = photo();
    // A latitude of 0 is stored with nonzero denominators, such as 0/1000 for the seconds, which
    // tells it from a coordinate that was never set.
    exifSetPosition(record, 0, 9.5);
    const std::optional<ExifPosition> position = exifGetGPSValues(record.encode());
    ASSERT_TRUE(position);
    EXPECT_EQ(position->latitude, 0);
    EXPECT_EQ(position->longitude, 9.5);
    EXPECT_EQ(exifDataRecord::decode(record.encode())->exifGPSLattitude.seconds, makeRational(0, 1000));

    // Zero for both coordinates stands for no position, so this also takes away the one that
    // photo() had set.
    exifSetPosition(record, 0, 0);
    EXPECT_FALSE(exifGetGPSValues(record.encode()));
}

TEST(ExifRecord, WrongLengthsMakeTextsAbsent)
{
    // Each length takes two bytes. With 0xFF as its high byte, the model's length of 7 becomes
    // 0xFF07, or 65287, far past the end of the record.
    constexpr qsizetype modelLength = 88 + 2 * ExifText::CameraModel;
    QByteArray packed = packedPhoto;
    packed[modelLength] = char(0xFF);
    EXPECT_EQ(text(packed, ExifText::CameraMake), "Maker");
    EXPECT_EQ(text(packed, ExifText::CameraModel), "-1");
    // The ID's own bytes are intact, but its start is the sum of the lengths before it and can no
    // longer be found. The make comes earlier and the f-number sits in the fixed part, so both
    // survive.
    EXPECT_EQ(text(packed, ExifText::ImageId), "-1");
    EXPECT_EQ(text(packed, ExifText::FNumber), "f8.0");
    // 119 bytes are one less than the fixed part, so even a field lying wholly within them is
    // refused.
    EXPECT_EQ(text(packedPhoto.first(119), ExifText::FNumber), "-13");
}

TEST(ExifRecord, DamagedRecordsAreReadSafely)
{
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QByteArrayView bytes = fuzzer.damaged(packedPhoto);
        QString text;
        // The results are ignored: what counts is that no index, not even a negative one, leads
        // the reader outside the damaged bytes.
        for (int index = -1; index < 140; ++index)
            exifGetText(bytes, ExifText::Code(index), &text);
        if (const auto record = exifDataRecord::decode(bytes)) {
            const QByteArray again = record->encode();
            // The damaged bytes themselves need not come back, but once encoded, a further round
            // must change nothing. A null array means that no values were left, so it is compared
            // with itself instead of being decoded.
            EXPECT_EQ(again.isNull() ? again : exifDataRecord::decode(again)->encode(), again);
        }
    }
}

TEST(ExifValues, Rationals)
{
    const QVariantMap properties = {
        {"FNumber", 2.8}, {"Zero", 0}, {"MaxApertureValue", 4.0}, {"Time", 0.004}};
    // Both parts must fit 16 bits. Tenths are used while they fit: 8848.9 would need 88489/10,
    // above 65535, and is rounded to 8849/1. Exposure times are reduced, so 8/10 becomes 4/5. An
    // f-number of 0 falls back to MaxApertureValue. 0/0 stands for no value, which is also the
    // outcome for "f8" and "123m", having no decimals.
    const struct {
        PackedRational value;
        int numerator, denominator;
    } cases[] = {
        {exifConvGetFStop(properties, "FNumber"), 28, 10},
        {exifConvGetFStop(properties, "Zero"), 40, 10},
        {exifConvGetExposureTime(properties, "Time"), 1, 250},
        {exifConvGetExposureTimeFromFloat(0), 0, 0},
        {exifConvGetExposureTimeFromFloat(0.3), 3, 10},
        {exifConvGetExposureTimeFromFloat(1 / 3.0), 1, 3},
        {exifConvGetExposureTimeFromFloat(10 / 13.0), 4, 5},
        {exifConvGetExposureTimeFromFloat(1), 1, 1},
        {exifConvGetExposureTimeFromFloat(1.3), 13, 10},
        {exifConvGetExposureTimeFromFloat(2.5), 5, 2},
        {exifConvGetExposureTimeFromFloat(30), 30, 1},
        {exifConvGetExposureTimeFromFloat(7200.5), 7201, 1},
        {exifConvGetExposureTimeFromString("8/10"), 4, 5},
        {exifConvGetExposureTimeFromString("1/250"), 1, 250},
        {exifConvGetExposureTimeFromString("10/2500"), 1, 250},
        {exifConvGetExposureTimeFromString("30/1"), 30, 1},
        {exifConvGetExposureTimeFromString("250"), 0, 0},
        {exifConvGetExposureTimeFromString("1/0"), 0, 0},
        {exifConvGetApertureFromString("f2.8"), 28, 10},
        {exifConvGetApertureFromString("F1,25"), 13, 10},
        {exifConvGetApertureFromString("f8"), 0, 0},
        {exifConvGetGPSAltitudeFromString("123,4m").value_or(0), 1234, 10},
        {exifConvGetGPSAltitudeFromString("8848,9m").value_or(0), 8849, 1},
        {exifConvGetGPSAltitudeFromString("123m").value_or(0), 0, 0},
        {exifSetRationalFromInt(100), 1000, 10},
        {exifSetRationalFromInt(8000), 8000, 1},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.value, makeRational(quint16(c.numerator), quint16(c.denominator))) << c.numerator;
}

TEST(ExifValues, Dates)
{
    // A missing or zero month and day become 1 July, the middle of the year, while an unusable
    // date gives 0.
    const struct {
        const char *text;
        TMTime date;
    } cases[] = {
        {"2019:07:28 14:03:59", makeTamblorFullDateTime(2019, 7, 28, 14, 3, 59)},
        {"2019-07-28T14:03", makeTamblorFullDateTime(2019, 7, 28, 14, 3, 0)},
        {"1998", makeTamblorFullDateTime(1998, 7, 1, 0, 0, 0)},
        {"2015:00:00 00:00:00", makeTamblorFullDateTime(2015, 7, 1, 0, 0, 0)},
        {"1899:05:17 12:30:00", 0},
        {"0000:00:00 00:00:00", 0},
        {"", 0},
    };
    for (const auto &c : cases)
        EXPECT_EQ(exifParseDate(c.text), c.date) << c.text;

    // Unlike exifParseDate, this function keeps a date in 1899.
    EXPECT_EQ(exifDateOfText("1899:05:17 12:30:00"), civilDateTime(1899, 5, 17, 12, 30));

    // From the low end, 0x07E3 is 2019, followed by one byte each for month 7, day 0x1C (28), hour
    // 0x0E (14), minute 3 and second 0x3B (59). A date alone leaves the time bytes zero.
    EXPECT_EQ(exifParseLongDateAndTime("2019:07:28 14:03:59"), 0x003B030E1C0707E3u);
    EXPECT_EQ(exifParseLongDateAndTime("28.7.2019"), 0x000000001C0707E3u);
    EXPECT_EQ(exifParseLongDateAndTime(""), 0u);
}

TEST(ExifValues, Coordinates)
{
    const ExifCoordinate west = exifConvGetGPSDataFromString(QString::fromUtf8("W 008° 15' 30.50"));
    EXPECT_EQ(west.seconds, makeRational(3050, 100));
    EXPECT_NEAR(exifConvertCoordinatesToFloat(west), -(8 + 15 / 60. + 30.5 / 3600), 1e-9);
    // Degrees without minutes give the all-zero coordinate that means no value. A true 0 has
    // nonzero denominators and must not be mistaken for it.
    EXPECT_TRUE(exifCoordinatesAreZero(exifConvGetGPSDataFromString("W 8")));
    EXPECT_FALSE(exifCoordinatesAreZero(exifConvertDoubleToCoordinates(0)));
}
