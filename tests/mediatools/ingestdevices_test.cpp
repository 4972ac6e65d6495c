/*
 * Drives ingest devices, be they folders, cameras or ejectable volumes, and checks what they list,
 * copy, delete and report. A device is opened with a Heard, which gathers its reports in plain
 * fields, and WAIT_FOR processes events until a field shows the expected state. Only then are the
 * listed files handed on to IngestDownloads, wantThumbnail or deleteFiles. Downloads are taken one
 * at a time through next(), and the copies in "target" are compared with their originals.
 */
#include "cataloging/timezone.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/values/dates.h"
#include "mediatools/ingest/cameradevice.h"
#include "mediatools/ingest/capturefacts.h"
#include "mediatools/ingest/ingestdevicelist.h"
#include "mediatools/ingest/ingestdownloads.h"
#include "mediatools/ingest/ingestsettings.h"
#include "mediatools/windows/imagecapture.h"
#include "support/dialogs.h"
#include "support/faultydisk.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "support/volumetable.h"

#include <QCheckBox>
#include <QLabel>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
// Records everything that a device reports.
struct Heard : IngestListener {
    void filesArrived(const QList<IngestFile> &found) override
    {
        portions << found.size();
        files << found;
    }
    void otherFilesFound(const QStringList &suffixes) override { others = suffixes; }
    void allFilesListed() override { isComplete = true; }
    void filesRemoved(const QList<quint32> &ids) override { removed << ids; }
    void thumbnailArrived(quint32 id, const QByteArray &jpeg) override { thumbnails[id] = jpeg; }
    void deviceHasTrouble(const QString &message) override { trouble = message; }

    // Gives the first file of this name in order of arrival, or an empty one if there is none. For
    // a name that occurs in two folders, search by path instead. The reference points into the
    // list and can dangle once more files arrive.
    const IngestFile &file(const QString &name) const
    {
        static const IngestFile none;
        const auto found = std::ranges::find(files, name, &IngestFile::name);
        return found == files.end() ? none : *found;
    }

    QList<IngestFile> files;
    QList<qsizetype> portions;
    QList<quint32> removed;
    QHash<quint32, QByteArray> thumbnails;
    QString trouble;
    QStringList others;
    bool isComplete = false;
};
}

// This is a macro because ASSERT_TRUE returns from the function it stands in, which ends the test
// after 30 seconds of waiting. It therefore works only in functions that return void. The
// condition is evaluated repeatedly, so it must not have side effects.
#define WAIT_FOR(condition) \
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(condition); }, 30'000)) << #condition

class IngestDevices : public testing::Test {
protected:
    IngestDevices()
    {
        for (const char *folder : {"card/DCIM/100", "card/DCIM/101", "target"})
            volumes.makeFolder(folder);
    }

    // A photo with unique contents and optional tags.
    void addPhoto(const QString &inside, const QStringList &tags = {}) const
    {
        // The path is appended behind the last byte of the picture. Decoders stop at the end
        // marker of a JPEG, so the picture still opens, but photos at different paths differ in
        // their bytes.
        const QString path = volumes.path(inside);
        writeFile(path, savedAs(quarteredPicture(64, 48), "jpg") + inside.toUtf8());
        if (!tags.isEmpty())
            setTags(path, tags);
    }

    QStringList copies() const
    {
        // Hidden files count too, so a temporary file left behind in the target would show up in
        // the comparisons.
        return QDir(volumes.path("target")).entryList(QDir::Files | QDir::Hidden, QDir::Name);
    }

    const VolumeTable volumes;
    Heard heard;
};

TEST_F(IngestDevices, ListTheContentsOfAFolder)
{
    addPhoto("card/DCIM/100/IMG_1.JPG",
        {"-EXIF:DateTimeOriginal=2024:03:05 10:20:30", "-EXIF:Make=Maker", "-EXIF:Model=X 1"});
    addPhoto("card/DCIM/101/IMG_1.JPG");
    // This hidden file and the contents of the two trash folders must not be listed. The bundle
    // further down is just a folder with an extension, and its clip is expected in the list.
    addPhoto("card/DCIM/.hidden.jpg");
    volumes.makeFolder("card/.Trashes");
    addPhoto("card/.Trashes/IMG_9.JPG");
    volumes.makeFolder("card/$RECYCLE.BIN");
    addPhoto("card/$RECYCLE.BIN/$RIMG_8.JPG");
    volumes.makeFolder("card/Film.bundle");
    madeByFfmpeg(volumes.path("card/Film.bundle/clip.mov"),
        "-f lavfi -i testsrc=s=64x48:d=1 -metadata creation_time=2024-03-06T11:22:00Z");
    // The suffix decides: notes.txt is reported only as "txt" among the other files, while
    // damaged.jpg is listed although no picture can be read from it.
    writeFile(volumes.path("card/notes.txt"), "no photo");
    writeFile(volumes.path("card/damaged.jpg"), "no photo either");

    const IngestDevice::Ref device = folderDevice(volumes.path("card"));
    device->open(&heard);
    WAIT_FOR(heard.isComplete);
    QStringList paths;
    for (const IngestFile &file : heard.files)
        paths << file.path;
    EXPECT_THAT(paths,
        UnorderedElementsAre(
            "DCIM/100/IMG_1.JPG", "DCIM/101/IMG_1.JPG", "Film.bundle/clip.mov", "damaged.jpg"));
    EXPECT_EQ(heard.others, QStringList("txt"));
    const auto photo = std::ranges::find(heard.files, QByteArray("DCIM/100/IMG_1.JPG"), &IngestFile::path);
    // This EXIF date states no time zone. It is kept as the camera's clock showed it, in a
    // QDateTime marked as UTC, so that no conversion shifts it.
    EXPECT_EQ(photo->captured, QDateTime({2024, 3, 5}, {10, 20, 30}, Qt::UTC));
    EXPECT_EQ(photo->maker, "Maker");
    EXPECT_EQ(photo->model, "X 1");
    EXPECT_EQ(photo->size, quint64(QFileInfo(volumes.path("card/DCIM/100/IMG_1.JPG")).size()));

    // The creation time of the video is in UTC, unlike the date of the photo, so it is expected to
    // arrive converted to local time.
    const QDateTime filmed({2024, 3, 6}, {11, 22}, Qt::UTC);
    EXPECT_EQ(heard.file("clip.mov").captured, civilFromUnixTime(filmed.toSecsSinceEpoch()));

    for (const char *name : {"IMG_1.JPG", "clip.mov", "damaged.jpg"}) {
        const IngestFile &file = heard.file(name);
        device->wantThumbnail(file);
        WAIT_FOR(heard.thumbnails.contains(file.id));
        // The wait above needs an answer for the damaged file as well: its thumbnail does arrive,
        // but as data that doesn't decode to an image.
        EXPECT_EQ(QImage::fromData(heard.thumbnails[file.id]).isNull(), file.name == "damaged.jpg") << name;
    }
}

TEST(IngestDates, FollowTheFileIfACameraWritesLocalTimeIntoItsVideos)
{
    // POSIX zones count hours west of UTC as positive: "HERE-2" is two hours ahead of UTC, "HERE5"
    // five hours behind. In the first case, 22:30 UTC would be 00:30 on the next day here. But the
    // file dates from 22:31:01, one second after the end of a 60-second video that began at 22:30
    // local time. So the camera has stored local time as if it were UTC, and the date of the file
    // is expected.
    const struct {
        const char *zone, *stated, *file; // "stated" is in UTC
        bool isFileRight;
    } cases[] = {
        {"HERE-2", "2024-07-05T22:30:00", "2024-07-05T22:31:01", true},
        {"HERE-2", "2024-07-05T22:30:00", "2024-07-05T22:31:59", true}, // began at 22:30:59
        {"HERE-2", "2024-07-05T20:30:00", "2024-07-05T22:31:01", false}, // the camera does it right
        {"HERE-2", "2024-07-05T22:30:00", "2024-07-05T23:30:00", false}, // a copy or an edited video
        {"HERE-2", "2024-07-05T22:30:00", "2024-07-09T12:00:00", false},
        {"HERE5", "2024-07-05T03:30:00", "2024-07-05T03:30:00", true},
        {"HERE5", "2024-07-05T03:30:00", "2024-07-04T17:30:00",
            false}, // wrong by the offset, but the other way
        {"UTC", "2024-07-05T22:30:00", "2024-07-05T22:31:00", false},
    };
    for (const auto &[zone, stated, file, isFileRight] : cases) {
        const TimeZone here(zone);
        const auto asCivil = [](const char *text) {
            return QDateTime::fromString(QString(text) + 'Z', Qt::ISODate);
        };
        const QDateTime video = civilFromUnixTime(asCivil(stated).toSecsSinceEpoch());
        constexpr quint64 length = 60;
        EXPECT_EQ(captureDateOfVideo(video, length, asCivil(file)), isFileRight ? asCivil(file) : video)
            << zone << ' ' << stated << ' ' << file;
    }
}

TEST_F(IngestDevices, MakeCompleteCopiesWithUnusedNames)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/101/IMG_1.JPG");
    // With the two photos above, numbers 2 to 29 make 30 files, which arrive in portions of 14, 14
    // and 2.
    for (int number = 2; number < 30; ++number)
        addPhoto(QString("card/DCIM/100/IMG_%1.JPG").arg(number));
    writeFile(volumes.path("target/IMG_1.JPG"), "was there");
    const IngestDevice::Ref device = folderDevice(volumes.path("card"));
    device->open(&heard);
    WAIT_FOR(heard.isComplete);
    EXPECT_THAT(heard.portions, ElementsAre(14, 14, 2));

    // The order decides who gets which free name. DCIM/100/IMG_1.JPG comes first and
    // DCIM/101/IMG_1.JPG last, and as the target already has an IMG_1.JPG, they become "IMG_1
    // 1.JPG" and "IMG_1 2.JPG".
    std::ranges::sort(heard.files, {}, &IngestFile::path);
    UnseenProgress progress;
    QStringList names;
    {
        IngestDownloads downloads(
            device, heard.files, [&](auto &) { return volumes.path("target"); }, progress);
        while (const auto download = downloads.next()) {
            EXPECT_EQ(download->result, Result::Ok);
            const QString original = volumes.path("card/" + download->file.path);
            EXPECT_EQ(contentOf(download->path), contentOf(original));
            EXPECT_EQ(QFileInfo(download->path).lastModified(), QFileInfo(original).lastModified());
            names << QFileInfo(download->path).fileName() + " of " + download->file.path;
        }
    }
    EXPECT_EQ(names.first(), "IMG_1 1.JPG of DCIM/100/IMG_1.JPG");
    EXPECT_EQ(names.last(), "IMG_1 2.JPG of DCIM/101/IMG_1.JPG");
    EXPECT_EQ(contentOf(volumes.path("target/IMG_1.JPG")), "was there");
    EXPECT_EQ(copies().size(), 31);
}

// For example, a name that isn't UTF-8 or a link to a photo elsewhere. People may erase the card next, so
// nothing may be left behind.
TEST_F(IngestDevices, CopyFilesWithStrangeNamesAndLinks)
{
    addPhoto("card/IMG_1.JPG");
    const QByteArray folder = QFile::encodeName(volumes.path("card/"));
    // The C library does this because the byte E9 alone isn't valid UTF-8, and a QString couldn't
    // carry it to the disk unchanged.
    ASSERT_EQ(::rename(folder + "IMG_1.JPG", folder + "caf\xE9.JPG"), 0);
    addPhoto("linked.jpg");
    // A link is resolved from its own folder, so "../linked.jpg" leads out of the card to the
    // photo beside it.
    ASSERT_TRUE(QFile::link("../linked.jpg", volumes.path("card/link.jpg")));
    const IngestDevice::Ref device = folderDevice(volumes.path("card"));
    device->open(&heard);
    WAIT_FOR(heard.isComplete);
    UnseenProgress progress;
    IngestDownloads downloads(
        device, heard.files, [&](auto &) { return volumes.path("target"); }, progress);
    while (const auto download = downloads.next())
        EXPECT_EQ(download->result, Result::Ok);
    ::unlink(folder + "caf\xE9.JPG"); // QTemporaryDir can't delete this name
    EXPECT_EQ(copies(), QStringList({"caf_.JPG", "link.jpg"}));
    EXPECT_EQ(contentOf(volumes.path("target/link.jpg")), contentOf(volumes.path("linked.jpg")));
}

// Whichever call fails, the copy is complete or doesn't exist, and finished copies survive a power cut.
TEST_F(IngestDevices, LeaveNothingOfAFailedCopy)
{
    addPhoto("card/IMG_1.JPG");
    volumes.makeFolder("camera");
    ASSERT_TRUE(QFile::copy(volumes.path("card/IMG_1.JPG"), volumes.path("camera/IMG_1.JPG")));
    const QByteArray content = contentOf(volumes.path("card/IMG_1.JPG"));
    const IngestDevice::Ref devices[] = {folderDevice(volumes.path("card")),
        std::make_shared<TavConnectedCamera>(platform::ConnectedCamera{
            "Directory Browse", "disk:" + QFile::encodeName(volumes.path("camera"))})};
    for (const IngestDevice::Ref &device : devices) {
        Heard found;
        device->open(&found);
        WAIT_FOR(found.isComplete);
        bool hasFailed = true;
        // Round n makes the nth call to the disk fail. If a copy needs six calls, rounds 1 to 6
        // fail in six different places, and round 7 doesn't reach its failing call, so the copy
        // succeeds and the loop ends. Calls added to the copying code later are covered without a
        // change here.
        for (int call = 1; hasFailed; ++call) {
            SCOPED_TRACE(device->name().toStdString() + ", call " + std::to_string(call));
            FaultyDisk disk;
            disk.failAt = call;
            disk.error = ENOSPC;
            UnseenProgress progress;
            IngestDownloads downloads(
                device, found.files, [&](auto &) { return volumes.path("target"); }, progress);
            const auto download = downloads.next();
            ASSERT_TRUE(download);
            hasFailed = disk.calls >= call;
            EXPECT_EQ(download->result, hasFailed ? Result::OutOfSpace : Result::Ok);
            EXPECT_EQ(copies(), hasFailed ? QStringList() : QStringList{"IMG_1.JPG"});
            // A copy that was reported as Ok must keep its whole content through this, and a
            // failed one must not reappear.
            disk.losePower();
            EXPECT_EQ(contentOf(volumes.path("target/IMG_1.JPG")), hasFailed ? QByteArray() : content);
        }
        // The last round has left a finished copy. With it in place, the next device's copy would
        // need another name.
        QFile::remove(volumes.path("target/IMG_1.JPG"));
        // Must happen before "found" goes out of scope, because the device was given a pointer to
        // it and lives on in the array.
        device->close();
    }
}

TEST_F(IngestDevices, DeleteCopiesThatFinishAfterCanceling)
{
    for (int number = 0; number < 40; ++number)
        addPhoto(QString("card/IMG_%1.JPG").arg(number));
    const IngestDevice::Ref device = folderDevice(volumes.path("card"));
    device->open(&heard);
    WAIT_FOR(heard.isComplete);
    // Names come from the device and may be anything. ".." leaves no usable file name and is
    // refused, while "../elsewhere.jpg" is reduced to its last part, so that the copy stays in the
    // target.
    heard.files[3].name = "..";
    heard.files[4].name = "../elsewhere.jpg";
    ASSERT_TRUE(QFile::remove(volumes.path("card/" + heard.files[5].path)));

    UnseenProgress progress;
    QList<int> results;
    {
        IngestDownloads downloads(
            device, heard.files, [&](auto &) { return volumes.path("target"); }, progress);
        for (int taken = 0; taken < 6; ++taken)
            results << downloads.next()->result;
        // Leaving the block then destroys the downloads. Copies that were made ahead but not taken
        // through next() must be gone afterwards, so only the four that were taken with Ok remain.
        progress.cancel();
    }
    EXPECT_THAT(results,
        ElementsAre(
            Result::Ok, Result::Ok, Result::Ok, Result::BadParameter, Result::Ok, Result::NoSuchFile));
    EXPECT_EQ(copies().size(), 4);
    EXPECT_TRUE(copies().contains("elsewhere.jpg"));
}

TEST_F(IngestDevices, CopyFromACameraAndDeleteOnIt)
{
    volumes.makeFolder("camera/DCIM/100");
    addPhoto("camera/DCIM/100/IMG_1.JPG", {"-EXIF:DateTimeOriginal=2024:03:05 10:20:30", "-EXIF:Make=Maker"});
    addPhoto("camera/DCIM/100/IMG_2.JPG");
    writeFile(volumes.path("camera/DCIM/100/notes.txt"), "no photo");
    ASSERT_TRUE(volumes.write("[]"));
    qputenv("TAVROLIND_CAMERA", QFile::encodeName(volumes.path("camera")));
    const auto forget = qScopeGuard([] { qunsetenv("TAVROLIND_CAMERA"); });
    bool hasChanged = false;
    IngestDeviceList list([&] { hasChanged = true; });
    WAIT_FOR(hasChanged);
    ASSERT_EQ(list.devices().size(), 1);

    const IngestDevice::Ref camera = list.devices().first();
    camera->open(&heard);
    WAIT_FOR(heard.isComplete);
    ASSERT_EQ(heard.files.size(), 2);
    std::ranges::sort(heard.files, {}, &IngestFile::path);
    // The reference stays valid because the list isn't changed after sorting: filesRemoved() only
    // notes the ids.
    const IngestFile &first = heard.files.first();
    EXPECT_EQ(first.path, "DCIM/100/IMG_1.JPG");
    // The camera lists this photo without its capture date, although the file has one. It is known
    // after the download, in download->file.
    EXPECT_FALSE(first.captured.isValid());
    camera->wantThumbnail(first);
    WAIT_FOR(heard.thumbnails.contains(first.id));

    UnseenProgress progress;
    IngestDownloads downloads(
        camera, heard.files, [&](auto &) { return volumes.path("target"); }, progress);
    const auto download = downloads.next();
    ASSERT_TRUE(download && download->result == Result::Ok);
    EXPECT_EQ(download->file.captured, QDateTime({2024, 3, 5}, {10, 20, 30}, Qt::UTC));
    EXPECT_EQ(download->file.maker, "Maker");
    const QString original = volumes.path("camera/DCIM/100/IMG_1.JPG");
    EXPECT_EQ(contentOf(download->path), contentOf(original));
    EXPECT_EQ(QFileInfo(download->path).lastModified().toSecsSinceEpoch(),
        QFileInfo(original).lastModified().toSecsSinceEpoch());

    IngestFile enormous = heard.files.last();
    // The file claims to have 8 TiB but is small in truth. So the error has to come from the
    // stated size and not from a disk that fills up.
    enormous.size = quint64(1) << 43;
    platform::CopyObserver nobody;
    EXPECT_EQ(camera->fetch(enormous, volumes.path("target/enormous"), nobody), Result::OutOfSpace);

    camera->deleteFiles({first});
    WAIT_FOR(!heard.removed.isEmpty());
    EXPECT_THAT(heard.removed, ElementsAre(first.id));
    EXPECT_FALSE(QFile::exists(original));

    // Reset before the folder moves away, or the wait would end at once because of the earlier
    // change.
    hasChanged = false;
    ASSERT_TRUE(QFile::rename(volumes.path("camera"), volumes.path("pulled out")));
    WAIT_FOR(hasChanged);
    EXPECT_TRUE(list.devices().isEmpty());
    EXPECT_FALSE(camera->isThere());
}

// A preview is stored without rotation. Only the photo itself says how the camera was held.
TEST_F(IngestDevices, RotateThePreviewsOfACamera)
{
    volumes.makeFolder("camera");
    writeFile(volumes.path("preview.jpg"), savedAs(quarteredPicture(64, 48), "jpg"));
    addPhoto(
        "camera/IMG_1.JPG", {"-ThumbnailImage<=" + volumes.path("preview.jpg"), "-n", "-IFD0:Orientation=6"});
    const auto camera = std::make_shared<TavConnectedCamera>(
        platform::ConnectedCamera{"Directory Browse", "disk:" + QFile::encodeName(volumes.path("camera"))});
    camera->open(&heard);
    WAIT_FOR(heard.isComplete);
    ASSERT_EQ(heard.files.size(), 1);
    camera->wantThumbnail(heard.files.first());
    WAIT_FOR(!heard.thumbnails.isEmpty());
    const QImage preview = QImage::fromData(heard.thumbnails.values().first());
    // Orientation 6 asks for a quarter turn clockwise, so 64 by 48 becomes 48 by 64, and the top
    // left corner moves to the top right.
    ASSERT_EQ(preview.size(), QSize(48, 64));
    EXPECT_EQ(quarterColor(preview, true, false), 'r'); // this corner was on the left before
}

TEST_F(IngestDevices, AppearAndDisappearWithTheirVolumes)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/101/IMG_1.JPG");
    volumes.makeFolder("disk");
    const QByteArray disk = R"({"mountPath": "DIR/disk", "name": "Disk"})";
    const QByteArray card = R"({"mountPath": "DIR/card", "name": "EOS", "ejectable": true})";
    ASSERT_TRUE(volumes.write('[' + disk + ']'));
    int changes = 0;
    IngestDeviceList list([&] { ++changes; });
    // The first look at the volumes is reported even though it yields no device: the disk isn't
    // marked as ejectable and stays out of the list.
    WAIT_FOR(changes == 1);
    EXPECT_TRUE(list.devices().isEmpty());

    ASSERT_TRUE(volumes.write('[' + disk + ',' + card + ']'));
    WAIT_FOR(changes == 2);
    ASSERT_EQ(list.devices().size(), 1);
    const IngestDevice::Ref device = list.devices().first();
    EXPECT_EQ(device->name(), "EOS");
    EXPECT_TRUE(device->canEject() && !device->isLocked() && device->isThere());
    device->open(&heard);
    WAIT_FOR(heard.isComplete);

    // This path was listed, but its contents are different now. Such a file must be kept, and the
    // refusal arrives as trouble, while the unchanged photo in the other folder is deleted.
    writeFile(volumes.path("card/DCIM/101/IMG_1.JPG"), "of another card, never listed");
    device->deleteFiles(heard.files);
    WAIT_FOR(!heard.trouble.isEmpty());
    heard.trouble.clear();
    EXPECT_TRUE(QDir(volumes.path("card/DCIM/100")).isEmpty());
    EXPECT_FALSE(QDir(volumes.path("card/DCIM/101")).isEmpty());
    EXPECT_TRUE(QDir(volumes.path("card")).entryList({".Trash*"}, QDir::AllEntries | QDir::Hidden).isEmpty());

    // Replaces the closing brace, so that the entry ends with "ejectable": true, "ejectError": 16}
    // and ejecting fails while this is in the table.
    const QByteArray busyCard = QByteArray(card).replace("}", R"(, "ejectError": 16})");
    ASSERT_TRUE(volumes.write('[' + disk + ',' + busyCard + ']'));
    device->eject();
    QTest::qWait(50);
    // Nobody calls eject() again: the device has to repeat the attempt by itself and must not
    // report the first failure. Rewriting the table adds no change of its own, so the third one is
    // the disappearance of the card.
    ASSERT_TRUE(volumes.write('[' + disk + ',' + card + ']')); // nothing reads from the card anymore
    WAIT_FOR(changes == 3);
    EXPECT_EQ(heard.trouble, QString());
    EXPECT_TRUE(list.devices().isEmpty());
    EXPECT_FALSE(device->isThere());
}

// The camera may use its number again.
TEST_F(IngestDevices, APhotoIsDeletedFromTheCardWithItsSidecar)
{
    for (const char *file : {"IMG_1.CR2", "IMG_1.JPG", "IMG_1.xmp", "IMG_2.CR2"})
        writeFile(volumes.path(QString("card/DCIM/100/") + file), file);
    ASSERT_TRUE(volumes.write(R"([{"mountPath": "DIR/card", "name": "EOS", "ejectable": true}])"));
    IngestDeviceList list([] {});
    WAIT_FOR(!list.devices().isEmpty());
    const IngestDevice::Ref card = list.devices().first();
    card->open(&heard);
    WAIT_FOR(heard.isComplete);
    // Deletes one listed file and returns the names that remain in its folder. WAIT_FOR can't be
    // used in here because the function returns a value.
    const auto filesWithout = [&](const char *name) {
        const auto file = std::ranges::find(heard.files, name, &IngestFile::name);
        heard.removed.clear();
        card->deleteFiles({*file});
        EXPECT_TRUE(QTest::qWaitFor([&] { return !heard.removed.isEmpty(); }));
        return QDir(volumes.path("card/DCIM/100")).entryList(QDir::Files);
    };
    // Both photos share IMG_1.xmp, so it stays as long as one of them exists and goes with the
    // last one. Otherwise, it would be taken for the sidecar of the next photo called IMG_1.
    EXPECT_EQ(filesWithout("IMG_1.JPG"), QStringList({"IMG_1.CR2", "IMG_1.xmp", "IMG_2.CR2"}));
    EXPECT_EQ(filesWithout("IMG_1.CR2"), QStringList("IMG_2.CR2"));
}

TEST_F(IngestDevices, AfterTheCardIsEjectedTheWindowStillSaysWhatWasImported)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/100/IMG_2.JPG");
    ASSERT_TRUE(volumes.write(R"([{"mountPath": "DIR/card", "name": "EOS", "ejectable": true}])"));
    const QString destination =
        QDir::home().filePath("imported"); // the window outlives the test and keeps it
    QDir().mkpath(destination);
    IngestSettings("icPrefsRecord").set(IngestChoice::Destination, destination);
    TavImageCapture &window = TavImageCapture::imageCaptureSingleton();
    const auto notice = [&] {
        const auto *label = control<QWidget>(window, "Files to import").findChild<QLabel *>();
        return label ? label->text() : QString();
    };
    control<QCheckBox>(window, "Eject the card").setChecked(true);
    window.showImageCaptureWindow();
    WAIT_FOR(control(window, "Import").isEnabled());
    control(window, "Import").click();
    WAIT_FOR(!notice().isEmpty());
    EXPECT_EQ(notice(), "2 files were imported.");

    // Opened again, the window no longer repeats the result of the import. That it finds no camera
    // shows that the card has been ejected.
    window.close();
    window.showImageCaptureWindow();
    WAIT_FOR(!notice().isEmpty());
    EXPECT_EQ(notice(), "No camera is connected.");
    window.close();
    Pref<QVariantMap>{"icPrefsRecord"}.reset();
}

TEST_F(IngestDevices, SayWhyACameraCannotBeOpened)
{
    const auto camera = std::make_shared<TavConnectedCamera>(
        platform::ConnectedCamera{"Canon EOS 80D", "usb:250,250"}); // this port doesn't exist
    camera->open(&heard);
    WAIT_FOR(!heard.trouble.isEmpty());
    EXPECT_TRUE(heard.trouble.startsWith("'Canon EOS 80D' could not be opened."))
        << qPrintable(heard.trouble);
    // A failure to open must not look like a camera without photos.
    EXPECT_FALSE(heard.isComplete);
}
