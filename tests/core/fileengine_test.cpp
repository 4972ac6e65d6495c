/*
 * Tests the file functions on real files in a temporary folder: opening, reading and writing,
 * copying, moving and the Trash with its sidecars. Where a real disk can't be made to misbehave on
 * demand, a FileLayer is put between the engine and the system calls to interrupt writes or refuse
 * renames. The Trash tests point XDG_DATA_HOME into the temporary folder, so the user's own Trash
 * isn't touched, and set it back at the end. That variable, the umask, the user id and the file
 * layer belong to the whole process, so each test that changes one has to restore it.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/files/stringfiles.h"
#include "core/files/trash.h"
#include "support/faultydisk.h"

#include <QDir>
#include <QFile>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>

// Each test gets a folder of its own, which is removed with its content afterwards.
class FileEngine : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    // Returns an open file that the caller has to close. Its position is at the end of the
    // content. The checks are EXPECT because ASSERT can't be used in a function that returns a
    // value.
    int create(const QString &name, QByteArrayView content = {})
    {
        int file;
        EXPECT_EQ(feCreateAndOpenFile(path(name), &file), 0);
        EXPECT_EQ(feWriteToFile(file, 0, content.size(), content.data()), 0);
        return file;
    }

private:
    QTemporaryDir m_folder;
};

TEST_F(FileEngine, OpensRegularFilesOnly)
{
    feCloseFile(create("file"));
    // Opening a pipe normally waits for the other end, so a wrong approach here would hang instead
    // of failing.
    ASSERT_EQ(::mkfifo(path("pipe").toUtf8(), 0600), 0);
    // The targets are relative to the folder that contains the link.
    ASSERT_EQ(::symlink("file", path("to file").toUtf8()), 0);
    ASSERT_EQ(::symlink("pipe", path("to pipe").toUtf8()), 0);
    ASSERT_EQ(::symlink("nothing", path("dangling").toUtf8()), 0);
    // Links are judged by what they lead to. A dangling one reports ENOENT, while a path with
    // nothing at all gives Failed. A null path or one with a zero character gives NoPath, as the
    // system would cut it off there and open "file".
    const struct {
        QString path;
        int result;
    } cases[] = {{path("file"), 0}, {path("to file"), 0}, {path("pipe"), Result::Failed},
        {path("to pipe"), Result::Failed}, {path(""), Result::Failed}, {path("nothing"), Result::Failed},
        {path("file/below"), Result::Failed}, {path("dangling"), ENOENT}, {"/dev/null", Result::Failed},
        {{}, Result::NoPath}, {path("file") + QChar(0) + "x", Result::NoPath}};
    for (const auto &c : cases) {
        for (const bool write : {false, true}) {
            // Any number from 0 up would look like an open file, so a failure has to replace this
            // one with a negative number.
            int file = 7;
            EXPECT_EQ(feOpenExistingFilePath(c.path, &file, write), c.result) << qPrintable(c.path);
            EXPECT_EQ(file >= 0, c.result == 0);
            if (file >= 0) {
                EXPECT_TRUE(::fcntl(file, F_GETFD) & FD_CLOEXEC);
                // O_NONBLOCK helps to open pipes without waiting, but must not remain set on the
                // file that the caller gets.
                EXPECT_FALSE(::fcntl(file, F_GETFL) & O_NONBLOCK);
                feCloseFile(file);
            }
        }
    }
}

TEST_F(FileEngine, ReportsMissingRights)
{
    feCloseFile(create("file"));
    ASSERT_EQ(::chmod(path("file").toUtf8(), 0400), 0);
    // Temporary folders are open to their owner only. Without this, the other user couldn't even
    // reach the file, and the wrong right would be tested.
    ASSERT_EQ(::chmod(path("").toUtf8(), 0755), 0);
    // Root may write to read-only files, so the calls run under another user id.
    const bool root = ::geteuid() == 0;
    if (root && ::seteuid(65534) != 0)
        GTEST_SKIP() << "rights cannot be dropped here";
    int file;
    const int opened = feOpenExistingFilePath(path("file"), &file, true);
    const int saved = feSaveFile(path("file"), "x");
    // Comes last because it succeeds if the user owns the folder, and the file is then gone from
    // its old path.
    const int moved = feMoveItem(path("file"), path("moved"));
    if (root) {
        // The rights return before anything is checked, so that the folder can be removed whatever
        // the outcome.
        ASSERT_EQ(::seteuid(0), 0);
    }
    EXPECT_EQ(opened, Result::AccessDenied);
    EXPECT_EQ(saved, Result::AccessDenied);
    if (root) { // otherwise the folder belongs to this user
        EXPECT_EQ(moved, Result::NoWritePermission);
    }
}

// Appending writes at the current position, not at the end. "AB" at 2 leaves the position at 4,
// "CD" goes to 4 and 5, reading one byte at 7 moves to 8, and "E" goes there. Only after seeking
// to the end does "F" make the file longer, which gives 01ABCD67E9F.
TEST_F(FileEngine, EveryCallMovesThePosition)
{
    const int file = create("file", "0123456789");
    char buffer[20];
    quint64 done = 99;
    EXPECT_EQ(feWriteToFile(file, 2, 2, "AB"), 0);
    EXPECT_EQ(feAppendToFile(file, 2, "CD"), 0);
    EXPECT_EQ(feReadFromFile(file, 7, 1, buffer), 0);
    EXPECT_EQ(feAppendToFile(file, 1, "E"), 0);
    EXPECT_EQ(feSeekToEndOfFile(file), 0);
    EXPECT_EQ(feAppendToFile(file, 1, "F"), 0);
    EXPECT_EQ(feReadFromFile(file, 0, sizeof buffer, buffer, &done), 0);
    EXPECT_EQ(QByteArray(buffer, done), "01ABCD67E9F");
    // Reading beyond the end is no error and yields no bytes.
    EXPECT_EQ(feReadFromFile(file, 100, 5, buffer, &done), 0);
    EXPECT_EQ(done, 0u);
    // This offset doesn't fit into the signed off_t of the system calls.
    EXPECT_EQ(feReadFromFile(file, ~0ull, 5, buffer, &done), Result::EndOfFile);
    EXPECT_EQ(feWriteToFile(file, ~0ull, 1, "x"), Result::EndOfFile);
    EXPECT_EQ(feSetEOF(file, 3), 0);
    EXPECT_EQ(feGetEOF(file), 3u);
    EXPECT_EQ(feCloseFile(file), 0);
    EXPECT_EQ(feCloseFile(file), EBADF);
}

TEST_F(FileEngine, ContinuesAfterAShortWrite)
{
    struct : platform::FileLayer {
        int calls = 0;
        ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
        {
            errno = EINTR;
            // Odd calls are interrupted, even ones write at most three bytes. Ten bytes thus take
            // eight calls, writing 3, 3, 3 and 1. Both an interruption and a short write have to
            // lead to another attempt with the rest.
            return ++calls % 2 ? -1 : FileLayer::pwrite(file, data, std::min<size_t>(length, 3), offset);
        }
    } slow;
    const int file = create("file");
    platform::setFileLayer(&slow);
    EXPECT_EQ(feWriteToFile(file, 0, 10, "0123456789"), 0);
    // The layer is a local variable, so it must be removed before the test returns.
    platform::setFileLayer(nullptr);
    feCloseFile(file);
    QByteArray content;
    EXPECT_EQ(feLoadFile(path("file"), &content), 0);
    EXPECT_EQ(content, "0123456789");
}

TEST_F(FileEngine, CopiesPartsOfFiles)
{
    QByteArray data(9'000'001, Qt::Uninitialized); // needs several rounds
    // Neighbouring bytes differ, so data that is shifted by one position is noticed.
    for (qsizetype i = 0; i < data.size(); ++i)
        data[i] = char(i * 31 >> 3);
    const int source = create("source", data), target = create("target", "head");
    // Starts at different offsets in the two files: the first byte of the source is left out, and
    // "head" must remain.
    EXPECT_EQ(feCopyFileData(source, 1, data.size() - 1, target, 4), 0);
    QByteArray copy;
    EXPECT_EQ(feLoadFile(path("target"), &copy), 0);
    EXPECT_TRUE(copy == "head" + data.sliced(1));

    EXPECT_EQ(feSetEOF(target, 0), 0);
    // Only five bytes are left of the hundred. They are copied all the same, and the result tells
    // that the rest is missing.
    EXPECT_EQ(feCopyFileData(source, data.size() - 5, 100, target, 0), Result::EndOfFile);
    EXPECT_EQ(feGetEOF(target), 5u);
    feCloseFile(source);
    feCloseFile(target);
}

TEST_F(FileEngine, CreatesOrdinaryFiles)
{
    // Fixes the mask, so the expected rights don't depend on the user's settings: 0666 without 022
    // is 0644.
    const mode_t mask = ::umask(022);
    int file;
    EXPECT_EQ(feCreateAndOpenDataFileUnicode(path(""), "Käse.txt", &file), 0);
    ::umask(mask);
    feCloseFile(file);
    struct stat found;
    ASSERT_EQ(::stat(path("Käse.txt").toUtf8(), &found), 0);
    EXPECT_EQ(found.st_mode & 0777, 0644u);
    // This function insists on a new file, whereas feCreateFile below accepts an existing one.
    EXPECT_EQ(feCreateAndOpenDataFileUnicode(path(""), "Käse.txt", &file), Result::FileExists);
    EXPECT_EQ(file, -1);
    EXPECT_EQ(feCreateFile(path("Käse.txt")), 0);
    EXPECT_EQ(feCreateFile(path("no/such")), ENOENT);
    EXPECT_EQ(feDeleteFileAtPath(path("Käse.txt")), 0);
    EXPECT_EQ(feDeleteFileAtPath(path("Käse.txt")), ENOENT);
}

TEST_F(FileEngine, MovesWithoutOverwriting)
{
    feCloseFile(create("a", "a"));
    feCloseFile(create("b", "b"));
    ASSERT_EQ(::link(path("a").toUtf8(), path("A").toUtf8()), 0);
    EXPECT_EQ(feMoveItem(path("a"), path("b")), Result::FileExistsAlready);
    // The system's rename does nothing and reports success if both names are links to one file.
    // Passing that on would claim a move that never happened.
    EXPECT_EQ(feMoveItem(path("a"), path("A")), Result::FileExistsAlready); // two names for the same file
    EXPECT_EQ(feMoveItem(path("a"), path("a")), 0);
    // The refused moves and the move onto itself have left a, b and A in place.
    EXPECT_EQ(QDir(path("")).entryList(QDir::Files | QDir::Hidden).size(), 3);
    EXPECT_EQ(feMoveItem(path("nothing"), path("c")), Result::NoSuchFile);
    EXPECT_EQ(feMoveItem(path("a"), path("c")), 0);
    EXPECT_FALSE(feFileExists(path("a")));
    EXPECT_TRUE(feFileExists(path("c")));
}

TEST_F(FileEngine, CanChangeTheCaseOfANameOnACaseInsensitiveFileSystem)
{
    struct : platform::FileLayer {
        int rename(const char *from, const char *to, unsigned flags) override
        {
            // Acts like a file system that ignores case: the new name seems to be taken, by the
            // very file that is to be renamed.
            const bool same = QByteArray(from).toLower() == QByteArray(to).toLower();
            errno = EEXIST;
            return same ? -1 : FileLayer::rename(from, to, flags);
        }
    } caseless;
    feCloseFile(create("photo.jpg", "x"));
    platform::setFileLayer(&caseless);
    EXPECT_EQ(feMoveItem(path("photo.jpg"), path("Photo.JPG")), 0);
    EXPECT_EQ(feMoveItem(path("Photo.JPG"), path("Other.JPG")), 0);
    platform::setFileLayer(nullptr);
    // Hidden files are listed too, so a leftover from an intermediate name would show up.
    EXPECT_EQ(QDir(path("")).entryList(QDir::Files | QDir::Hidden), QStringList("Other.JPG"));
}

// A byte that isn't UTF-8 is shown as U+FFFD, and the original can't be recovered from that.
// Converting the text back would give the name of the second file, which really contains this
// character. Opening or deleting it would hit the wrong file, so such a path is refused.
TEST_F(FileEngine, NeverOpensAnotherFileForANameThatIsNotUtf8)
{
    const QByteArray folder = path("").toUtf8();
    feCloseFile(::open(folder + "caf\xE9.jpg", O_CREAT | O_WRONLY, 0600));
    feCloseFile(::open(folder + "caf\xEF\xBF\xBD.jpg", O_CREAT | O_WRONLY, 0600));
    const QString shown = fileNameText("caf\xE9.jpg");
    EXPECT_EQ(shown, u"caf\uFFFD.jpg");
    int file;
    EXPECT_EQ(feOpenExistingFilePath(path(shown), &file, false), Result::NoPath);
    EXPECT_EQ(feDeleteFileAtPath(path(shown)), Result::NoPath);
    EXPECT_FALSE(feFileExists(path(shown)));
    EXPECT_TRUE(fileSystemPath(QString(QChar(0xD800))).isNull());
    // Decoders like to drop a byte order mark at the start, but in a file name it has to survive
    // both conversions.
    EXPECT_EQ(fileSystemPath(fileNameText("\xEF\xBB\xBFmarked")), "\xEF\xBB\xBFmarked");
}

// IMG_1.xmp belongs only to the raw photo, DSC_1.xmp to every file with that name.
class RawOwners : public Sidecars {
public:
    bool mayHaveOne(const QString &media) override { return !media.endsWith(".txt"); }
    // The media path is ignored for DSC_1.xmp, so this answer alone doesn't prove that both have
    // the same name.
    bool belongsTo(const QString &sidecar, const QString &media) override
    {
        return sidecar.endsWith("DSC_1.xmp") || media.endsWith(".NEF");
    }
};

TEST_F(FileEngine, SidecarsGoToTheTrashWithTheLastFileThatUsesThemAndComeBack)
{
    const Installed<RawOwners> owners;
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", path("data").toUtf8());
    const QStringList names = {"DSC_1.JPG", "DSC_1.NEF", "DSC_1.txt", "DSC_1.xmp", "IMG_1.JPG", "IMG_1.NEF",
        "IMG_1.NEF.phos", "IMG_1.NEF.txt", "IMG_1.vtag", "IMG_1.xmp"};
    // Each file contains its own name, which shows later whether the right one is in the Trash.
    for (const QString &name : names)
        feCloseFile(create(name, name.toUtf8()));
    const auto left = [&] { return QDir(path("")).entryList(QDir::Files, QDir::Name); };

    QList<TrashedItem> trashed;
    // The order matters: DSC_1.NEF leaves DSC_1.xmp behind because the JPG still uses it, and only
    // the JPG takes it along. IMG_1.xmp goes with the NEF although IMG_1.JPG remains.
    for (const QString name : {"IMG_1.NEF", "DSC_1.txt", "DSC_1.NEF", "DSC_1.JPG"})
        EXPECT_EQ(trashWithSidecars(path(name), &trashed), 0);
    EXPECT_EQ(left(), QStringList({"IMG_1.JPG", "IMG_1.NEF.txt", "IMG_1.vtag"}));
    QStringList went;
    for (const TrashedItem &item : trashed) {
        went << QFileInfo(item.path).fileName();
        EXPECT_EQ(PMRStringReadFromFile(item.inTrash), went.last());
    }
    // Sidecars follow the file that took them along, so the list can be put back as a whole.
    EXPECT_EQ(went,
        QStringList({"IMG_1.NEF", "IMG_1.NEF.phos", "IMG_1.xmp", "DSC_1.txt", "DSC_1.NEF", "DSC_1.JPG",
            "DSC_1.xmp"}));

    feCloseFile(create("DSC_1.xmp", "new"));
    // One name that is taken stops everything. The obstacle is the last item of the list, yet none
    // of the items before it may stay restored.
    EXPECT_EQ(putBackFromTrash(trashed), Result::FileExistsAlready);
    EXPECT_EQ(left(), QStringList({"DSC_1.xmp", "IMG_1.JPG", "IMG_1.NEF.txt", "IMG_1.vtag"}));
    EXPECT_EQ(PMRStringReadFromFile(path("DSC_1.xmp")), "new");
    EXPECT_EQ(feDeleteFileAtPath(path("DSC_1.xmp")), 0);
    // This is how file managers restore one.
    EXPECT_TRUE(QFile::rename(trashed[0].inTrash, trashed[0].path));
    EXPECT_TRUE(QFile::remove(path("data/Trash/info/IMG_1.NEF.trashinfo")));
    // The first item is already back and has no note any more. That must count as done and not
    // stop the others.
    EXPECT_EQ(putBackFromTrash(trashed), 0);
    EXPECT_EQ(left(), names);
    EXPECT_TRUE(QDir(path("data/Trash/info")).isEmpty());
    qputenv("XDG_DATA_HOME", data);
}

TEST_F(FileEngine, ASidecarStaysWithAPhotoThatAnotherProgramHasSavedDuringALongCopy)
{
    const Installed<RawOwners> owners;
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", path("data").toUtf8());
    feCloseFile(create("DSC_1.xmp"));
    // Looks at the folder before the photos exist, so an outdated listing could answer the
    // question later on.
    EXPECT_FALSE(isUsedByAnother(path("DSC_1.xmp"), path("DSC_1.JPG")));
    {
        // Announces a change to the JPG only. The NEF that appears meanwhile comes from elsewhere
        // and must not be taken for part of it, or the sidecar would lose its remaining photo.
        const FilesInFolder::OwnChange copying({path("DSC_1.JPG")});
        feCloseFile(create("DSC_1.NEF"));
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        feCloseFile(create("DSC_1.JPG"));
    }
    EXPECT_EQ(trashWithSidecars(path("DSC_1.JPG")), 0);
    EXPECT_TRUE(feFileExists(path("DSC_1.xmp")));
    qputenv("XDG_DATA_HOME", data);
}

TEST_F(FileEngine, NeverDeletesFilesThatTheTrashRefuses)
{
    EXPECT_EQ(feMovePathToTrash({}), Result::NoSuchVolume);
    EXPECT_EQ(feMovePathToTrash(path("nothing")), Result::NoSuchFile);

    feCloseFile(create("kept", "precious"));
    feCloseFile(create("no folder"));
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    // The data folder is an ordinary file here, so no folders can be created below it.
    qputenv("XDG_DATA_HOME", path("no folder").toUtf8()); // no trash can be made there
    EXPECT_EQ(feMovePathToTrash(path("kept")), Result::AccessDenied);
    EXPECT_EQ(feGetFileSize(path("kept")), 8u);

    qputenv("XDG_DATA_HOME", path("data").toUtf8());
    EXPECT_EQ(feMovePathToTrash(path("kept")), 0);
    EXPECT_FALSE(feFileExists(path("kept")));
    EXPECT_EQ(feGetFileSize(path("data/Trash/files/kept")), 8u);

    feCloseFile(create("50% off"));
    EXPECT_EQ(feMovePathToTrash(path("50% off")), 0);
    // The path in the note is percent-encoded, while the file in the Trash keeps its name.
    EXPECT_TRUE(
        PMRStringReadFromFile(path("data/Trash/info/50% off.trashinfo")).contains("/50%25%20off\nDel"));

    // The link leads nowhere, so following it would report a missing file. The link itself has to
    // be moved.
    ASSERT_EQ(::symlink("/no/longer/mounted", path("alias").toUtf8()), 0);
    EXPECT_EQ(feMovePathToTrash(path("alias")), 0);
    EXPECT_TRUE(QFileInfo(path("data/Trash/files/alias")).isSymLink());
    EXPECT_GT(feGetFileSize(path("data/Trash/info/alias.trashinfo")), 0u);
    qputenv("XDG_DATA_HOME", data);
}

TEST_F(FileEngine, ATrashThatCannotTakeAFileSaysWhyAndLeavesTheFileInPlace)
{
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", path("data").toUtf8());
    feCloseFile(create("first"));
    // With the Trash folders in place, no case spends its first steps on creating them.
    EXPECT_EQ(feMovePathToTrash(path("first")), 0); // so there is a Trash already
    feCloseFile(create("kept"));
    const struct {
        int failAt, error;
        Result result;
    } cases[] = {{1, ENOSPC, Result::TrashFull}, {2, ENOSPC, Result::TrashFull},
        {3, EDQUOT, Result::TrashFull}, {1, EROFS, Result::AccessDenied}, {1, EACCES, Result::AccessDenied},
        {4, EXDEV, Result::AccessDenied}};
    for (const auto &c : cases) {
        FaultyDisk disk;
        disk.failAt = c.failAt;
        disk.error = c.error;
        EXPECT_EQ(feMovePathToTrash(path("kept")), c.result) << c.failAt << ' ' << c.error;
        EXPECT_TRUE(feFileExists(path("kept")));
        // The note for "kept" has to disappear after each failure, or the Trash would list a file
        // it doesn't have.
        EXPECT_EQ(QDir(path("data/Trash/info")).entryList(QDir::Files), QStringList("first.trashinfo"));
    }
    qputenv("XDG_DATA_HOME", data);
}

TEST_F(FileEngine, TheTrashTakesFilesWhoseNamesAreTakenOrTooLongForANote)
{
    const QByteArray data = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", path("data").toUtf8());
    // Occupies a name among the files without a note, so looking only at the notes would not find
    // the conflict.
    ASSERT_TRUE(QDir().mkpath(path("data/Trash/files/no note")));
    // One byte and 63 characters of four bytes make 253. That fits the usual limit of 255, but not
    // with the ten bytes of ".trashinfo", so the name in the Trash has to be shorter, and still
    // different for the second such file.
    const QString longest = "a" + u"\U0001F600"_qs.repeated(63);
    for (const QString &name : {QString("same"), QString("same"), QString("no note"), longest, longest}) {
        feCloseFile(create(name, name.toUtf8()));
        TrashedItem trashed;
        EXPECT_EQ(moveToTrash(path(name), &trashed), 0) << qPrintable(name);
        EXPECT_EQ(PMRStringReadFromFile(trashed.inTrash), name);
    }
    EXPECT_EQ(QDir(path("data/Trash/info")).entryList(QDir::Files).size(), 5);
    qputenv("XDG_DATA_HOME", data);
}
