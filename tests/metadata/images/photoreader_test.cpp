/*
 * Checks what trThumbGetPhotoThumbAndMetaData finds in a photo: the thumbnail, the media info and
 * the EXIF and IPTC records. A test makes a small picture, writes it into the temporary folder of
 * the fixture, adds metadata and passes the path to readPhoto, which runs the reader and decodes
 * the two compressed records. The expectations look at those records and at the undecoded result.
 * Metadata has to follow the picture, since writing the picture replaces the file.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/bytes.h"
#include "metadata/images/photostage.h"
#include "support/pictures.h"

#include <QTemporaryDir>

namespace {
struct Photo {
    int result = 0;
    cgSimpleResult found;
    exifDataRecord exif;
    iptcFullData iptc;
};

// A record that cannot be decoded becomes a default one, so missing values show up as failed
// expectations, and a file that cannot be read can still be asked for its result. A size of 0 asks
// for no thumbnail, and mostBytes of 0 sets no limit on its bytes.
Photo readPhoto(const QString &path, quint32 size = 128, quint32 mostBytes = 0)
{
    cgSimpleParam param;
    param.kind = cgSimpleParam::Photo;
    param.thumbSize = size;
    param.thumbMaxBytes = mostBytes;
    Photo photo;
    photo.result = trThumbGetPhotoThumbAndMetaData(path, param, &photo.found);
    photo.exif = exifDataRecord::decode(photo.found.compressedEXIFData).value_or(exifDataRecord());
    photo.iptc = iptcFullData::decode(photo.found.compressedIPTCData).value_or(iptcFullData());
    return photo;
}

class PhotoReader : public testing::Test {
protected:
    // The tags go into the finished file. A second call with the same name writes the picture
    // anew, so the tags of one case do not reach the next.
    QString made(const QString &name, const QImage &image, const char *format, const QStringList &tags = {})
    {
        const QString path = m_folder.filePath(name);
        writeFile(path, savedAs(image, format));
        if (!tags.isEmpty())
            setTags(path, tags);
        return path;
    }

    // googletest constructs a new fixture for each test, so every test has a folder of its own and
    // can use a name such as a.jpg again.
    const QTemporaryDir m_folder;
};
}

TEST_F(PhotoReader, ReadsTheValuesOfTheCamera)
{
    const QString path = made("a.jpg", quarteredPicture(400, 300), "jpg",
        {"-Orientation=6", "-Make=Canon", "-Model=EOS 5D", "-Software=1.0", "-Artist=Anna Öst",
            "-ImageDescription=A boat", "-Copyright=2019", "-FNumber=2.8", "-ExposureTime=0.004", "-ISO=400",
            "-FocalLength=49.99", "-EXIF:Flash=1", "-ExposureCompensation=-0.5", "-LensModel=EF 50mm",
            "-UserComment=Grüße", "-ImageUniqueID=abcdef", "-DateTimeOriginal=2019:07:28 14:03:59",
            "-GPSLatitude=48.125", "-GPSLatitudeRef=N", "-GPSLongitude=11.5", "-GPSLongitudeRef=W",
            "-GPSAltitude=519", "-GPSAltitudeRef=0", "-GPSImgDirection=90", "-XResolution=300",
            "-YResolution=300", "-ResolutionUnit=2"});
    const Photo photo = readPhoto(path);
    ASSERT_EQ(photo.result, 0);
    // Two numbers are packed as pairs of 16 bits: the height above the width, 300 << 16 | 400 =
    // 19661200, and the two resolutions of 300. The size is that of the stored pixels, so
    // Orientation=6 does not swap its sides.
    EXPECT_EQ(photo.found.mediaInfo, (tmMediaInfo{0, 8, 300u << 16 | 400, 300u << 16 | 300, 0}));
    // The thumbnail, in contrast, is upright: 400 x 300 fits into 128 as 128 x 96, and the quarter
    // turn of Orientation=6 makes that 96 x 128.
    EXPECT_EQ(QImage::fromData(photo.found.visualThumbnail).size(), QSize(96, 128));

    const exifDataRecord &exif = photo.exif;
    const std::array<QString, ExifText::StoredTexts> texts = {
        "A boat", "Canon", "EOS 5D", "1.0", "Anna Öst", "2019", "Grüße", "abcdef"};
    EXPECT_EQ(exif.exifStrings, texts);
    EXPECT_EQ(exif.exifFNumber, makeRational(28, 10));
    EXPECT_EQ(exif.exifExposureTime, makeRational(1, 250));
    EXPECT_EQ(exif.exifISOSpeedRating, 400);
    // The record holds whole millimeters, and 49.99 is rounded to 50, not cut to 49.
    EXPECT_EQ(exif.exifFocalLength, 50u);
    EXPECT_TRUE(exif.exifFlash);
    // The file says 14:03:59, but the date in the EXIF record is expected without the seconds. The
    // capture date further down has them.
    EXPECT_EQ(exif.exifDateTime, makeTamblorFullDateTime(2019, 7, 28, 14, 3, 0));
    const auto position = exifGetGPSValues(photo.found.compressedEXIFData);
    ASSERT_TRUE(position);
    EXPECT_NEAR(position->latitude, 48.125, 1e-5);
    // The reference W makes the longitude negative. Latitudes with the reference S become negative
    // in the same way.
    EXPECT_NEAR(position->longitude, -11.5, 1e-5);
    EXPECT_NEAR(position->altitude, 519, 0.1);
    EXPECT_NEAR(position->azimuth, 90, 0.1);

    const ItemDetails &details = photo.found.itemExtrasFDA;
    EXPECT_EQ(details.text(ItemDetail::LensName), "EF 50mm");
    EXPECT_FLOAT_EQ(details.decimal(ItemDetail::ExposureBias), -0.5f);
    EXPECT_EQ(convTMLongDateTimeToNSDate(details.number(ItemDetail::CaptureDate)).time(), QTime(14, 3, 59));

    // Both places must lose their unit, or the other one could still supply it. EXIF writes 1 for
    // no unit and JFIF writes 0. The number 300 stays in the file, but without a unit it is no
    // resolution, so 0 is expected.
    setTags(path, {"-IFD0:ResolutionUnit=1", "-JFIF:ResolutionUnit=0"}); // none
    EXPECT_EQ(readPhoto(path).found.mediaInfo.tmmiValue1, 0u);
}

// Many cameras wrote it this way until 2007.
TEST_F(PhotoReader, FindsTheIsoSpeedInTheMakerNotes)
{
    const QString notes = m_folder.filePath("notes");
    // The length of 36 is given because the data contains zero bytes. Without it, QByteArray would
    // end at the first of them, right after the name.
    writeFile(
        notes, QByteArray("Nikon\0\2\x10\0\0II*\0\x08\0\0\0\1\0\2\0\3\0\2\0\0\0\0\0\xC8\0\0\0\0\0", 36));
    // With <= exiftool takes the value of a tag from the named file. No ISO tag is written, so the
    // speed can come from nowhere but the notes.
    const QString path = made(
        "a.jpg", quarteredPicture(8, 8), "jpg", {"-Make=NIKON CORPORATION", "-MakerNoteNikon<=" + notes});
    EXPECT_EQ(readPhoto(path, 0).exif.exifISOSpeedRating, 200);
}

// exiftool writes them in the old format, with one byte per letter.
TEST_F(PhotoReader, UsesTheDateOfTheLastEditOnlyIfThereIsNoOther)
{
    const QString edited = "-EXIF:ModifyDate=2021:01:02 03:04:05",
                  scanned = "-EXIF:CreateDate=2020:01:02 03:04:05",
                  inXmp = "-XMP-exif:DateTimeOriginal=2019:01:02 03:04:05";
    // Each case adds a date that takes precedence over those before it, and each date has a year
    // of its own, so a wrong choice shows in the year. From weakest to strongest: ModifyDate,
    // CreateDate, DateTimeOriginal in XMP, DateTimeOriginal in EXIF.
    const std::pair<QStringList, int> cases[] = {{{edited}, 2021}, {{edited, scanned}, 2020},
        {{edited, scanned, inXmp}, 2019},
        {{edited, scanned, inXmp, "-EXIF:DateTimeOriginal=2017:01:02 03:04:05"}, 2017}};
    for (const auto &[tags, year] : cases) {
        const Photo photo = readPhoto(made("a.jpg", quarteredPicture(8, 8), "jpg", tags), 0);
        const TMTime taken = makeTamblorFullDateTime(year, 1, 2, 3, 4, 5);
        EXPECT_EQ(photo.exif.exifDateTime, taken) << year;
        const TMLongDateTime exact = photo.found.itemExtrasFDA.number(ItemDetail::CaptureDate);
        // The exact capture date may be missing, which is 0, but if there is one it must not
        // contradict the date in the EXIF record.
        EXPECT_TRUE(exact == 0 || convLongDateTimeToTMTime(exact) == taken) << year;
    }
}

TEST_F(PhotoReader, ReadsEveryDateThatAnOldPhotoCanHave)
{
    // Counted in seconds from 1970, the first date is zero and the next four are negative, so
    // neither may be taken for a missing date. A year without month and day is shown as its
    // middle, July 1. A date of zeros counts as none, so the ModifyDate that is set below takes
    // its place.
    const std::pair<const char *, QDateTime> cases[] = {
        {"1970:01:01 00:00:00", civilDateTime(1970, 1, 1)},
        {"1960:01:01 00:00:00", civilDateTime(1960, 1, 1)},
        {"1904:01:01 00:00:00", civilDateTime(1904, 1, 1)},
        {"1899:05:17 12:30:05", civilDateTime(1899, 5, 17, 12, 30, 5)},
        {"1893:00:00 00:00:00", civilDateTime(1893, 7, 1)},
        {"0000:00:00 00:00:00", civilDateTime(2021, 3, 4, 5, 6, 7)},
    };
    for (const auto &[written, shown] : cases) {
        // The tag is a QString so that the date can be appended with +, which two plain character
        // pointers do not allow.
        for (const QString tag : {"-EXIF:DateTimeOriginal=", "-XMP-exif:DateTimeOriginal="}) {
            const QString path = made("a.jpg", quarteredPicture(8, 8), "jpg",
                {tag + written, "-EXIF:ModifyDate=2021:03:04 05:06:07"});
            const ItemDetails details = readPhoto(path, 0).found.itemExtrasFDA;
            EXPECT_EQ(convTMLongDateTimeToNSDate(details.number(ItemDetail::CaptureDate)), shown)
                << qPrintable(tag) << written;
        }
    }
}

TEST_F(PhotoReader, ReadsLargeNumeratorsOfPositions)
{
    const QString path = made("a.jpg", quarteredPicture(8, 8), "jpg",
        {"-GPSLatitude=48.5070833333", "-GPSLatitudeRef=N", "-GPSLongitude=11", "-GPSLongitudeRef=E"});
    QByteArray photo = contentOf(path);
    // EXIF stores each part of a position as two numbers of 32 bits. The order of the bytes must
    // be that of the file, or the assertion below finds nothing.
    const auto number = [](quint32 numerator, quint32 denominator) {
        return ByteWriter(ByteReader::BigEndian).u32(numerator).u32(denominator).result();
    };
    // 48.5070833333 degrees are 48 degrees, 30 minutes and 25.5 seconds, and 25.5 is stored as
    // 51/2. The bytes must occur once, so that the replacement changes nothing else.
    ASSERT_EQ(photo.count(number(51, 2)), 1); // the seconds
    // 2564660003 is more than 2147483647, the largest signed number of 32 bits, so a reader with
    // signed numbers would get a negative value. The replacement has 8 bytes like the original, so
    // no offset in the file moves.
    writeFile(path, photo.replace(number(51, 2), number(2564660003, 100000000)));
    const auto position = exifGetGPSValues(readPhoto(path, 0).found.compressedEXIFData);
    ASSERT_TRUE(position);
    // The new seconds move the latitude by 0.1466 / 3600, about 0.00004 degrees. That is far more
    // than the tolerance, so the old value would fail.
    EXPECT_NEAR(position->latitude, 48 + 30 / 60.0 + 25.6466 / 3600, 1e-6);
}

TEST_F(PhotoReader, ReadsExposuresThatOldCamerasWroteAsAPower)
{
    // ShutterSpeedValue holds the exponent of a power of two: 0.015625 seconds are 1/64, or 2 to
    // the power of -6, so 6 is stored. No ExposureTime is written that could be used instead.
    const QString path = made("a.jpg", quarteredPicture(8, 8), "jpg", {"-ShutterSpeedValue=0.015625"});
    EXPECT_EQ(readPhoto(path, 0).exif.exifExposureTime, makeRational(1, 64));
}

// Photos exported for the web often have no EXIF.
TEST_F(PhotoReader, ReadsTheValuesOfTheCameraEvenIfOnlyXmpHasThem)
{
    for (const char *format : {"jpg", "tif"}) {
        const Photo photo = readPhoto(
            made(QString("a.") + format, quarteredPicture(8, 8), format,
                {"-XMP-tiff:Make=Maker", "-XMP-tiff:Model=Model", "-XMP-exif:ISO=400",
                    "-XMP-exif:FNumber=5.6", "-XMP-exif:ExposureTime=0.008", "-XMP-exif:FocalLength=50",
                    "-XMP-exif:FlashFired=True", "-XMP-exif:ExposureCompensation=-0.5"}),
            0);
        // The string is made from the compressed EXIF record, so the XMP values must have been put
        // into it. The 0.008 seconds appear as 1/125.
        EXPECT_EQ(exifAllInfoString(photo.found.compressedEXIFData), "f5.6, 50mm, 1/125s, ISO400") << format;
        EXPECT_EQ(photo.exif.exifStrings[ExifText::CameraMake], "Maker") << format;
        EXPECT_EQ(photo.exif.exifStrings[ExifText::CameraModel], "Model") << format;
        EXPECT_TRUE(photo.exif.exifFlash) << format;
        EXPECT_FLOAT_EQ(photo.found.itemExtrasFDA.decimal(ItemDetail::ExposureBias), -0.5f) << format;
    }
}

// Exiv2 refuses a HEIC file because of its color profile, and skips EXIF added by exiftool.
TEST_F(PhotoReader, ReadsWithExifToolWhatExiv2Cannot)
{
    const QString refused = m_folder.filePath("refused.heic"),
                  completed = m_folder.filePath("completed.heic");
    const QImage image = quarteredPicture(64, 64);
    writeHeif(refused, image, heif_compression_HEVC, heif_orientation_normal, "damaged");
    writeHeif(completed, image, heif_compression_HEVC);
    // An empty value deletes a tag. After this, the call in the loop has to create the EXIF block
    // itself.
    setTags(completed, {"-EXIF:all="});
    for (const QString &path : {refused, completed}) {
        SCOPED_TRACE(qPrintable(path));
        setTags(path,
            {"-Model=Galaxy S24", "-ExposureTime=0.008", "-DateTimeOriginal=2024:07:08 09:10:11",
                "-GPSLatitude=33.5", "-GPSLatitudeRef=S", "-GPSLongitude=11.5", "-GPSLongitudeRef=E"});
        const Photo photo = readPhoto(path, 0);
        EXPECT_EQ(photo.exif.exifStrings[ExifText::CameraModel], "Galaxy S24");
        EXPECT_EQ(photo.exif.exifExposureTime, makeRational(1, 125));
        EXPECT_EQ(photo.exif.exifDateTime, makeTamblorFullDateTime(2024, 7, 8, 9, 10, 11));
        const auto position = exifGetGPSValues(photo.found.compressedEXIFData);
        // If there is no position, a default one is compared, and the loop goes on with the other
        // file.
        EXPECT_NEAR(position.value_or(ExifPosition()).latitude, -33.5, 1e-5);
    }
}

TEST_F(PhotoReader, ReadsTheTextsThatPeopleWrote)
{
    const QString path = made("a.jpg", quarteredPicture(40, 30), "jpg",
        {"-IPTC:Caption-Abstract=Ein “Café” am Rhein", "-IPTC:City=Köln", "-IPTC:Keywords=Brücke",
            "-IPTC:Keywords=Rhein", "-IPTC:By-line=Anna", "-IPTC:Urgency=3", "-IPTC:DateCreated=2019:07:28",
            "-IPTC:TimeCreated=14:03:59+02:00", "-ImageDescription=EIN “CAFÉ” AM RHEIN"});
    const Photo photo = readPhoto(path);
    EXPECT_EQ(photo.iptc.texts[IptcText::Caption], "Ein “Café” am Rhein");
    // The description differs from the caption in its case alone, É included, and such a
    // repetition is left out of the EXIF record.
    EXPECT_TRUE(photo.exif.exifStrings[ExifText::ImageDescription].isEmpty()) << "it has the same value";
    EXPECT_EQ(photo.iptc.texts[IptcText::City], "Köln");
    // The tag may occur several times. Its values are joined by a carriage return, in the order of
    // the file.
    EXPECT_EQ(photo.iptc.texts[IptcText::Keywords], "Brücke\rRhein");
    EXPECT_EQ(photo.iptc.texts[IptcText::Byline], "Anna");
    EXPECT_EQ(photo.iptc.urgency, 3);
    // The time is taken as it is written: +02:00 does not shift it, and the seconds are left out.
    EXPECT_EQ(photo.iptc.dateCreated, makeTamblorFullDateTime(2019, 7, 28, 14, 3, 0));

    const Photo withoutTime =
        readPhoto(made("b.jpg", quarteredPicture(8, 8), "jpg", {"-IPTC:DateCreated=2019:07:28"}));
    // Without a time, the date stands for midnight.
    EXPECT_EQ(withoutTime.iptc.dateCreated, makeTamblorFullDateTime(2019, 7, 28, 0, 0, 0));
}

TEST_F(PhotoReader, DistinguishesTheVariantsOfTiff)
{
    const QImage image = quarteredPicture(40, 30);
    struct {
        QImage::Format format;
        int variant;
    } cases[] = {
        {QImage::Format_Grayscale8, 3},
        {QImage::Format_RGB32, 8},
        {QImage::Format_RGBX64, 7},
        {QImage::Format_Mono, 1},
    };
    for (const auto &row : cases) {
        // The suffix is in capitals to show that its case does not matter for recognizing the
        // type.
        const Photo photo = readPhoto(made("a.TIF", image.convertToFormat(row.format), "tiff"));
        EXPECT_EQ(photo.found.mediaInfo.tmmiType, MediaType::Tiff);
        EXPECT_EQ(photo.found.mediaInfo.tmmiSortValue1, row.variant);
    }
}

TEST_F(PhotoReader, MakesThumbnailsOfTheRequestedDimensionsAndFileSize)
{
    const QString path = made("a.jpg", quarteredPicture(2000, 1500), "jpg");
    EXPECT_TRUE(readPhoto(path, 0).found.visualThumbnail.isNull());
    // A picture smaller than the requested size is not enlarged, so it keeps its width of 2000.
    EXPECT_EQ(QImage::fromData(readPhoto(path, 3000).found.visualThumbnail).width(), 2000);
    // The size without a limit is measured first. Half of it is then a limit that has to have an
    // effect, however well the picture compresses.
    const QByteArray free = readPhoto(path, 1000).found.visualThumbnail;
    const QByteArray small = readPhoto(path, 1000, quint32(free.size() / 2)).found.visualThumbnail;
    EXPECT_FALSE(small.isNull());
    EXPECT_LE(small.size(), free.size() / 2);
    // No picture fits into 10 bytes. The result is then no thumbnail, not one that exceeds the
    // limit.
    EXPECT_TRUE(readPhoto(path, 1000, 10).found.visualThumbnail.isNull());
}

TEST_F(PhotoReader, TransparentPicturesGetAWhiteBackground)
{
    QImage image(200, 100, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    const Photo photo = readPhoto(made("a.png", image, "png"));
    // Qt::transparent is black with an alpha of 0, so a thumbnail that just dropped the alpha
    // would be black here. Values slightly below 255 are accepted because compression may change
    // them.
    EXPECT_GT(qGray(QImage::fromData(photo.found.visualThumbnail).pixel(50, 30)), 250);
}

TEST_F(PhotoReader, ReadsThePhotosOfCameras)
{
    for (const std::string suffix : {"nef", "arw", "pef", "orf", "dng"}) {
        SCOPED_TRACE(suffix);
        const QString path = m_folder.filePath(QString::fromStdString("a." + suffix));
        writeRawPhoto(path, quarteredPicture(400, 300));
        const Photo photo = readPhoto(path);
        EXPECT_EQ(photo.result, 0);
        // The letters name the colors of the four quarters, from the top left to the bottom right.
        // They also show that the picture is neither turned nor mirrored.
        EXPECT_EQ(quarterColors(QImage::fromData(photo.found.visualThumbnail)), "rgbw");
        EXPECT_EQ(photo.exif.exifStrings[ExifText::CameraMake], "Maker");
        EXPECT_EQ(photo.exif.exifStrings[ExifText::CameraModel], "Model");
    }
}

TEST_F(PhotoReader, FailsForOtherFiles)
{
    writeFile(m_folder.filePath("a.jpg"), "text");
    // The suffix promises a photo, but the content decides. Failures are negative numbers, and 0
    // is success.
    EXPECT_LT(readPhoto(m_folder.filePath("a.jpg")).result, 0);
    EXPECT_LT(readPhoto(m_folder.filePath("missing.nef")).result, 0);
}
