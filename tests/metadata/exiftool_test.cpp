/*
 * Runs the real exiftool, and a shell script that stands in for it, and compares the answers with
 * tags the tests have written themselves. The fixture fills a temporary folder by starting
 * exiftool directly, so the content of the pictures does not depend on the code under test.
 * Several tests share ExifTool::singleton(), while the tests about late and busy processes make
 * their own ExifTool with the script, whose answers tell which process handled which file. The
 * last two tests check how answers become the program's tag maps and records.
 */
#include "metadata/tags/exiftool.h"
#include "metadata/tags/tooltags.h"
#include "metadata/xmp/exiftoolreading.h"

#include "core/files/bundledfile.h"
#include "core/files/fileengine.h"
#include "platform/system/childprocess.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

namespace {
class ExifToolTest : public testing::Test {
protected:
    // Makes a picture with its own name as the description.
    QString picture(const QString &name, const QString &description)
    {
        const QString path = m_folder.filePath(name);
        QImage image(8, 6, QImage::Format_RGB32);
        image.fill(Qt::red);
        EXPECT_TRUE(image.save(path, "jpg"));
        // This argument keeps exiftool from leaving a second file with _original after its name in
        // the folder. An empty description makes the tag's argument end with "=", which removes
        // the tag.
        const auto written = platform::runChild(
            "exiftool", {"-overwrite_original", "-IFD0:ImageDescription=" + description, path}, 60'000);
        EXPECT_EQ(written.exitCode, 0) << written.errors.constData();
        return path;
    }
    static QString descriptionOf(const QString &path)
    {
        return ExifTool::singleton().value(path, "IFD0:ImageDescription");
    }

    // GoogleTest builds a new fixture for each test, so every test starts with an empty folder of
    // its own and names such as a.jpg can be used again. The folder is deleted with the fixture.
    QTemporaryDir m_folder;
};
}

// All four threads ask the same ExifTool at once, each five times for its own file. An answer that
// went to the wrong thread would leave the count below 4 * 5 = 20.
TEST_F(ExifToolTest, EveryThreadGetsTheAnswerForItsOwnFile)
{
    QStringList paths;
    for (int i = 0; i < 4; ++i)
        paths.append(picture(QString("%1.jpg").arg(i), QString("picture %1").arg(i)));
    std::vector<std::thread> threads;
    std::atomic<int> right = 0;
    for (int i = 0; i < 4; ++i) {
        // The number i is captured by value because the loop changes it while the threads run. The
        // paths and the counter are captured by reference and outlive the threads, which are
        // joined before the check.
        threads.emplace_back([&, i] {
            for (int round = 0; round < 5; ++round)
                right += descriptionOf(paths[i]) == QString("picture %1").arg(i);
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(right, 20);
}

// The names contain what has a meaning in exiftool's argument files, in Perl or in a shell: line
// ends, a dash, a # or a blank at the start, a pipe at the end. Each file is a copy of sound.jpg,
// so the right answer is the same for every name.
TEST_F(ExifToolTest, NamesAreNeverUsedAsArguments)
{
    const QString sound = picture("sound.jpg", "sound");
    // As an argument, such a name would delete the other picture's description.
    const QString hostile = "line\n-IFD0:ImageDescription=\n-overwrite_original\nsound.jpg\n-execute1\n.jpg";
    for (const QString &name :
        {hostile, QString("cr\r.jpg"), QString("end.jpg\r"), QString("-delete_original"),
            QString("#comment.jpg"), QString(" blank.jpg"), QString("touch made|"), QString("ä&;$(x).jpg")}) {
        const QString path = m_folder.filePath(name);
        ASSERT_TRUE(QFile::copy(sound, path));
        EXPECT_EQ(descriptionOf(path), "sound") << qPrintable(name);
    }
    const QString home = QDir::currentPath();
    // In the loop, the folder's path precedes each name; only a relative name has the dash as its
    // very first character. The current directory belongs to the whole process, so it is set back
    // below. The checks in between use EXPECT, which does not leave the test early.
    QDir::setCurrent(m_folder.path());
    EXPECT_EQ(descriptionOf("-delete_original"), "sound");
    EXPECT_FALSE(QFile::exists("made"));
    QDir::setCurrent(home);
    EXPECT_EQ(descriptionOf(sound), "sound");
}

// Behaves like exiftool: its answer says which process handled which file. It is late for a file named
// "slow".
static QString standInTool(const QTemporaryDir &folder)
{
    const QString tool = folder.filePath("tool");
    // The script remembers the last line that starts with a slash as the path, and of other lines
    // with a colon the part before it as the mark. An -execute line makes it answer: with process
    // 12, the path /f, the mark m and -execute7, it prints "12 /fm:0" and then "{ready7}", and
    // writes the mark to the error output as well.
    EXPECT_EQ(feSaveFile(tool, R"(#!/bin/sh
while read -r line; do
    case "$line" in
    /*) path=$line ;;
    *:*) mark=${line%%:*} ;;
    -execute*)
        case "$path" in *slow) sleep 4 ;; esac
        case "$path" in *waits) sleep 0.5 ;; esac
        echo "$mark" >&2
        printf '%s %s%s:0\n{ready%s}\n' $$ "$path" "$mark" "${line#-execute}" ;;
    esac
done
)"),
        0);
    // The script is started by its path, so its owner needs the right to execute it.
    EXPECT_TRUE(QFile::setPermissions(tool, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    return tool;
}

TEST_F(ExifToolTest, ALateAnswerIsNeverUsedForTheNextFile)
{
    const QString slow = m_folder.filePath("slow"), quick = m_folder.filePath("quick");
    ASSERT_EQ(feCreateFile(slow), 0);
    ASSERT_EQ(feCreateFile(quick), 0);
    // The limit of 1500 milliseconds is well below the 4 seconds the script sleeps for "slow", so
    // that question ends with -1 while its answer is still to come. If the next question simply
    // read on, it would get the path of the slow file.
    ExifTool impatient(standInTool(m_folder), 1500);
    // The output starts with a process number that the test cannot know, so only its end is
    // compared. That it ends with the path also shows that the mark, the status and the ready line
    // have been cut off.
    EXPECT_TRUE(impatient.ask({"-b"}, quick).output.endsWith(' ' + quick.toUtf8()));
    EXPECT_EQ(impatient.ask({"-b"}, slow).status, -1);
    EXPECT_TRUE(impatient.ask({"-b"}, quick).output.endsWith(' ' + quick.toUtf8()));
}

TEST_F(ExifToolTest, StartsAnotherProcessOnlyIfAllAreBusy)
{
    if (std::thread::hardware_concurrency() < 2)
        GTEST_SKIP() << "a single core answers one question at a time";
    const QString waits = m_folder.filePath("waits");
    ASSERT_EQ(feCreateFile(waits), 0);
    ExifTool tool(standInTool(m_folder), 10'000);
    // The process number in the output tells the processes apart. Two questions in a row must get
    // identical answers, which means one process. The two questions after that take half a second
    // each and overlap, so their answers must differ, and one of them must still come from the
    // first process.
    const QByteArray first = tool.ask({"-b"}, waits).output;
    EXPECT_EQ(tool.ask({"-b"}, waits).output, first);
    // Each thread writes only its own element, so no lock is needed, and both are read only after
    // join().
    QByteArray together[2];
    std::thread other([&] { together[1] = tool.ask({"-b"}, waits).output; });
    together[0] = tool.ask({"-b"}, waits).output;
    other.join();
    EXPECT_NE(together[0], together[1]);
    EXPECT_TRUE(together[0] == first || together[1] == first);
}

// If the program is killed, its tools notice only that their pipes are closed.
TEST_F(ExifToolTest, EndsWithTheProgram)
{
    using platform::ChildProcess;
    // Started without ExifTool, so that the test itself holds the pipe and can close it the way
    // the system does when a program dies.
    const auto tool = ChildProcess::start("exiftool",
        {"-config", bundledFilePath("exiftool.config"), "-stay_open", "True", "-@", "-"},
        ChildProcess::Input | ChildProcess::Output);
    ASSERT_TRUE(tool);
    ASSERT_EQ(tool->write("-ver\n-execute\n", 10'000), 0);
    char answer[5];
    qsizetype size = 0;
    // Waiting for the version proves that the tool has started and is working through its input.
    // Without that, running() could be true merely because the process is still loading.
    ASSERT_EQ(tool->read(answer, sizeof answer, &size, 60'000), 0);
    EXPECT_TRUE(tool->running());
    tool->closeInput();
    // The tool is not told to stop with another -stay_open; the end of its input alone must make
    // it leave with 0.
    EXPECT_EQ(tool->wait(30'000), 0);
}

// Exiftool replaces %f in a name given to -TagsFromFile, and -E turns entities back into
// characters. So the source has %f in its name, and the value has blanks at both ends, line ends
// and characters beyond ASCII.
TEST_F(ExifToolTest, WritesValuesAndNamesUnchanged)
{
    const QString path = picture("50%f.jpg", "text");
    const QString copy = m_folder.filePath("copy.jpg");
    // The text "&amp;" must come back as these five characters and not as a single ampersand, so
    // exifToolEntities() has to encode ampersands too.
    const QString value = "  -a=b $x @y &amp; %f\n# \r\u65e5\u672c \U0001f600 ";
    const ExifToolPath source(path);
    ExifTool &tool = ExifTool::singleton();
    // The argument picture("copy.jpg", "") is evaluated before ask() runs, so the target exists by
    // then and has no description. Its description can therefore come only from the source, while
    // the title comes from the arguments.
    const ExifTool::Answer written = tool.ask(
        {"-E", "-TagsFromFile", source.path(), "-IFD0:ImageDescription",
            "-XMP-dc:Title=" + exifToolEntities(value), "-XMP-plus:DataMining=none", "-overwrite_original"},
        picture("copy.jpg", ""));
    EXPECT_EQ(written.status, 0) << written.errors.constData();
    EXPECT_EQ(QString::fromUtf8(tool.value(copy, "XMP-dc:Title")), value);
    EXPECT_EQ(tool.value(copy, "XMP-plus:DataMining"), "none");
    EXPECT_EQ(descriptionOf(copy), "text");
}

TEST_F(ExifToolTest, ReturnsTagsStatusAndMissingValues)
{
    const QString path = picture("a.jpg", "text");
    ExifTool &tool = ExifTool::singleton();
    const QJsonObject tags = tool.tags(path);
    EXPECT_EQ(tags["File:ImageWidth"].toInt(), 8);
    EXPECT_EQ(tags["IFD0:ImageDescription"].toString(), "text");
    // A tag that the file lacks gives a null value. The check with isNull() is stricter than
    // isEmpty(), which would also accept a tag with an empty value.
    EXPECT_TRUE(tool.value(path, "PreviewImage").isNull());
    EXPECT_TRUE(tool.tags(m_folder.filePath("missing")).isEmpty());
    EXPECT_TRUE(tool.tags(m_folder.path()).isEmpty()) << "never a complete folder";

    EXPECT_EQ(tool.ask({"-json"}, path).status, 0);
    const QString empty = m_folder.filePath("empty.jpg");
    ASSERT_EQ(feCreateFile(empty), 0);
    EXPECT_EQ(tool.ask({"-json"}, empty).status, 1);
    const ExifTool::Answer refused = tool.ask({"-Make=x", "-overwrite_original"}, empty);
    EXPECT_EQ(refused.status, 1);
    EXPECT_TRUE(refused.errors.contains("Error: ")) << refused.errors.constData();
}

// The camera's own 0.06103515625 is 1/16.384, while ExifIFD has about 1/15, and the latter wins.
// The aperture is found only in the maker notes and is taken from there. The bare number in
// Composite:Lens gives no LensModel, whereas the text in Nikon:Lens does.
TEST(ToolTags, PreferExifToRoundedMakerNotes)
{
    const QJsonObject answer = {{"Canon:ExposureTime", 0.06103515625}, {"Canon:FNumber", 8},
        {"Composite:Lens", 18}, {"ExifIFD:ExposureTime", 0.0666667}};
    EXPECT_EQ(
        ToolTags::of(answer).photoTags().exif, (QVariantMap{{"ExposureTime", 0.0666667}, {"FNumber", 8}}));
    EXPECT_EQ(ToolTags::of({{"Nikon:Lens", "18-70mm"}}).photoTags().exif["LensModel"], "18-70mm");
}

TEST_F(ExifToolTest, FillsTheRecordsOfFilesThatOnlyItCanRead)
{
    const QString path = picture("a.jpg", "text");
    const QString preview = picture("preview.jpg", "small");
    // Giving -XMP-dc:Subject twice writes two keywords, which arrive in the record as one text
    // joined by a carriage return. The form with "<=" takes the value from the content of a file.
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
    // The width is in the upper 16 bits and the height in the lower ones: 8 * 65536 + 6 = 524294.
    EXPECT_EQ(info.tmmiSortValue2, 8u << 16 | 6);
    EXPECT_EQ(exif.exifStrings[ExifText::CameraMake], "Maker");
    EXPECT_EQ(exif.exifLensNameTemp, "50mm");
    EXPECT_EQ(exif.exifISOSpeedRating, 400);
    EXPECT_EQ(exif.exifExposureTime, makeRational(1, 250));
    EXPECT_NEAR(convRationalToFloat(exif.exifFNumber), 2.8, 0.001);
    // EXIF stores a latitude without a sign, and the reference S makes it negative. The position
    // is read from the encoded block, so encode() is checked along with the conversion.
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
