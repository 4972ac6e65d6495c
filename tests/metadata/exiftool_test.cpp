#include "metadata/tags/exiftool.h"
#include "metadata/xmp/exiftoolreading.h"

#include "core/files/fileengine.h"
#include "platform/childprocess.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

namespace {
class ExifToolTest : public testing::Test {
protected:
    // A picture whose description is its own name.
    QString picture(const QString &name, const QString &description)
    {
        const QString path = m_folder.filePath(name);
        QImage image(8, 6, QImage::Format_RGB32);
        image.fill(Qt::red);
        EXPECT_TRUE(image.save(path, "jpg"));
        const auto written = platform::runChild(
            "exiftool", {"-overwrite_original", "-IFD0:ImageDescription=" + description, path}, 60'000);
        EXPECT_EQ(written.exitCode, 0) << written.errors.constData();
        return path;
    }
    static QString descriptionOf(const QString &path)
    {
        return ExifTool::singleton().value(path, "IFD0:ImageDescription");
    }

    QTemporaryDir m_folder;
};
}

TEST_F(ExifToolTest, AnswersEveryThreadWithItsOwnFile)
{
    QStringList paths;
    for (int i = 0; i < 4; ++i)
        paths.append(picture(QString("%1.jpg").arg(i), QString("picture %1").arg(i)));
    std::vector<std::thread> threads;
    std::atomic<int> right = 0;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&, i] {
            for (int round = 0; round < 5; ++round)
                right += descriptionOf(paths[i]) == QString("picture %1").arg(i);
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(right, 20);
}

TEST_F(ExifToolTest, NamesAreNeverArguments)
{
    const QString sound = picture("sound.jpg", "sound");
    // What such a name says would delete the description of the other picture.
    const QString hostile = "line\n-IFD0:ImageDescription=\n-overwrite_original\nsound.jpg\n-execute1\n.jpg";
    for (const QString &name :
        {hostile, QString("cr\r.jpg"), QString("end.jpg\r"), QString("-delete_original"),
            QString("#comment.jpg"), QString(" blank.jpg"), QString("touch made|"), QString("ä&;$(x).jpg")}) {
        const QString path = m_folder.filePath(name);
        ASSERT_TRUE(QFile::copy(sound, path));
        EXPECT_EQ(descriptionOf(path), "sound") << qPrintable(name);
    }
    const QString home = QDir::currentPath();
    QDir::setCurrent(m_folder.path());
    EXPECT_EQ(descriptionOf("-delete_original"), "sound");
    EXPECT_FALSE(QFile::exists("made"));
    QDir::setCurrent(home);
    EXPECT_EQ(descriptionOf(sound), "sound");
}

// Answers with the file's path, and too late for a file that is named slow.
TEST_F(ExifToolTest, ALateAnswerIsNeverTakenForTheNextOne)
{
    const QString tool = m_folder.filePath("tool");
    ASSERT_EQ(feSaveFile(tool, R"(#!/bin/sh
while read -r line; do
    case "$line" in
    /*) path=$line ;;
    *:*) mark=${line%%:*} ;;
    -execute*)
        case "$path" in *slow) sleep 4 ;; esac
        printf '%s%s:0\n{ready%s}\n' "$path" "$mark" "${line#-execute}" ;;
    esac
done
)"),
        0);
    ASSERT_TRUE(QFile::setPermissions(tool, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    const QString slow = m_folder.filePath("slow"), quick = m_folder.filePath("quick");
    ASSERT_EQ(feCreateFile(slow), 0);
    ASSERT_EQ(feCreateFile(quick), 0);
    ExifTool impatient(tool, 1500);
    EXPECT_EQ(impatient.ask({"-b"}, quick).output, quick.toUtf8());
    EXPECT_EQ(impatient.ask({"-b"}, slow).status, -1);
    EXPECT_EQ(impatient.ask({"-b"}, quick).output, quick.toUtf8());
}

TEST_F(ExifToolTest, TellsTagsStatusAndWhatIsMissing)
{
    const QString path = picture("a.jpg", "text");
    ExifTool &tool = ExifTool::singleton();
    const QJsonObject tags = tool.tags(path);
    EXPECT_EQ(tags["File:ImageWidth"].toInt(), 8);
    EXPECT_EQ(tags["IFD0:ImageDescription"].toString(), "text");
    EXPECT_TRUE(tool.value(path, "PreviewImage").isNull());
    EXPECT_TRUE(tool.tags(m_folder.filePath("missing")).isEmpty());
    EXPECT_TRUE(tool.tags(m_folder.path()).isEmpty()) << "never a whole folder";

    EXPECT_EQ(tool.ask({"-json"}, path).status, 0);
    const QString empty = m_folder.filePath("empty.jpg");
    ASSERT_EQ(feCreateFile(empty), 0);
    EXPECT_EQ(tool.ask({"-json"}, empty).status, 1);
}

TEST_F(ExifToolTest, FillsTheRecordsOfFilesThatOnlyItReads)
{
    const QString path = picture("a.jpg", "text");
    const QString preview = picture("preview.jpg", "small");
    const auto written = platform::runChild("exiftool",
        {"-overwrite_original", "-Make=Maker", "-LensModel=50mm", "-ISO=400", "-FNumber=2.8",
            "-ExposureTime=1/250", "-FocalLength=50", "-DateTimeOriginal=2021:06:01 10:20:30",
            "-SubSecTimeOriginal=07", "-GPSLatitude=-33.5", "-GPSLatitudeRef=S", "-GPSLongitude=151.25",
            "-GPSLongitudeRef=E", "-XMP-dc:Title=Title", "-XMP-dc:Subject=a", "-XMP-dc:Subject=b",
            "-XMP-xmp:Rating=4", "-ThumbnailImage<=" + preview, path},
        60'000);
    ASSERT_EQ(written.exitCode, 0) << written.errors.constData();

    exifDataRecord exif;
    iptcFullData iptc;
    tmMediaInfo info;
    ItemDetails details;
    const QByteArray picture = processEXIFToolMetadataForFile(path, &exif, &iptc, &info, &details);
    EXPECT_EQ(QImage::fromData(picture).size(), QSize(8, 6));
    EXPECT_EQ(info.tmmiSortValue2, 8u << 16 | 6);
    EXPECT_EQ(exif.exifStrings[ExifText::CameraMake], "Maker");
    EXPECT_EQ(exif.exifLensNameTemp, "50mm");
    EXPECT_EQ(exif.exifISOSpeedRating, 400);
    EXPECT_EQ(exif.exifExposureTime, makeRational(1, 250));
    EXPECT_NEAR(convRationalToFloat(exif.exifFNumber), 2.8, 0.001);
    const auto position = exifGetGPSValues(exif.encode());
    ASSERT_TRUE(position);
    EXPECT_NEAR(position->latitude, -33.5, 1e-4);
    EXPECT_NEAR(position->longitude, 151.25, 1e-4);
    EXPECT_EQ(iptc.texts[IptcText::ObjectName], "Title");
    EXPECT_EQ(iptc.texts[IptcText::Keywords], "a\rb");
    EXPECT_EQ(iptc.rating, 4);

    EXPECT_EQ(exifToolGetCaptureDateMilliseconds(path), 7);
    EXPECT_TRUE(getEXIFToolMetaDataForFile(path).contains("<IFD0:Make>Maker</IFD0:Make>"));
    EXPECT_TRUE(exifToolCanWrite("a.JPG") && exifToolCanWrite("a.mov"));
    EXPECT_FALSE(exifToolCanWrite("a.3fr") || exifToolCanWrite("a.afphoto") || exifToolCanWrite("a.txt"));
}
