/*
 * Imports files from a pretended card into a folder and checks the copies, their names and
 * sidecars, and what is remembered about them. Most tests fill "card" in a temporary folder, turn
 * its listing into an order with orderOfAll(), change that order and pass it to run(), which
 * returns when the import has ended. Replaced file layers imitate full disks, damaged cards and
 * other time zones. Some tests drive the import window instead, which is shared by the whole
 * process, so they have to reset its settings at the end. The last tests cover the grid, the dated
 * folders and the stored options without importing anything.
 */
#include "catalog/changes/presetsengine.h"
#include "cataloging/timezone.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/cameradevice.h"
#include "mediatools/ingest/importedcopies.h"
#include "mediatools/ingest/importedfiles.h"
#include "mediatools/ingest/ingestbatch.h"
#include "mediatools/ingest/ingestsettings.h"
#include "mediatools/windows/imagecapture.h"
#include "mediatools/windows/ingestgrid.h"
#include "mediatools/windows/ingestoptions.h"
#include "metadata/xmp/xmpsidecar.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QCheckBox>
#include <QDirIterator>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// Gathers what a device lists. The files may come in several portions, so the list is whole only
// when isComplete is set. The other events have no bearing on these tests.
struct AllFiles : IngestListener {
    void filesArrived(const QList<IngestFile> &found) override { files << found; }
    void allFilesListed() override { isComplete = true; }
    void filesRemoved(const QList<quint32> &) override { }
    void thumbnailArrived(quint32, const QByteArray &) override { }
    void deviceHasTrouble(const QString &) override { }

    QList<IngestFile> files;
    bool isComplete = false;
};

// A target that is full once a few photos have arrived. Several threads copy at the same time, so counting
// the copies that were begun could leave no room for the first one.
struct DiskThatGetsFull : platform::FileLayer {
    DiskThatGetsFull() { platform::setFileLayer(this); }
    ~DiskThatGetsFull() override { platform::setFileLayer(nullptr); }
    int open(const char *path, int flags, mode_t mode) override
    {
        // Refuses only to create files below "copies". Reading, and writing elsewhere, must go on,
        // or the import would fail for another reason than a full disk.
        if (!(flags & O_CREAT) || !QByteArray(path).contains("/copies/") || photosLeft > 0)
            return FileLayer::open(path, flags, mode);
        errno = ENOSPC;
        return -1;
    }
    int rename(const char *from, const char *to, unsigned flags) override
    {
        // Counts a photo when it gets its final name. Copies already begun by other threads can
        // still arrive after the fifth, so the counter may fall below zero, which is why open()
        // tests for more than zero.
        const int result = FileLayer::rename(from, to, flags);
        if (result == 0 && QByteArray(to).contains("/copies/IMG_")) // unfinished copies have hidden names
            --photosLeft;
        return result;
    }
    // Atomic because the copying threads change and read it at the same time.
    std::atomic<int> photosLeft = 5;
};

// A card on which the entries IMG_2.JPG and 102 are damaged, and the folders 101 and lost+found can't be
// opened.
struct DamagedCard : platform::FileLayer {
    DamagedCard() { platform::setFileLayer(this); }
    ~DamagedCard() override { platform::setFileLayer(nullptr); }
    int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
    {
        const QByteArray name = path;
        const int result = FileLayer::look(folder, path, flags, wanted, found);
        // Removes the folder right after it was looked at successfully. The caller thus knows of a
        // folder that it can't open any more. This works only while the folder is empty, because
        // AT_REMOVEDIR fails otherwise.
        if (name == "101" || name == "lost+found")
            ::unlinkat(folder, path, AT_REMOVEDIR);
        if (name != "IMG_2.JPG" && name != "102")
            return result;
        // Reports failure the way the system call does, with -1 and errno, even though the real
        // look has succeeded.
        errno = EIO;
        return -1;
    }
};

// What exiftool reads from a copy.
QString valueIn(const QString &path, const QString &tag)
{
    // With -s3, exiftool prints the bare value without the name of the tag. If the file lacks the
    // tag, the result is empty.
    QProcess tool;
    tool.start("exiftool", {"-s3", tag, path});
    EXPECT_TRUE(tool.waitForFinished());
    return QString(tool.readAll()).trimmed();
}

bool waitUntil(const std::function<bool()> &isSo)
{
    // Runs the event loop while it waits, which the windows need to make progress. The result is
    // false if a minute has passed in vain.
    return QTest::qWaitFor(isSo, 60'000);
}
}

class IngestBatches : public testing::Test {
protected:
    IngestBatches()
    {
        QDir(m_folder.path()).mkpath("card/DCIM/100");
        QDir(m_folder.path()).mkpath("card/DCIM/101");
        QDir(m_folder.path()).mkpath("copies");
    }

    QString path(const QString &inside) const { return m_folder.filePath(inside); }

    void addPhoto(const QString &inside) const // with unique contents
    {
        // The path is appended behind the end of the JPEG data. All photos therefore show the same
        // picture but differ in their bytes, and a test can tell from the content which photo a
        // copy came from.
        writeFile(path(inside), savedAs(quarteredPicture(64, 48), "jpg") + inside.toUtf8());
    }

    IngestOrder orderOfAll() { return orderOfAll(folderDevice(path("card"))); }

    IngestOrder orderOfAll(const IngestDevice::Ref &device)
    {
        // The device reports its files to a listener while the event loop runs, so the order can
        // be made only after the listing is complete. Sorting by path gives files[0], files[1] and
        // so on a fixed meaning: "DCIM/100/IMG_1.CR2" comes before "DCIM/100/IMG_1.JPG", and
        // folder 100 before 101.
        AllFiles all;
        device->open(&all);
        EXPECT_TRUE(QTest::qWaitFor([&] { return all.isComplete; }, 60'000));
        device->close();
        std::ranges::sort(all.files, {}, &IngestFile::path);
        return {.device = device, .files = all.files, .destination = path("copies")};
    }

    IngestReport run(const IngestOrder &order)
    {
        // Notes the original name of each file that has arrived, not the name of its copy. The
        // list grows over several runs unless a test clears it.
        return ingest(order, m_progress, [this](const IngestFile &file) { m_arrived << file.name; });
    }

    QStringList copies() const
    {
        QStringList found;
        // Includes hidden files, so an unfinished copy left behind would show up and fail the
        // comparison. The paths are relative to "copies" and sorted, as the expected lists are.
        QDirIterator walk(path("copies"), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (walk.hasNext())
            found << QDir(path("copies")).relativeFilePath(walk.next());
        found.sort();
        return found;
    }

    static bool isMissing(const IngestFile &file)
    {
        // Reads the records anew at each call, so it sees what the last import has stored. A file
        // without any record isn't missing, as its state is a different one.
        return ImportedCopies().find(file).state == ImportedCopies::State::Missing;
    }

    // Shows the card in the window for folders, whose destination is "copies". The window outlives the test
    // and keeps its destination, even if the test is repeated.
    TavImageCapture &openWindow() const
    {
        // The link has the same path in every test, while its target changes with the temporary
        // folder. So the window can keep its destination and still write into the folder of the
        // current test.
        const QString destination = QDir::home().filePath("copies");
        if (QFile::symLinkTarget(destination) != path("copies")) { // an import may still be using it
            QFile::remove(destination);
            EXPECT_TRUE(QFile::link(path("copies"), destination));
        }
        IngestSettings("icfiPrefsRecord").set(IngestChoice::Destination, destination);
        TavImageCapture &window = TavImageCapture::folderImporterSingleton();
        window.showFolderIngestForPath(path("card"));
        // The button is enabled only after the card was listed. Selecting or importing earlier
        // would miss files.
        EXPECT_TRUE(waitUntil([&] { return control(window, "Select New").isEnabled(); }));
        return window;
    }

    // The canonical path matters because tests compare whole paths and cut off the length of
    // path("copies"). A link in the path of the temporary folder would upset both.
    const QTemporaryDir m_folder{QDir(QDir::tempPath()).canonicalPath() + "/ingest"};
    UnseenProgress m_progress;
    QStringList m_arrived;
};

TEST_F(IngestBatches, GiveCopiesTheirFoldersAndNames)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeFile(path("card/DCIM/100/IMG_1.CR2"), "raw");
    addPhoto("card/DCIM/100/IMG_2.JPG");
    addPhoto("card/DCIM/101/IMG_1.JPG");
    writeFile(path("card/DCIM/101/MVI_3.MOV"), "film");
    IngestOrder order = orderOfAll();
    // One minute before midnight in UTC, so a conversion to a zone further east would put the
    // files into the folder of March 6.
    for (IngestFile &file : order.files)
        file.created = QDateTime({2024, 3, 5}, {23, 59}, Qt::UTC);
    order.subFolders = 5;
    order.nameTemplate = "Trip_[index]";
    // The number keeps its three digits. IMG_1.CR2 and IMG_1.JPG share 008, IMG_2.JPG gets 009,
    // the IMG_1.JPG of folder 101 gets 010 and the film 011, which leaves 012 for the next import.
    order.startNumber = "008";
    const QString folder = "2024/2024-03/2024-03-05/";
    QDir(path("copies")).mkpath(folder);
    // Occupies one of the names to come. The photo numbered 009 has to become "Trip_009 1.JPG",
    // and the numbers after it don't shift.
    writeFile(path("copies/" + folder + "Trip_009.JPG"), "was there");

    order.listed = QDateTime({2024, 3, 6}, {9, 30}, Qt::UTC);
    const IngestReport report = run(order);
    EXPECT_TRUE(report.isComplete());
    EXPECT_EQ(report.nextStartNumber, "012");
    EXPECT_EQ(report.lastFile, path("copies/" + folder + "Trip_011.MOV"));
    EXPECT_THAT(copies(),
        ElementsAre(folder + "Trip_008.CR2", folder + "Trip_008.JPG", folder + "Trip_009 1.JPG",
            folder + "Trip_009.JPG", folder + "Trip_010.JPG", folder + "Trip_011.MOV"));
    EXPECT_EQ(
        contentOf(path("copies/" + folder + "Trip_010.JPG")), contentOf(path("card/DCIM/101/IMG_1.JPG")));
    EXPECT_EQ(contentOf(path("copies/" + folder + "Trip_009.JPG")), "was there");
    // What is remembered is the time when the card was listed, not the end of the import. Photos
    // taken in between would otherwise pass for old.
    EXPECT_EQ(lastDownloadFrom(order.device->identity()), order.listed);
}

TEST_F(IngestBatches, PutSidecarsIntoTheFolderOfTheCaptureDateToo)
{
    for (const char *name : {"RAW_1.NEF", "RAW_1.xmp", "RAW_2.NEF", "RAW_2.NEF.xmp", "other.xmp"})
        writeFile(path("card/DCIM/100/") + name, name);
    // This file takes the name that the sidecar of RAW_1.NEF would get. The sidecar must evade to
    // RAW_1.NEF.xmp, which still shows what it belongs to, and must not replace the other one.
    QDir(path("copies")).mkpath("2019");
    writeFile(path("copies/2019/RAW_1.xmp"), "another photo's");
    IngestOrder order = orderOfAll();
    for (IngestFile &file : order.files)
        file.captured = QDateTime({2019, 7, 1}, {12, 0}, Qt::UTC);
    order.subFolders = DatedFolders::Year;
    EXPECT_TRUE(run(order).isComplete());
    // The file other.xmp isn't among the copies, as no photo on the card has its name.
    EXPECT_THAT(copies(),
        ElementsAre("2019/RAW_1.NEF", "2019/RAW_1.NEF.xmp", "2019/RAW_1.xmp", "2019/RAW_2.NEF",
            "2019/RAW_2.NEF.xmp"));
    EXPECT_EQ(contentOf(path("copies/2019/RAW_1.NEF.xmp")), "RAW_1.xmp");

    // Now nothing is in the way, so each sidecar keeps its form: RAW_1.xmp becomes Trip_1.xmp, and
    // RAW_2.NEF.xmp becomes Trip_2.NEF.xmp.
    order.subFolders = DatedFolders::None;
    order.nameTemplate = "Trip_[index]";
    order.startNumber = "1";
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(contentOf(path("copies/Trip_1.xmp")), "RAW_1.xmp");
    EXPECT_EQ(contentOf(path("copies/Trip_2.NEF.xmp")), "RAW_2.NEF.xmp");
}

TEST_F(IngestBatches, RememberEachImportedFile)
{
    for (const char *name : {"NEW_1.JPG", "NEW_2.JPG", "NEW_3.JPG"})
        addPhoto(QString("card/DCIM/100/") + name);
    IngestOrder order = orderOfAll();
    // Leaves only the second photo in the order and returns the former list with all three.
    const QList<IngestFile> all = std::exchange(order.files, {order.files[1]});
    EXPECT_TRUE(run(order).isComplete());
    const ImportedFiles imported = ImportedFiles::of(order.device->identity());
    EXPECT_TRUE(imported.contains(all[1]));
    // One file has the same path but was modified 30 days later, the other has the same name and
    // dates in another folder. Neither may be taken for the imported one. Both dates are moved by
    // the same amount, as they describe one moment.
    IngestFile nextMonth = all[1], inOtherFolder = all[1];
    nextMonth.modified += 30 * 24 * 3600;
    nextMonth.modifiedLocally += 30 * 24 * 3600;
    inOtherFolder.path = "DCIM/101/" + inOtherFolder.name.toUtf8();
    for (const IngestFile &file : {all[0], all[2], nextMonth, inOtherFolder}) {
        EXPECT_TRUE(imported.isNew(file));
        EXPECT_FALSE(imported.contains(file));
    }

    // For a device from which an earlier version imported, only a date is stored.
    const QString card = "card of an earlier version";
    IngestFile older = all[0], newer = all[2];
    older.created = QDateTime({2020, 1, 1}, {12, 0}, Qt::UTC);
    newer.created = older.created.addDays(2);
    EXPECT_TRUE(ImportedFiles::of(card).isNew(older)); // nothing has been imported yet
    // The stored date, January 2, lies between the older photo of January 1 and the newer one of
    // January 3.
    rememberDownloadFrom(card, older.created.addDays(1));
    EXPECT_FALSE(ImportedFiles::of(card).isNew(older));
    for (int opening = 0; opening < 2; ++opening) {
        // Beginning a list settles what is old by the date stored until then. The date is
        // afterwards moved to January 4, past the newer photo, which nevertheless has to be new in
        // the second round, as it was never imported.
        ImportedFiles::beginList(card, {older, newer});
        const ImportedFiles known = ImportedFiles::of(card);
        EXPECT_TRUE(known.isNew(newer));
        // The older photo is in between: not new because of the date, but not known as imported
        // either.
        EXPECT_FALSE(known.isNew(older) || known.contains(older));
        EXPECT_EQ(ImportedFiles::add(card, all[1]), 0);
        rememberDownloadFrom(card, newer.created.addDays(1));
    }
}

TEST_F(IngestBatches, KnowWhetherTheCopyOfAFileStillExists)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/101/IMG_1.JPG");
    // The second order starts as a copy of the first. Removing the last file from one and the
    // first from the other leaves a different photo in each.
    IngestOrder first = orderOfAll(), second = first;
    first.files.removeLast();
    second.files.removeFirst();
    first.nameTemplate = second.nameTemplate = "Trip"; // people delete the copies under their new names
    const auto isGone = [](const IngestOrder &order) { return isMissing(order.files[0]); };
    EXPECT_FALSE(isGone(first)); // nothing is known about it
    run(first);
    EXPECT_FALSE(isGone(first));
    ASSERT_TRUE(QFile::remove(path("copies/Trip.JPG")));
    EXPECT_TRUE(isGone(first));
    // Both photos are called Trip.JPG at the destination. The file that is there now has the
    // content of the second, so it must not make the first look present again.
    run(second); // gets the name of the deleted copy
    EXPECT_FALSE(isGone(second));
    EXPECT_TRUE(isGone(first));
    // A deleted copy doesn't make the photo new: that it was imported is remembered apart from
    // where its copy is.
    EXPECT_TRUE(ImportedFiles::of(first.device->identity()).contains(first.files[0]));
}

TEST_F(IngestBatches, RecognizeACopyByItsPicture)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/100/IMG_2.JPG");
    const IngestOrder order = orderOfAll();
    run(order);
    const QString copy = path("copies/IMG_1.JPG");
    // The length 10 has to be given, because the literal contains a zero byte, at which the text
    // would otherwise end.
    const QByteArray photo = contentOf(copy),
                     caption("\xff\xfe\0\x08"
                             "Sunset",
                         10);
    constexpr qsizetype marker = 2; // a JPEG begins with it
    // Changes before or after the picture data leave a copy recognizable, while another photo, a
    // shortened one or an empty file means that the copy is gone. Cutting off 100 bytes removes
    // the 23 bytes of the path that addPhoto() has appended and 77 bytes of the JPEG itself.
    const struct {
        const char *what;
        QByteArray content;
        bool isGone;
    } cases[] = {
        {"got a caption", photo.first(marker) + caption + photo.sliced(marker), false},
        {"lost the caption of the camera", photo.first(marker) + photo.sliced(marker + 18), false},
        {"got data at its end", photo + "keywords", false},
        {"photo of another camera", contentOf(path("copies/IMG_2.JPG")), true},
        {"cut off", photo.chopped(100), true},
        {"empty", {}, true},
    };
    for (const auto &[what, content, isGone] : cases) {
        writeFile(copy, content);
        EXPECT_EQ(isMissing(order.files[0]), isGone) << what;
    }
    // Some programs replace one of two equal files with a link.
    ASSERT_TRUE(QFile::remove(copy) && QFile::link(path("card/DCIM/100/IMG_1.JPG"), copy));
    EXPECT_TRUE(isMissing(order.files[0]));
}

TEST_F(IngestBatches, GoOnWithCopiesThatACrashHasLeftUnfinished)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/100/IMG_2.JPG");
    IngestOrder order = orderOfAll();
    order.nameTemplate = "Trip";
    order.addsImageIds = true;
    // Both photos want the name Trip.JPG, so the second leftover has the name with a number that
    // the import would have given it.
    const QString leftovers[] = {path("copies/Trip.JPG"), path("copies/Trip 1.JPG")};
    for (int i = 0; i < 2; ++i) {
        const QString photo = path("card/" + order.files[i].path);
        // Recreates the state after the crash: the bytes are copied and the copy is recorded, but
        // it has no image ID yet.
        ASSERT_TRUE(QFile::copy(photo, leftovers[i]));
        ASSERT_EQ(ImportedCopies::add(order.files[i], photo, leftovers[i]), Result::Ok);
    }
    // Since then, people have moved the folder to a larger disk.
    ASSERT_TRUE(QDir().rename(path("copies"), path("larger")) && QFile::link(path("larger"), path("copies")));
    EXPECT_TRUE(run(order).isComplete());
    // Two files, not four: the leftovers were taken over. Their IDs of 32 characters show that
    // they were also completed.
    EXPECT_EQ(copies(), QStringList({"Trip 1.JPG", "Trip.JPG"}));
    for (const QString &copy : leftovers)
        EXPECT_EQ(valueIn(copy, "-ImageUniqueID").size(), 32);

    // People want more copies, or have another card with the same photos. The finished copies are theirs now.
    const QByteArray finished = contentOf(leftovers[0]);
    // Finished copies aren't taken over a second time, so each further run adds two files: 2 + 2 =
    // 4, then 6 with the other card.
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies().size(), 4);
    ASSERT_TRUE(QDir().rename(path("card"), path("another card")));
    order.device = folderDevice(path("another card"));
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies().size(), 6);
    EXPECT_EQ(contentOf(leftovers[0]), finished);
}

TEST_F(IngestBatches, LeaveTheUnfinishedCopiesOfAnotherImportAlone)
{
    for (const char *name : {"IMG_1.JPG", "IMG_2.JPG", "IMG_3.JPG", "IMG_4.JPG", "IMG_5.JPG"})
        addPhoto(QString("card/DCIM/100/") + name);
    IngestOrder order = orderOfAll();
    order.addsImageIds = true;
    UnseenProgress progress;
    const auto importAgain = [&](const IngestFile &file) {
        // Because of the ||, the second import runs only when IMG_1.JPG arrives, in the middle of
        // the first. It has its own callback in run(), so it doesn't start a third.
        EXPECT_TRUE(file.name != "IMG_1.JPG" || run(order).isComplete());
    };
    EXPECT_TRUE(ingest(order, progress, importAgain).isComplete());
    // Five copies from each import. With fewer, one import would have taken over files on which
    // the other was still working.
    EXPECT_EQ(copies().size(), 10);
}

TEST_F(IngestBatches, KnowCopiesThatWereRenamedAndMovedInThisProgram)
{
    // Has to exist before the first move, since it is what keeps the records in step with
    // feMoveItem().
    const Installed<FollowedCopies> follows;
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/100/IMG_2.JPG");
    IngestOrder order = orderOfAll();
    // The import writes through a link, yet placeOf() cuts off the length of the real folder. So
    // the places found must be given without the link.
    order.destination = path("link to copies");
    ASSERT_TRUE(QFile::link(path("copies"), order.destination));
    run(order);
    const auto move = [this](const QString &from, const QString &to) {
        EXPECT_EQ(feMoveItem(path("copies" + from), path("copies" + to)), Result::Ok);
    };
    const auto placeOf = [&](int file) {
        return ImportedCopies().find(order.files[file]).path.sliced(path("copies").size());
    };
    QDir(path("copies")).mkpath("Trips/Rome");
    // The first copy becomes Forum.JPG in Rome, then Rome becomes Roma and Trips becomes Journeys.
    // The record must follow renamed parent folders as well as the file itself.
    move("/IMG_1.JPG", "/Trips/Rome/Forum.JPG");
    move("/Trips/Rome", "/Trips/Roma");
    // The second copy takes the name that the first one had at the start. Records that were
    // matched by old names would now mix up the two.
    move("/IMG_2.JPG", "/IMG_1.JPG"); // doesn't follow the first one
    move("/Trips", "/Journeys");
    EXPECT_EQ(placeOf(0), "/Journeys/Roma/Forum.JPG");
    EXPECT_EQ(placeOf(1), "/IMG_1.JPG");
    // A direct system call, of which the program isn't told. The copy has the right content but
    // isn't where the record says.
    EXPECT_EQ(::rename(path("copies/IMG_1.JPG").toUtf8(), path("copies/Sunset.JPG").toUtf8()), 0);
    EXPECT_TRUE(isMissing(order.files[1])) << "another program has renamed it";

    // Leads from "copies" back to the place of the original on the card. The original is removed
    // first so that the copy can move there.
    const QString original = "/../card/" + order.files[0].path;
    ASSERT_TRUE(QFile::remove(path("copies" + original)));
    move("/Journeys/Roma/Forum.JPG", original);
    // Given the device, the search can tell that the copy now lies on the card itself. Such a file
    // must count as missing.
    EXPECT_EQ(ImportedCopies(order.device).find(order.files[0]).state, ImportedCopies::State::Missing)
        << "people would delete their only copy";
}

TEST_F(IngestBatches, CopyAnyNumberOfFilesWithTheSameName)
{
    // The plain name and the numbers 1 to 100 make 101 names, so the last two of the 103 files
    // need names of another kind.
    constexpr int files = 103; // new names end with a number up to 100
    for (int folder = 0; folder < files; ++folder) {
        QDir(path("card")).mkpath(QString::number(folder));
        addPhoto(QString("card/%1/cover.jpg").arg(folder));
    }
    IngestOrder order = orderOfAll();
    order.nameTemplate = "[name]";
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies().size(), files);
}

// The last import was interrupted just after it had copied the raw photo.
TEST_F(IngestBatches, CopyNothingTwice)
{
    for (const char *name : {"IMG_1.CR2", "IMG_1.JPG", "IMG_1.xmp"})
        writeFile(path("card/DCIM/100/") + name, name);
    // Each file on the card contains its own name. So "IMG_1 1.CR2" is recognizable as the copy of
    // the raw photo, while IMG_1.CR2 merely has its name.
    writeFile(path("copies/IMG_1.CR2"), "another photo");
    writeFile(path("copies/IMG_1 1.CR2"), "IMG_1.CR2");
    IngestOrder order = orderOfAll();
    // The raw photo isn't copied again, and the JPEG and the sidecar take over the number 1 of its
    // copy, so that the three stay together.
    const QStringList expected = {"IMG_1 1.CR2", "IMG_1 1.JPG", "IMG_1 1.xmp", "IMG_1.CR2"};
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies(), expected);
    // An edited sidecar no longer equals the one on the card. It must neither be overwritten nor
    // get a second copy beside it.
    writeFile(path("copies/IMG_1 1.xmp"), "edited since");
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies(), expected);
    EXPECT_EQ(contentOf(path("copies/IMG_1 1.xmp")), "edited since");

    order.nameTemplate = "Trip";
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(copies().size(), 7) << "copies with new names are wanted besides the old ones";

    order.nameTemplate = {};
    // Source and destination are the same folder now. Each original is found there with equal
    // content, but only a separate file may count as its copy.
    order.destination = path("card/DCIM/100");
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(contentOf(path("card/DCIM/100/IMG_1 1.CR2")), "IMG_1.CR2") << "no file is a copy of itself";
}

TEST_F(IngestBatches, KnowImportedPhotosInAnotherTimeZoneFromNewOnesWithTheirNames)
{
    // Stands in for the time zone of the system kernel, which is separate from the zone of the
    // process set by TimeZone below.
    struct KernelZone : platform::FileLayer {
        KernelZone() { platform::setFileLayer(this); }
        ~KernelZone() override { platform::setFileLayer(nullptr); }
        int kernelTimeZone() override { return seconds; }
        int seconds = 0;
    } kernel;
    constexpr int hour = 3600;
    const IngestDevice::Ref card = folderDevice(path("card"));
    // Reads the same folder as the card does, but through the class for cameras, so the same files
    // serve for both kinds of device.
    const auto camera = std::make_shared<TavConnectedCamera>(
        platform::ConnectedCamera{"Directory Browse", "disk:" + QFile::encodeName(path("card"))});
    // The journey leads from one hour ahead of UTC to nine hours ahead. The kernel's zone goes
    // from 0 to 9 hours, so local times on a FAT card appear 9 hours earlier in Unix time. A
    // camera with local time goes from 1 to 9 hours, a difference of 8.
    const struct {
        const char *name;
        IngestDevice::Ref device;
        int shift; // of all dates, in Unix time, by the journey below
    } cases[] = {
        {"exFAT card", card, 0},
        {"FAT card", card, -9 * hour},
        {"camera with Unix time", camera, 0},
        {"camera with local time", camera, -8 * hour},
    };
    for (const auto &[name, device, shift] : cases) {
        SCOPED_TRACE(name);
        const auto filesShiftedBy = [&](int seconds) {
            // Names and sizes are the same in each call, so that only the dates, seven seconds
            // apart, can tell old photos from new ones.
            for (int number = 0; number < 3; ++number) {
                const QString photo = path("card/DCIM/100/IMG_%1.ARW").arg(number);
                writeFile(photo, "raw photos of the same size");
                QFile file(photo);
                EXPECT_TRUE(file.open(QFile::ReadWrite));
                const qint64 taken = 1'709'632'800 + number * 7 + seconds;
                EXPECT_TRUE(file.setFileTime(
                    QDateTime::fromSecsSinceEpoch(taken), QFileDevice::FileModificationTime));
            }
            return orderOfAll(device).files;
        };
        {
            // In a zone string of this form, the sign is the reverse of the usual one: HOME-1 is
            // one hour ahead of UTC. The block ends this zone before the next one begins.
            const TimeZone home("HOME-1");
            kernel.seconds = 0;
            // Only the first two of the three photos are imported, so the third has to be new
            // after the journey.
            for (const IngestFile &file : filesShiftedBy(0).first(2))
                ASSERT_EQ(ImportedFiles::add(name, file), 0);
        }
        const TimeZone away("AWAY-9");
        kernel.seconds = 9 * hour;
        const QList<IngestFile> files = filesShiftedBy(shift);
        const ImportedFiles imported = ImportedFiles::of(name);
        EXPECT_TRUE(imported.contains(files[0]) && imported.contains(files[1]));
        EXPECT_TRUE(imported.isNew(files[2]));
        // Five hours and a day are whole hours, like a change of zone, and must still not be
        // mistaken for one. The numbers of the camera have started again, so name and size are no
        // help.
        for (const int later : {2, hour / 4, 5 * hour, 24 * hour}) { // after the card was erased
            IngestFile file = files[0];
            file.modified += later;
            file.modifiedLocally += later;
            EXPECT_TRUE(imported.isNew(file)) << later;
        }
    }
}

TEST_F(IngestBatches, EndedBeforeAllFilesAreListedLeaveOldPhotosOld)
{
    for (const char *name : {"OLD.JPG", "NOW.JPG", "NEW.JPG"})
        addPhoto(QString("card/DCIM/100/") + name);
    // The sorted list is NEW, NOW, OLD, so all[0] is the new photo, all[1] the imported one and
    // all[2] the old one.
    IngestOrder order = orderOfAll(); // in alphabetical order
    QList<IngestFile> all = order.files;
    const QDateTime lastImport({2020, 1, 1}, {12, 0}, Qt::UTC);
    all[2].created = lastImport.addDays(-1);
    const QString card = order.device->identity();
    rememberDownloadFrom(card, lastImport); // by an earlier version
    // Imports one photo before beginList() has been called. The entry this makes must not hide the
    // date of the last import, or the old photo would turn new once the list is begun.
    order.files = {all[1]};
    EXPECT_TRUE(run(order).isComplete());
    ImportedFiles::beginList(card, all);
    const ImportedFiles imported = ImportedFiles::of(card);
    EXPECT_TRUE(imported.isNew(all[0]));
    EXPECT_TRUE(imported.contains(all[1]));
    EXPECT_FALSE(imported.isNew(all[2]));
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(lastDownloadFrom(card), order.listed);
}

TEST_F(IngestBatches, CopyNothingFromAnotherCardInTheSamePlace)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    const IngestOrder order = orderOfAll();
    for (const bool hasSameNumbers : {true, false}) {
        if (hasSameNumbers) { // as in the same reader
            // The folder keeps its path and its numbers, but without this file it no longer counts
            // as the card that was listed.
            QFile::remove(path("card/.tavrolind.ulvanor.volinfo.xml"));
        } else {
            // The second round puts a different folder in the same place, with a photo of the same
            // path and content. Nothing about the photo itself reveals the exchange.
            QDir(m_folder.path()).rename("card", "first card");
            QDir(m_folder.path()).mkpath("card/DCIM/100");
            addPhoto("card/DCIM/100/IMG_1.JPG");
        }
        const IngestReport report = run(order);
        EXPECT_EQ(report.missing, 1);
        EXPECT_THAT(copies(), testing::IsEmpty());
        // A photo that wasn't copied must not be remembered, or it would be passed over when the
        // right card is back.
        EXPECT_FALSE(ImportedFiles::of(order.device->identity()).contains(order.files.first()));
    }
}

TEST_F(IngestBatches, CopyFromAFolderWhoseInodeNumberHasChanged) // as on a FAT card when memory gets scarce
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    const IngestOrder order = orderOfAll();
    const std::filesystem::path folder = path("card").toStdString(), before = path("before").toStdString();
    // The date has to be read before the contents are moved and set again after that, because
    // every move into the folder changes it.
    const auto date = std::filesystem::last_write_time(folder);
    std::filesystem::rename(folder, before);
    std::filesystem::create_directory(folder);
    // Moves hidden files too, so the new folder differs from the old one in its inode number but
    // not in what it contains.
    for (const auto &inside : std::filesystem::directory_iterator(before))
        std::filesystem::rename(inside, folder / inside.path().filename());
    std::filesystem::last_write_time(folder, date);
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_THAT(copies(), ElementsAre("IMG_1.JPG"));
}

// When looking for an unused name, the file itself doesn't count.
TEST_F(IngestBatches, LeaveAFileAloneIfItsNewNameIsTheOldOne)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    addPhoto("card/DCIM/101/IMG_1.JPG");
    // A blank template counts as none, so both rounds must give the same names: the second
    // IMG_1.JPG gets a number, the first doesn't get one for its own sake.
    for (const QString nameTemplate : {"[name]", " "}) {
        IngestOrder order = orderOfAll();
        order.nameTemplate = nameTemplate;
        EXPECT_TRUE(run(order).isComplete());
        EXPECT_THAT(copies(), ElementsAre("IMG_1 1.JPG", "IMG_1.JPG")) << qPrintable(nameTemplate);
        // Empties the destination for the next round, where earlier copies would otherwise change
        // the names.
        QDir(path("copies")).removeRecursively();
        QDir(m_folder.path()).mkpath("copies");
    }
}

TEST_F(IngestBatches, KeepARawPhotoAndItsJpegTogetherIfOneNameIsTaken)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeFile(path("card/DCIM/100/IMG_1.CR2"), "raw");
    for (const QString nameTemplate : {"", "[name]", "Trip"}) {
        const QString name = nameTemplate == "Trip" ? "Trip" : "IMG_1";
        // Only the name of the JPEG is taken, the raw photo could have its own. Both must still
        // get the number 1, as they belong together by their name.
        writeFile(path("copies/" + name + ".JPG"), "another photo");
        IngestOrder order = orderOfAll();
        order.nameTemplate = nameTemplate;
        EXPECT_TRUE(run(order).isComplete());
        EXPECT_THAT(copies(), ElementsAre(name + " 1.CR2", name + " 1.JPG", name + ".JPG"));
        QDir(path("copies")).removeRecursively();
        QDir(m_folder.path()).mkpath("copies");
    }
}

TEST_F(IngestBatches, WritePresetAndImageIdBeforeTheNewName)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeRawPhoto(path("card/DCIM/100/IMG_2.NEF"), quarteredPicture(64, 48));
    madeByFfmpeg(path("card/DCIM/101/clip.mov"), "-f lavfi -i testsrc=s=64x48:d=1");
    IngestOrder order = orderOfAll();
    order.xmpPreset = emptyPreset();
    setValueInPreset(order.xmpPreset, "xmpCity", "Kiel");
    order.addsImageIds = true;
    order.nameTemplate = "Trip_[index]";
    EXPECT_TRUE(run(order).isComplete());
    // Without a start number, counting begins at 0. The JPEG takes the preset into itself, while
    // the raw photo and the film get sidecars. The image ID of the raw photo, however, is in the
    // file, as the checks below show.
    EXPECT_THAT(copies(), ElementsAre("Trip_0.JPG", "Trip_1.NEF", "Trip_1.xmp", "Trip_2.mov", "Trip_2.xmp"));

    for (const char *name : {"Trip_0.JPG", "Trip_1.xmp", "Trip_2.xmp"})
        EXPECT_EQ(valueIn(path("copies/") + name, "-XMP:City"), "Kiel") << name;
    for (const char *name : {"Trip_0.JPG", "Trip_1.NEF"})
        EXPECT_THAT(valueIn(path("copies/") + name, "-ImageUniqueID").toStdString(),
            testing::MatchesRegex("[0-9a-f]{32}"))
            << name;
}

// If imported alone, each of them would use IMG_1.xmp.
TEST_F(IngestBatches, GiveEachFileOfTheSameNameItsOwnSidecar)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeRawPhoto(path("card/DCIM/100/IMG_1.NEF"), quarteredPicture(64, 48));
    writeRawPhoto(path("card/DCIM/100/IMG_1.DNG"), quarteredPicture(64, 48));
    madeByFfmpeg(path("card/DCIM/100/IMG_1.mov"), "-f lavfi -i testsrc=s=64x48:d=1");
    IngestOrder order = orderOfAll();
    order.xmpPreset = emptyPreset();
    setValueInPreset(order.xmpPreset, "xmpCity", "Kiel");
    // Three sidecars for four files: the JPEG holds the preset itself, so one of the other three
    // can have the short name, and the rest keep their endings in the names of their sidecars.
    const QStringList sidecars = {"1.NEF.xmp", "1.mov.xmp", "1.xmp"};
    for (const QString start : {"IMG_", "Trip_"}) {
        order.nameTemplate = start == "Trip_" ? "Trip_[index]" : QString();
        // Makes the new names end with 1 like the original ones, so that one list of expected
        // endings serves for both rounds. All four files share this number.
        order.startNumber = "1";
        const IngestReport report = run(order);
        EXPECT_TRUE(report.isComplete());
        EXPECT_EQ(report.whyUnchanged, QString());
        EXPECT_THAT(copies(),
            ElementsAre(start + "1.DNG", start + "1.JPG", start + "1.NEF", start + sidecars[0],
                start + "1.mov", start + sidecars[1], start + sidecars[2]));
        for (const QString &sidecar : sidecars)
            EXPECT_EQ(valueIn(path("copies/" + start + sidecar), "-XMP:City"), "Kiel") << qPrintable(sidecar);
        QDir(path("copies")).removeRecursively();
        QDir(m_folder.path()).mkpath("copies");
    }
}

TEST_F(IngestBatches, ReportFilesThatCouldNotBeChanged)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    // Isn't a JPEG in spite of its name, so no ID can be written into it. It still has to be
    // copied byte for byte.
    writeFile(path("card/DCIM/100/IMG_2.JPG"), "damaged");
    IngestOrder order = orderOfAll();
    order.addsImageIds = true;
    IngestReport report = run(order);
    EXPECT_TRUE(report.isComplete()); // both files were copied
    EXPECT_EQ(report.unchanged, 1);
    EXPECT_THAT(report.whyUnchanged.toStdString(), testing::HasSubstr("'IMG_2.JPG'"));
    EXPECT_EQ(contentOf(path("copies/IMG_2.JPG")), "damaged");

    order.addsImageIds = false;
    // Longer than file systems usually allow. The copies fall back to their old names, which the
    // first run has taken already, hence the number 1 in each.
    order.nameTemplate = QString(300, 'x');
    report = run(order);
    EXPECT_TRUE(report.isComplete());
    EXPECT_EQ(report.unchanged, 2);
    EXPECT_THAT(report.whyUnchanged.toStdString(), testing::HasSubstr("The name is too long."));
    EXPECT_THAT(copies(), ElementsAre("IMG_1 1.JPG", "IMG_1.JPG", "IMG_2 1.JPG", "IMG_2.JPG"));
}

// The mount point stays behind as a folder on the system disk.
TEST_F(IngestBatches, StopWhenTheTargetVolumeIsUnmounted)
{
    const QTemporaryDir memory("/dev/shm/ingest");
    platform::FileId there, here;
    // Only two different mounts can show whether a change of volume is noticed.
    if (platform::fileId(memory.path().toUtf8(), &there) != 0
        || platform::fileId(m_folder.path().toUtf8(), &here) != 0 || there.mount == here.mount)
        GTEST_SKIP() << "there is no second volume";
    for (int number = 1; number < 60; ++number)
        addPhoto(QString("card/DCIM/100/IMG_%1.JPG").arg(number));
    IngestOrder order = orderOfAll();
    order.destination = path("volume");
    // The link plays the part of the mount point: pointing it elsewhere is like unmounting the
    // volume.
    ASSERT_TRUE(QFile::link(memory.path(), order.destination));
    order.subFolders = DatedFolders::Year;
    for (IngestFile &file : order.files)
        file.created = QDateTime({2024, 3, 5}, {12, 0}, Qt::UTC);
    const IngestReport report = ingest(order, m_progress, [&](const IngestFile &file) {
        m_arrived << file.name;
        // Tests for exactly 3 so that the exchange happens once, although further files may be
        // reported afterwards. From then on, the destination leads to a folder on the system disk.
        if (m_arrived.size() == 3) {
            EXPECT_TRUE(QFile::remove(order.destination));
            EXPECT_TRUE(QFile::link(path("copies"), order.destination));
        }
    });
    EXPECT_EQ(report.result, Result::NoSuchVolume);
    EXPECT_EQ(report.missing, order.files.size() - m_arrived.size());
    EXPECT_THAT(report.reason.toStdString(), testing::HasSubstr("is no longer there"));
    // Whatever was reported as arrived must be on the volume, and "copies" must have stayed empty.
    // The date isn't stored, because the import was incomplete.
    for (const QString &name : m_arrived)
        EXPECT_TRUE(QFile::exists(memory.filePath("2024/" + name))) << qPrintable(name);
    EXPECT_FALSE(lastDownloadFrom(order.device->identity()).isValid());
    EXPECT_THAT(copies(), testing::IsEmpty());

    // The volume is back. What had been copied ahead doesn't count, so it must not stay there either.
    ASSERT_TRUE(QFile::remove(order.destination));
    ASSERT_TRUE(QFile::link(memory.path(), order.destination));
    platform::UnfinishedFile::removeLeft();
    const QDir year(memory.filePath("2024"));
    const auto files = [&] { return year.entryList(QDir::Files | QDir::Hidden).size(); };
    // Clearing away may take a while, so the test waits until just the reported files remain,
    // hidden ones included.
    EXPECT_TRUE(QTest::qWaitFor([&] { return files() == m_arrived.size(); }, 30'000)) << files();
    // Only the rest is ordered again. Together with the files that had arrived, this must make 59,
    // without duplicates.
    order.files.removeIf([&](const IngestFile &file) { return m_arrived.contains(file.name); });
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_EQ(files(), 59);
}

TEST_F(IngestBatches, DoNotTouchSidecarsOfOtherFiles)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeFile(path("copies/IMG_1.NEF"), "raw");
    // By its name, this sidecar would suit IMG_1.JPG as well, but it lies beside a raw photo that
    // was there first. The ID must go into the new copy and leave the sidecar alone.
    writeFile(path("copies/IMG_1.xmp"), "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>");
    IngestOrder order = orderOfAll();
    order.nameTemplate = "Trip";
    order.addsImageIds = true;
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_THAT(copies(), ElementsAre("IMG_1.NEF", "IMG_1.xmp", "Trip.JPG"));
}

TEST_F(IngestBatches, DoNotTakeOverSidecarsOfOtherFiles)
{
    const Installed<XmpSidecars> sidecars;
    addPhoto("card/DCIM/100/IMG_1.JPG");
    IngestOrder order = orderOfAll();
    // The first round copies under the old name, the second under a new one, as the template is
    // set at the end of the loop. In both, a raw photo with a sidecar is already waiting under the
    // same name.
    for (const QString name : {"IMG_1", "Trip"}) {
        const QString copy = path("copies/" + name), sidecar = copy + ".xmp";
        writeFile(copy + ".NEF", "raw");
        writeFile(sidecar, "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>");
        EXPECT_TRUE(run(order).isComplete());
        EXPECT_TRUE(xmpSidecarBelongsToMediaFile(copy + ".NEF", sidecar));
        EXPECT_FALSE(xmpSidecarBelongsToMediaFile(copy + ".JPG", sidecar));
        order.nameTemplate = "Trip";
    }
}

TEST_F(IngestBatches, TakeTheEditsOfOtherProgramsAlong)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    // Three ways to derive a name from that of the photo: appended to the whole name, with another
    // ending, and with a number inside. The photo's part must be replaced in each, and the rest
    // kept.
    for (const char *edits : {"IMG_1.JPG.dop", "IMG_1.AAE", "IMG_1_01.JPG.xmp"})
        writeFile(path(QString("card/DCIM/100/") + edits), "edits");
    IngestOrder order = orderOfAll();
    order.nameTemplate = "Trip";
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_THAT(copies(), ElementsAre("Trip.AAE", "Trip.JPG", "Trip.JPG.dop", "Trip_01.JPG.xmp"));
}

TEST_F(IngestBatches, DoNotShareSidecarsWithOtherFiles)
{
    addPhoto("card/DCIM/100/IMG_1.JPG");
    writeFile(path("card/DCIM/100/IMG_1.xmp"), "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>");
    // A copy called IMG_1.xmp would be taken for the sidecar of this raw photo too. The longer
    // name IMG_1.JPG.xmp belongs to the JPEG alone. The same goes for Trip.
    writeFile(path("copies/IMG_1.NEF"), "raw");
    writeFile(path("copies/Trip.NEF"), "raw");
    IngestOrder order = orderOfAll();
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_THAT(copies(), ElementsAre("IMG_1.JPG", "IMG_1.JPG.xmp", "IMG_1.NEF", "Trip.NEF"));
    order.nameTemplate = "Trip";
    EXPECT_TRUE(run(order).isComplete());
    EXPECT_THAT(copies(),
        ElementsAre("IMG_1.JPG", "IMG_1.JPG.xmp", "IMG_1.NEF", "Trip.JPG", "Trip.JPG.xmp", "Trip.NEF"));
}

TEST_F(IngestBatches, CountOnlyFilesThatHaveArrived)
{
    for (int number = 1; number < 40; ++number)
        addPhoto(QString("card/DCIM/100/IMG_%1.JPG").arg(number, 2, 10, QChar('0')));
    const IngestOrder order = orderOfAll();
    // Holds for each kind of interruption: reported files and existing copies are the same, each
    // copy is whole, and no date is stored. It then empties the folder and the list for the next
    // case.
    const auto expectOnlyWholeFiles = [&](const IngestReport &report) {
        EXPECT_EQ(report.missing, order.files.size() - m_arrived.size());
        EXPECT_EQ(copies(), m_arrived);
        for (const QString &name : copies())
            EXPECT_EQ(contentOf(path("copies/" + name)), contentOf(path("card/DCIM/100/" + name)));
        EXPECT_FALSE(lastDownloadFrom(order.device->identity()).isValid());
        QDir(path("copies")).removeRecursively();
        QDir(m_folder.path()).mkpath("copies");
        m_arrived.clear();
    };
    {
        const DiskThatGetsFull disk;
        const IngestReport report = run(order);
        EXPECT_EQ(report.result, Result::OutOfSpace);
        EXPECT_THAT(report.reason.toStdString(), testing::HasSubstr("IMG_"));
        expectOnlyWholeFiles(report);
    }
    const IngestReport cancelled = ingest(order, m_progress, [&](const IngestFile &file) {
        m_arrived << file.name;
        // The file must be on record by the time its arrival is reported, not only at the end of
        // the import.
        EXPECT_TRUE(ImportedFiles::of(order.device->identity()).contains(file)) << "even after a crash";
        if (m_arrived.size() == 3)
            m_progress.cancel();
    });
    EXPECT_EQ(cancelled.result, Result::Cancelled);
    expectOnlyWholeFiles(cancelled);

    // The progress of the fixture stays cancelled, so the last import needs one of its own.
    UnseenProgress progress;
    const IngestReport pulledOut = ingest(order, progress, [this](const IngestFile &file) {
        m_arrived << file.name;
        if (m_arrived.size() == 3) {
            EXPECT_TRUE(QDir().rename(path("card"), path("pulled out")));
        }
    });
    // The card must be back before the check, which compares the copies with the originals on it.
    EXPECT_TRUE(QDir().rename(path("pulled out"), path("card")));
    EXPECT_NE(pulledOut.result, Result::Ok);
    expectOnlyWholeFiles(pulledOut);
}

TEST_F(IngestBatches, GoOnWithTheMissingFilesAfterAnInterruption)
{
    constexpr int photos = 60;
    for (int number = 0; number < photos; ++number)
        addPhoto(QString("card/DCIM/100/IMG_%1.JPG").arg(number));
    TavImageCapture &window = openWindow();
    // The destination can't be chosen during an import, so this button tells when one has ended.
    const auto hasEnded = [&] { return control(window, "Choose...").isEnabled(); };
    auto &grid = dynamic_cast<IngestGrid &>(control<QWidget>(window, "Files to import"));
    QStringList messages;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    });
    grid.selectAll();
    {
        // The disk is full for the first import only. The layer must be gone before the second
        // one, which has to copy the rest.
        const DiskThatGetsFull disk;
        control(window, "Import").click();
        ASSERT_TRUE(waitUntil(hasEnded));
    }
    const auto missing = photos - copies().size();
    // At least one photo has to have arrived, or the test would say nothing about going on.
    EXPECT_LT(missing, photos);
    EXPECT_EQ(messages, QStringList(QString("%1 files were not imported.").arg(missing)));
    // The selection has shrunk to the missing photos, so another click on "Import" is enough to
    // fetch them.
    EXPECT_EQ(grid.selectedFiles().size(), missing);
    for (const IngestFile &file : grid.selectedFiles())
        EXPECT_FALSE(QFile::exists(path("copies/" + file.name))) << qPrintable(file.name);

    // People close the window during the second import. When they open it again, the rest is selected as new.
    control(window, "Import").click();
    // Closing the window doesn't stop the import. The window that opens again is the same one.
    window.close();
    openWindow();
    ASSERT_TRUE(waitUntil(hasEnded));
    EXPECT_EQ(copies().size(), photos);
    EXPECT_EQ(grid.selectedFiles().size(), 0);
    window.close();
    // The settings outlive the test, so they are put back to keep others unaffected.
    Pref<QVariantMap>{"icfiPrefsRecord"}.reset();
}

TEST_F(IngestBatches, SayBeforeAndAfterWhatCouldNotBeRead)
{
    for (const char *photo : {"100/IMG_1.JPG", "100/IMG_2.JPG", "102/IMG_3.JPG"}) {
        QDir(path("card/DCIM")).mkpath(QFileInfo(photo).path());
        addPhoto(QString("card/DCIM/") + photo);
    }
    // Can't be opened either, but it must not be listed among the unread parts.
    QDir(path("card")).mkpath("lost+found");
    // Has to be in place before the window lists the card, since the damage shows while listing.
    const DamagedCard damaged;
    TavImageCapture &window = openWindow();
    const QString unread = "These parts of 'card' could not be read:",
                  parts = "DCIM/100/IMG_2.JPG\nDCIM/101\nDCIM/102";
    EXPECT_TRUE(std::ranges::any_of(window.findChildren<QLabel *>(),
        [&](const QLabel *label) { return label->isVisible() && label->text() == unread + '\n' + parts; }));
    Alert told;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        told = alert;
        return AlertAnswer::FirstButton;
    });
    control(window, "Import").click();
    // The message is null until the alert has come, which makes it a sign to wait for.
    ASSERT_TRUE(waitUntil([&] { return !told.message.isNull(); }));
    EXPECT_EQ(told.message, unread);
    EXPECT_EQ(told.information, parts);
    EXPECT_EQ(copies(), QStringList("IMG_1.JPG"));
    window.close();
    Pref<QVariantMap>{"icfiPrefsRecord"}.reset();
}

TEST_F(IngestBatches, NumberTheBurstsOfACameraInOrder)
{
    for (const char *photo : {"IMG_9.JPG", "IMG_10.JPG", "IMG_11.JPG"}) {
        addPhoto(QString("card/DCIM/100/") + photo);
        QFile file(path(QString("card/DCIM/100/") + photo));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // All three photos get the same second, so the date can't order them. By letters, IMG_10
        // would come before IMG_9. The numbers in the names have to decide.
        ASSERT_TRUE(file.setFileTime(QDateTime({2024, 3, 5}, {10, 20, 30}), QFile::FileModificationTime));
    }
    TavImageCapture &window = openWindow();
    control<QCheckBox>(window, "Rename").setChecked(true);
    control<QLineEdit>(window, "Rename").setText("Trip_[index]");
    control(window, "Import").click();
    ASSERT_TRUE(waitUntil([&] { return control(window, "Choose...").isEnabled(); }));
    EXPECT_THAT(copies(), ElementsAre("Trip_0.JPG", "Trip_1.JPG", "Trip_2.JPG"));
    EXPECT_EQ(contentOf(path("copies/Trip_0.JPG")), contentOf(path("card/DCIM/100/IMG_9.JPG")));
    EXPECT_EQ(contentOf(path("copies/Trip_2.JPG")), contentOf(path("card/DCIM/100/IMG_11.JPG")));
    window.close();
    // The window lives on after the test and would otherwise rename the files of the next one.
    control<QCheckBox>(window, "Rename").setChecked(false);
    Pref<QVariantMap>{"icfiPrefsRecord"}.reset();
}

TEST(IngestGrids, KeepTheirSelectionWhileFilesArrive)
{
    const auto file = [](quint32 id, const QString &name, int day) {
        return IngestFile{.id = id, .name = name, .created = QDateTime({2024, 3, day}, {12, 0}, Qt::UTC)};
    };
    const auto names = [](const QList<IngestFile> &files) {
        QStringList names;
        for (const IngestFile &file : files)
            names << file.name;
        return names.join(' ');
    };
    IngestGrid grid;
    int told = 0;
    grid.selectionHasChanged = [&] { ++told; };
    grid.addFiles({file(1, "B.JPG", 5), file(2, "C.JPG", 7)});
    grid.selectFiles([](const IngestFile &file) { return file.name == "B.JPG"; });
    // The new files are sorted in around B.JPG, which moves to another row. The selection has to
    // stay with the file and not with the row.
    grid.addFiles({file(3, "D.JPG", 6), file(4, "A.JPG", 5), file(5, "B.CR2", 5), file(6, "E.JPG", 1)});
    EXPECT_EQ(names(grid.selectedFiles()), "B.JPG");
    grid.selectAll();
    // The latest day comes first, and names decide within a day: C of the 7th, D of the 6th, then
    // A.JPG, B.CR2 and B.JPG of the 5th, and E of the 1st.
    EXPECT_EQ(names(grid.selectedFiles()), "C.JPG D.JPG A.JPG B.CR2 B.JPG E.JPG");
    // Forgets earlier calls, so the count below speaks for the removal alone. It takes away C.JPG
    // and B.CR2, both of them selected.
    told = 0;
    grid.removeFiles({2, 5});
    EXPECT_EQ(names(grid.selectedFiles()), "D.JPG A.JPG B.JPG E.JPG");
    EXPECT_GT(told, 0);
}

TEST(DatedFolders, FollowTheStoredScheme)
{
    const QDate day(2024, 3, 5);
    // The position in this list is the stored number of the scheme, so the order must not change.
    // Numbers outside the known schemes, and a missing date, give no subfolder.
    const char *const expected[] = {"", "", "2024/03/05", "2024/03-05", "2024/2024-03-05",
        "2024/2024-03/2024-03-05", "03/05", "03-05", "2024", ""};
    for (int scheme = 0; scheme < int(std::size(expected)); ++scheme)
        EXPECT_EQ(DatedFolders::pathFor(scheme, day), expected[scheme]) << scheme;
    EXPECT_EQ(DatedFolders::pathFor(-1, day), "");
    EXPECT_EQ(DatedFolders::pathFor(2, {}), "");
}

TEST(IngestOptions, KeepTheDestinationWhileItsDiskIsMissing)
{
    IngestSettings settings("icPrefsRecord");
    settings.set(IngestChoice::Destination, QString("/media/ann/Photos"));
    IngestOptions options(settings, [](const QString &) {});
    // Declared after the options, so it is destroyed before them.
    const std::unique_ptr<QWidget> pane(settingsPane({options.controls()}));
    EXPECT_EQ(options.order()->destination, "/media/ann/Photos");
    Pref<QVariantMap>{"icPrefsRecord"}.reset();
}

TEST(IngestOptions, KnowWhichFilesAreAlreadyAtTheDestination)
{
    const QTemporaryDir folder;
    // Only folders are made, no photos: the answer depends on paths and dates alone.
    QDir(folder.path()).mkpath("Photos/Sorted/2024");
    constexpr int none = DatedFolders::None, byYear = DatedFolders::Year;
    const struct {
        const char *source, *destination;
        int dated;
        const char *file;
        bool isThere;
    } cases[] = {
        {"Photos", "Photos/Sorted", none, "IMG_1.JPG", false},
        {"Photos", "Photos/Sorted", none, "Sorted/IMG_1.JPG", true},
        {"Photos", "Photos/Sorted", byYear, "Sorted/Rome/IMG_1.JPG", true},
        {"Photos", "Photos", byYear, "IMG_1.JPG", false}, // people sort the folder itself
        {"Photos", "Photos", byYear, "2024/IMG_1.JPG", true},
        {"Photos/Sorted", "Photos", none, "IMG_1.JPG", false},
        {"Photos/Sorted/2024", "Photos/Sorted", byYear, "IMG_1.JPG", true},
        {"Photos", "elsewhere", none, "IMG_1.JPG", false},
    };
    for (const auto &[source, destination, dated, file, isThere] : cases) {
        IngestSettings settings("icPrefsRecord");
        settings.set(IngestChoice::Destination, folder.filePath(destination));
        settings.set(IngestChoice::SubFolders, dated);
        IngestOptions options(settings, [](const QString &) {});
        const std::unique_ptr<QWidget> pane(settingsPane({options.controls()}));
        const IngestFile photo{.path = file, .created = QDateTime({2024, 3, 5}, {12, 0}, Qt::UTC)};
        EXPECT_EQ(options.filesAtDestination(folder.filePath(source))(photo), isThere)
            << source << ' ' << file;
    }
    Pref<QVariantMap>{"icPrefsRecord"}.reset();
}

TEST(IngestSettings, AreSeparateForEachWindow)
{
    using namespace IngestChoice;
    const Pref<QString> former{"ICRenameString"}; // used by earlier versions
    former.set("Old_[index]");
    IngestSettings cameras("icPrefsRecord"), folders("icfiPrefsRecord");
    // As long as a window has no template of its own, the former setting applies. It doesn't
    // switch renaming on.
    EXPECT_EQ(cameras.get(Template), "Old_[index]");
    EXPECT_FALSE(cameras.get(Renames));
    EXPECT_EQ(cameras.get(SubFolders), 0);
    cameras.set(Template, QString("Trip_[index]"));
    cameras.set(Renames, true);
    cameras.set(SubFolders, 5);
    // Adds 32 folders, of which the 30 latest are kept, newest first: /31 down to /2. Adding /10
    // again must not bring it to the front.
    for (int number = 0; number < 32; ++number)
        cameras.addRecentFolder(QString("/%1").arg(number));
    cameras.addRecentFolder("/10"); // stays where it is in the list

    // A new object can know these values only from the stored settings. The other window still has
    // the former template, so nothing was written for it.
    const IngestSettings next("icPrefsRecord");
    EXPECT_EQ(next.get(Template), "Trip_[index]");
    EXPECT_TRUE(next.get(Renames));
    EXPECT_EQ(next.get(SubFolders), 5);
    EXPECT_EQ(next.get(RecentFolders).size(), 30);
    EXPECT_EQ(next.get(RecentFolders).first(), "/31");
    EXPECT_EQ(folders.get(Template), "Old_[index]");
    former.reset();
    for (const char *key : {"icPrefsRecord", "icfiPrefsRecord"})
        Pref<QVariantMap>{key}.reset();
}
