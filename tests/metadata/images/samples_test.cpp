/*
 * Runs the photo reader over a folder of real files and compares its results with the tags that
 * ExifTool reports for the same file. For each file, a Compared holds these tags and counts the
 * comparisons, while compareSize, compareExif and compareIptc pass it pairs of tag names and
 * catalogued values. Values that one side lacks are skipped, so the test finally demands a minimum
 * number of comparisons. Without a folder it is skipped.
 */
#include "catalog/exifrecord.h"
#include "catalog/filekinds.h"
#include "catalog/iptcrecord.h"
#include "core/conversions.h"
#include "metadata/exiftool.h"
#include "metadata/images/photostage.h"

#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>

// Real files of many cameras and programs, where the environment names a folder of them. What the external
// metadata tool says of each must be what is catalogued.
namespace {
struct Compared {
    QString file;
    QJsonObject tool;
    int values = 0;

    // The first tag that exists wins, so the order of the names matters. If there is none, the
    // result is null, which reads as 0 or as an empty text.
    QJsonValue value(std::initializer_list<const char *> tags) const
    {
        for (const char *tag : tags) {
            if (tool.contains(QLatin1String(tag)))
                return tool[QLatin1String(tag)];
        }
        return {};
    }
    // What several groups tell differently must be as one of them has it: XMP gives way to an IPTC block that
    // some other program has changed since.
    void text(std::initializer_list<const char *> tags, const QString &ours)
    {
        std::vector<std::string> theirs;
        for (const char *tag : tags) {
            const QVariant value = tool[QLatin1String(tag)].toVariant();
            // A tag with several values, such as the keywords, arrives as a list and is joined by
            // a carriage return, as the catalog does it. A single text is a list of one.
            const QString text = value.toStringList().join('\r').trimmed();
            // For binary data the tool reports a placeholder that starts this way, not the value.
            if (!text.isEmpty() && !text.startsWith("(Binary"))
                theirs.push_back(text.toStdString());
        }
        if (theirs.empty() || ours.isEmpty())
            return;
        EXPECT_THAT(theirs, testing::Contains(ours.toStdString()))
            << qPrintable(file) << ": " << *tags.begin();
        // Failed comparisons count too, because EXPECT_THAT lets the function go on.
        ++values;
    }
    void number(std::initializer_list<const char *> tags, double ours, double tolerance)
    {
        const QJsonValue theirs = value(tags);
        // A 0 on either side is taken as no value.
        if (!theirs.isDouble() || theirs.toDouble() == 0 || ours == 0)
            return;
        EXPECT_NEAR(ours, theirs.toDouble(), tolerance) << qPrintable(file) << ": " << *tags.begin();
        ++values;
    }
};

void compareExif(Compared &compared, const exifDataRecord &exif)
{
    compared.text({"IFD0:ImageDescription"}, exif.exifStrings[ExifText::ImageDescription]);
    compared.text({"IFD0:Make"}, exif.exifStrings[ExifText::CameraMake]);
    compared.text({"IFD0:Model"}, exif.exifStrings[ExifText::CameraModel]);
    compared.text({"IFD0:Software"}, exif.exifStrings[ExifText::Software]);
    compared.text({"IFD0:Artist"}, exif.exifStrings[ExifText::Artist]);
    compared.text({"IFD0:Copyright"}, exif.exifStrings[ExifText::Copyright]);
    compared.text({"ExifIFD:UserComment"}, exif.exifStrings[ExifText::UserComment]);
    compared.number({"ExifIFD:ISO"}, exif.exifISOSpeedRating, 0);
    compared.number({"ExifIFD:FNumber"}, convRationalToFloat(exif.exifFNumber), 0.051);
    // The record has whole millimeters, so a deviation of less than one is accepted.
    compared.number({"ExifIFD:FocalLength"}, exif.exifFocalLength, 0.999);
    const double time = compared.value({"ExifIFD:ExposureTime"}).toDouble();
    // Short times are kept as one over a whole number. Rounding that number by a half changes the
    // time by about half its square: for 1/125 that is 0.008 * 0.008 / 2 = 0.000032 seconds.
    // Longer times may differ by almost a second.
    compared.number({"ExifIFD:ExposureTime"}, convRationalToFloat(exif.exifExposureTime),
        time > 1 ? 0.999 : time / 2 * time + 1e-9);
    const QString date = compared.value({"ExifIFD:DateTimeOriginal"}).toString();
    // This leaves out missing dates and those that consist of zeros.
    if (date.startsWith('1') || date.startsWith('2')) {
        // The first 16 characters reach up to the minutes, since the record is not expected to
        // have the seconds.
        EXPECT_EQ(convTMTimeToNSDate(exif.exifDateTime).toString("yyyy:MM:dd HH:mm").toStdString(),
            date.left(16).toStdString())
            << qPrintable(compared.file);
    }
    if (const auto position = exifGetGPSValues(exif.encode())) {
        compared.number({"Composite:GPSLatitude"}, position->latitude, 1e-4);
        compared.number({"Composite:GPSLongitude"}, position->longitude, 1e-4);
        compared.number({"Composite:GPSAltitude"}, position->altitude, 0.1);
    }
}

void compareIptc(Compared &compared, const iptcFullData &iptc)
{
    compared.text({"XMP-dc:Description", "IPTC:Caption-Abstract"}, iptc.texts[IptcText::Caption]);
    compared.text({"XMP-photoshop:City", "IPTC:City"}, iptc.texts[IptcText::City]);
    compared.text(
        {"XMP-photoshop:Country", "IPTC:Country-PrimaryLocationName"}, iptc.texts[IptcText::Country]);
    compared.text({"XMP-photoshop:Headline", "IPTC:Headline"}, iptc.texts[IptcText::Headline]);
    compared.text({"XMP-dc:Title", "IPTC:ObjectName"}, iptc.texts[IptcText::ObjectName]);
    compared.text({"XMP-dc:Subject", "IPTC:Keywords"}, iptc.texts[IptcText::Keywords]);
}

// The raw decoder leaves out a border, and sensors that stand on a corner have no size of their own.
void compareSize(const Compared &compared, const tmMediaInfo &info)
{
    constexpr double border = 0.04;
    const QStringList sides = compared.value({"Composite:ImageSize"}).toString().split(' ');
    if (sides.size() != 2 || compared.file.endsWith(".raf") || compared.file.endsWith(".jxl"))
        return;
    // For raw photos each side may differ by 4 percent, which is 240 pixels of 6000. Other files
    // must match exactly.
    const double tolerance = miIsRAWSuffix(compared.file) ? border : 0;
    EXPECT_NEAR(miGetWidth(info), sides[0].toInt(), sides[0].toInt() * tolerance)
        << qPrintable(compared.file);
    EXPECT_NEAR(miGetHeight(info), sides[1].toInt(), sides[1].toInt() * tolerance)
        << qPrintable(compared.file);
}
}

TEST(Samples, AreReadAsTheMetadataToolReadsThem)
{
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    // An empty path would make QDir use the current folder, which exists, so the variable itself
    // has to be checked too.
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    int values = 0;
    const QTemporaryDir alone; // in their folder, some would be taken for sidecars of others
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files)) {
        cgSimpleParam param;
        param.kind = cgSimpleParam::Photo;
        param.thumbSize = 128;
        cgSimpleResult found;
        const QString path = alone.filePath(file.fileName());
        ASSERT_TRUE(QFile::copy(file.absoluteFilePath(), path));
        // Files that the reader refuses or that have no suffix of a photo are passed over. The
        // copy must be removed here as well, or it would lie beside the next file.
        if (trThumbGetPhotoThumbAndMetaData(path, param, &found) != 0 || !fteIsPhotoSuffix(path)) {
            QFile::remove(path);
            continue;
        }
        Compared compared{file.fileName(), ExifTool::singleton().tags(path)};
        compareSize(compared, found.mediaInfo);
        if (const auto exif = exifDataRecord::decode(found.compressedEXIFData))
            compareExif(compared, *exif);
        if (const auto iptc = iptcFullData::decode(found.compressedIPTCData))
            compareIptc(compared, *iptc);
        values += compared.values;
        QFile::remove(path);
    }
    // Without this, a folder in which nothing could be read or compared would pass.
    EXPECT_GT(values, 150);
}
