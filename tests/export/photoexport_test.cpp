/*
 * Exports small generated photos into a folder and checks the names, contents and alerts that
 * result. The fixture keeps the originals apart from the exported files and answers alerts with a
 * button that a test can change. Several tests replace a part of the surroundings for as long as a
 * local object lives: a disk that fails, a file system that refuses some names, or a mount point
 * that changes during the export. The others read the results back as pictures, PDF or XMP.
 */
#include "export/photos/photoexport.h"

#include "catalog/changes/presetsengine.h"
#include "catalog/records/metadatafields.h"
#include "core/files/fileengine.h"
#include "export/watermark/watermarkengine.h"
#include "metadata/ondisk/finderitem.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "support/alertanswers.h"
#include "support/faultydisk.h"
#include "support/heardinpassing.h"
#include "support/otherfilesystem.h"
#include "support/pictures.h"

#include <QDir>
#include <QTemporaryDir>
#include <QUrl>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
class PhotoExports : public testing::Test {
protected:
    PhotoExports()
    {
        settings.folder = folder.filePath("exported");
        EXPECT_TRUE(QDir().mkpath(settings.folder));
    }

    // The content is a JPEG picture whatever the name says, so IMG_1.png holds JPEG data too.
    ItemRef photo(const QString &name, const QByteArray &content = savedAs(quarteredPicture(60, 40), "jpg"))
    {
        writeFile(folder.filePath(name), content);
        return VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(folder.filePath(name)));
    }
    // Hidden files count as well, so temporary files left in the folder make a test fail.
    QStringList exported() const { return QDir(settings.folder).entryList(QDir::Files | QDir::Hidden); }

    const QTemporaryDir folder;
    PhotoExport settings;
    QStringList messages;
    int answer = AlertAnswer::FirstButton;
    // Reads answer anew for each alert, so a test can change it between two exports. The function
    // uses messages and answer, which therefore have to be declared before it.
    const Installed<AlertAnswers> people{[this](const Alert &alert) {
        messages << alert.message;
        return answer;
    }};
};
}

TEST_F(PhotoExports, GetUnusedNamesInTheOrderOfTheList)
{
    const Installed<HeardInPassing> heard;
    writeFile(settings.folder + "/IMG_1.JPG", "somebody's own");
    EXPECT_TRUE(exportPhotosDoTheExport({photo("IMG_1.png"), photo("IMG_1.jpg"), photo("b.jpg")}, settings));
    // IMG_1.JPG is already taken, and the two photos differ only in an extension that the export
    // replaces, so they become numbers 1 and 2.
    EXPECT_THAT(exported(), ElementsAre("b.JPG", "IMG_1 1.JPG", "IMG_1 2.JPG", "IMG_1.JPG"));
    QByteArray before;
    EXPECT_EQ(feLoadFile(settings.folder + "/IMG_1.JPG", &before), 0);
    EXPECT_EQ(before, "somebody's own");

    settings.format = PhotoFormat::Png;
    // Slashes become hyphens and the dots at the beginning disappear, so the template gives a file
    // name in the chosen folder and not a path out of it. The start number 09 sets two digits, and
    // 10 follows.
    settings.nameTemplate = "../Trip/[index]";
    settings.startNumber = "09";
    EXPECT_TRUE(exportPhotosDoTheExport({photo("b.jpg"), photo("a.jpg")}, settings));
    EXPECT_EQ(exported().filter(".PNG"), QStringList({"-Trip-09.PNG", "-Trip-10.PNG"}));
    // Runs the waiting events first, so that announcements still in the queue have arrived before
    // the texts are compared.
    QCoreApplication::processEvents();
    EXPECT_THAT(heard->texts,
        ElementsAre("3 photos were exported to exported.", "2 photos were exported to exported."));
}

TEST_F(PhotoExports, ReportErrorsOnceAndLeaveNoIncompleteFile)
{
    // The item is made while the file exists, and only then is the file removed, as if it had
    // vanished after being chosen.
    const ItemRef lost = photo("lost.jpg");
    QFile::remove(folder.filePath("lost.jpg"));
    // cut.jpg has just the first three bytes of a JPEG file. Both bad photos share one alert, and
    // the sound one after them is still exported.
    EXPECT_FALSE(
        exportPhotosDoTheExport({photo("cut.jpg", "\xFF\xD8\xFF"), lost, photo("sound.jpg")}, settings));
    EXPECT_THAT(exported(), ElementsAre("sound.JPG"));
    EXPECT_EQ(messages.size(), 1);

    settings.folder = folder.filePath("missing");
    EXPECT_FALSE(exportPhotosDoTheExport({photo("a.jpg"), photo("b.jpg")}, settings));
    EXPECT_EQ(messages.size(), 2);
    EXPECT_TRUE(messages.last().contains(settings.folder)) << qPrintable(messages.last());
    // A missing folder is reported once for all photos and must not be created.
    EXPECT_FALSE(QDir(settings.folder).exists());
}

TEST_F(PhotoExports, NameThePhotosThatWereCutOff)
{
    const QByteArray whole = savedAs(variedPicture(9).scaled(640, 480), "jpg");
    // The last two bytes of a JPEG file are its end marker. Without them the picture data is still
    // complete, so a missing marker alone must not count as damage.
    const QByteArray unmarked = whole.first(whole.size() - 2), cut = whole.first(whole.size() / 2);
    // Only the last two are damaged. The zeros bring cutwithzeros.jpg back to about its full
    // length, so the size can't reveal the loss. Data after the end of a whole picture is
    // harmless.
    const ItemList photos = {photo("whole.jpg", whole), photo("unmarked.jpg", unmarked),
        photo("longer.jpg", whole + "a video"), photo("zeros.jpg", unmarked + QByteArray(5000, '\0')),
        photo("cut.jpg", cut), photo("cutwithzeros.jpg", cut + QByteArray(cut.size(), '\0'))};
    EXPECT_TRUE(exportPhotosDoTheExport(photos, settings));
    EXPECT_EQ(exported().size(), photos.size());
    EXPECT_THAT(
        messages, ElementsAre("2 photos are damaged, so parts of the exported pictures are missing."));
    // A single damaged photo is named in the alert, while several are only counted.
    EXPECT_TRUE(exportPhotosDoTheExport({photos[4]}, settings));
    EXPECT_TRUE(messages.last().contains("'cut.jpg'")) << qPrintable(messages.last());
}

// The mount point stays behind as a folder on the system disk.
TEST_F(PhotoExports, DoNotGoToTheMountFolderOfADiskThatWasUnplugged)
{
    struct Unplugged : platform::FileLayer {
        Unplugged() { platform::setFileLayer(this); }
        ~Unplugged() override { platform::setFileLayer(nullptr); }
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            // The first look at the original a.jpg triggers the change, and exchange() makes sure
            // that it happens once. The exported file would end in .JPG and doesn't match.
            if (QByteArrayView(path).endsWith("/a.jpg") && !std::exchange(isUnplugged, true)) {
                // The link changes its target from the second volume to an ordinary folder, so the
                // same path suddenly leads to another disk.
                EXPECT_TRUE(QFile::remove(mountPoint) && QFile::link(mountFolder, mountPoint));
            }
            return FileLayer::look(folder, path, flags, wanted, found);
        }
        QString mountPoint, mountFolder;
        bool isUnplugged = false;
    };
    // /dev/shm is usually a file system in memory and so has a different mount from the temporary
    // folder. Where it hasn't, the test can't show anything and is skipped.
    const QTemporaryDir disk("/dev/shm/exported");
    platform::FileId there, here;
    if (platform::fileId(disk.path().toUtf8(), &there) != 0
        || platform::fileId(folder.path().toUtf8(), &here) != 0 || there.mount == here.mount)
        GTEST_SKIP() << "there is no second volume";
    // Made before the layer is installed, so that looking at the file here can't trigger the
    // change too early.
    const ItemRef a = photo("a.jpg");
    Unplugged layer;
    // Uses the folder that exported() lists, so a file that went to the wrong place would be
    // found.
    layer.mountFolder = settings.folder;
    layer.mountPoint = folder.filePath("backup");
    ASSERT_TRUE(QFile::link(disk.path(), layer.mountPoint));
    PhotoExport toDisk = settings;
    toDisk.folder = layer.mountPoint;
    EXPECT_FALSE(exportPhotosDoTheExport({a}, toDisk));
    // Proves that the change took place during the export and that the failure has no earlier
    // cause.
    EXPECT_TRUE(layer.isUnplugged);
    EXPECT_THAT(exported(), IsEmpty());
    EXPECT_EQ(messages.size(), 1);
}

TEST_F(PhotoExports, AreMadeWithoutTheirWatermarkOnlyIfPeopleAgree)
{
    TavWatermarkEngine &watermarks = TavWatermarkEngine::singleton();
    watermarks.addPreset({}, "© Anna"); // people typed the text into the wrong field
    // None of the three names gives a watermark that can be drawn. The first button gives up the
    // export, so no file may appear.
    for (const char *watermark : {"no such preset", "", "© Anna"}) {
        settings.watermark = watermark;
        EXPECT_FALSE(exportPhotosDoTheExport({photo("a.jpg")}, settings)) << watermark;
        EXPECT_TRUE(exported().isEmpty());
    }
    // The last watermark of the loop is still set, and the second button exports the photo without
    // it.
    answer = AlertAnswer::SecondButton;
    EXPECT_TRUE(exportPhotosDoTheExport({photo("a.jpg")}, settings));
    EXPECT_EQ(exported().size(), 1);
    // The engine is shared by the whole process, so the preset must not remain for other tests.
    // Index 0 is right only while no other preset exists.
    watermarks.deletePreset(0);
}

TEST_F(PhotoExports, ContinueIfOneNameIsNotAllowed)
{
    FaultyDisk disk;
    disk.error = EILSEQ; // what some memory cards return for letters that they can't store
    disk.failAt = 1;
    EXPECT_FALSE(exportPhotosDoTheExport({photo("ł.jpg"), photo("c.jpg"), photo("d.jpg")}, settings));
    // The refused name costs one photo, and the two after it are still written.
    EXPECT_EQ(exported().size(), 2);
    EXPECT_EQ(messages.size(), 1);
}

TEST_F(PhotoExports, GetNamesThatTheDiskAccepts)
{
    // These files are written before the other file system takes effect, because it would refuse
    // the colon and the quotation marks.
    const ItemList photos = {photo("a.jpg"), photo("10:30 \"b\".jpg"), photo("c.jpg")};
    OtherFileSystem stick;
    stick.acceptsAllNames = false;
    EXPECT_TRUE(exportPhotosDoTheExport(photos, settings));
    // The colon becomes a semicolon and each quotation mark a hyphen. Names that were fine stay
    // unchanged.
    EXPECT_THAT(exported(), ElementsAre("10;30 -b-.JPG", "a.JPG", "c.JPG"));
}

TEST_F(PhotoExports, PutTheUnchangedJpegIntoAPdfDocument)
{
    const ItemRef item = photo("a.jpg");
    EXPECT_TRUE(exportPhotosDoTheExport({item}, settings));
    settings.format = PhotoFormat::Pdf;
    EXPECT_TRUE(exportPhotosDoTheExport({item}, settings));
    QByteArray jpeg, pdf;
    EXPECT_EQ(feLoadFile(settings.folder + "/a.JPG", &jpeg), 0);
    EXPECT_EQ(feLoadFile(settings.folder + "/a.PDF", &pdf), 0);
    // Every byte of the exported JPEG file appears in the PDF, so the picture wasn't compressed a
    // second time.
    EXPECT_TRUE(pdf.contains(jpeg));
    // The word startxref and its line break take 10 characters. The number after them is the
    // position of the cross-reference table, counted from the start of the file, and is wrong as
    // soon as any length before it is miscounted.
    const qsizetype table = pdf.mid(pdf.lastIndexOf("startxref") + 10).split('\n').first().toLongLong();
    EXPECT_TRUE(pdf.mid(table).startsWith("xref\n0 "));
}

TEST_F(PhotoExports, HaveTheChosenColorProfile)
{
    const ItemRef item = photo("a.jpg");
    settings.format = PhotoFormat::Png;
    for (const ColorProfileChoice &choice : colorProfileChoices()) {
        settings.colorSpace = choice.colorSpace;
        // Gives every profile its own file, so no result gets a numbered name.
        settings.nameTemplate = choice.name;
        EXPECT_TRUE(exportPhotosDoTheExport({item}, settings));
        const QImage exported(settings.folder + '/' + choice.name + ".PNG");
        EXPECT_EQ(exported.colorSpace(), choice.colorSpace) << qPrintable(choice.name);
        // Back in sRGB the quarters must have their old colors. This fails if the profile was only
        // attached and the pixels weren't converted to it.
        EXPECT_EQ(quarterColors(exported.convertedToColorSpace(QColorSpace::SRgb)), "rgbw");
    }
}

TEST_F(PhotoExports, IncludeTheChosenXmpPreset)
{
    const ItemRef item = photo("a.jpg");
    settings.xmpPreset = emptyPreset();
    setValueInPreset(settings.xmpPreset, metadataFields().front().preset, "In the harbour");
    for (const PhotoFormat format :
        {PhotoFormat::Jpeg, PhotoFormat::Tiff, PhotoFormat::Png, PhotoFormat::Pdf, PhotoFormat::Heic}) {
        settings.format = format;
        EXPECT_TRUE(exportPhotosDoTheExport({item}, settings));
    }
    // The five formats have different extensions, so the same photo gives five files without
    // numbers.
    EXPECT_EQ(exported().size(), 5);
    for (const QString &name : exported()) {
        // Asks exiftool for the XMP group only, so the text doesn't count if it was stored just in
        // another kind of metadata.
        const auto told = platform::runChild("exiftool", {"-XMP:all", settings.folder + '/' + name}, 30'000);
        EXPECT_TRUE(told.output.contains("In the harbour")) << qPrintable(name);
    }
}
