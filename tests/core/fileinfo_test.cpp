/*
 * Tests what is known about files and volumes beyond their content: comments, tags, volume codes,
 * ejecting, the colon-separated paths kept in catalogs and renaming. Comments and tags are read
 * from attributes in the Mac's format until they are written here, and then from the user.xdg
 * ones. Volumes come from a VolumeTable, a JSON list in which DIR stands for a temporary folder,
 * so no real disks are needed. Results that arrive later, such as those of ejecting, are awaited
 * with the event loop running.
 */
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/desktop/workspace.h"
#include "core/feedback/alerts.h"
#include "platform/files/attributes.h"
#include "support/alertanswers.h"
#include "support/volumetable.h"

#include <QTest>
#include <gtest/gtest.h>

// A file with extended attributes. If the file system doesn't support them, the tests are skipped.
class Attributes : public testing::Test {
protected:
    // Skipping here also skips the body of the test.
    void SetUp() override
    {
        QFile(path).open(QFile::WriteOnly);
        if (platform::writeAttribute(path.toUtf8(), "user.test", "x") != 0)
            GTEST_SKIP() << "no extended attributes here";
    }
    // Stores a value as a Mac attribute that was copied to Linux: the same name after "user.",
    // with the value in an XML property list. The value has to be markup such as
    // "<string>x</string>" and isn't escaped.
    void writeMac(const char *name, const QByteArray &value)
    {
        const QByteArray list =
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?><plist version=\"1.0\">" + value + "</plist>";
        ASSERT_EQ(
            platform::writeAttribute(path.toUtf8(), QByteArray("user.com.apple.metadata:") + name, list), 0);
    }
    // Has to be declared before the path, which is initialised from it.
    QTemporaryDir folder;
    QString path = folder.filePath("a file");
};

TEST_F(Attributes, CommentsAreStoredUnchanged)
{
    EXPECT_TRUE(feCopyFinderComment(path).isNull());
    // Quotes, a line break and a final backslash would be damaged by any escaping that isn't
    // undone exactly.
    const QString comment = QString::fromUtf8("says \"ä\" \\ 'b'\nand ends in \\");
    EXPECT_EQ(feWriteFinderComment(path, comment), 0);
    EXPECT_EQ(feCopyFinderComment(path), comment);
    EXPECT_EQ(*platform::readAttribute(path.toUtf8(), "user.xdg.comment"), comment.toUtf8());
    EXPECT_EQ(feWriteFinderComment(folder.filePath("missing"), comment), Result::NoSuchFile);
    // Clearing removes the attribute instead of storing an empty one.
    EXPECT_EQ(feWriteFinderComment(path, ""), 0);
    EXPECT_FALSE(platform::readAttribute(path.toUtf8(), "user.xdg.comment")) << "as before the first comment";
}

TEST_F(Attributes, ACommentFromAMacIsUsedUntilWeWriteOne)
{
    writeMac("kMDItemFinderComment", "<string>from a Mac</string>");
    EXPECT_EQ(feCopyFinderComment(path), "from a Mac");
    // A comment may also be wrapped in a dictionary, in which case the string inside counts.
    writeMac("kMDItemFinderComment", "<dict><key>value</key><string>inside</string></dict>");
    EXPECT_EQ(feCopyFinderComment(path), "inside");
    EXPECT_EQ(feWriteFinderComment(path, ""), 0);
    // The Mac's comment was there before, and it must not reappear once ours is gone.
    EXPECT_TRUE(feCopyFinderComment(path).isNull()) << "cleared stays cleared";
}

TEST_F(Attributes, TagsFromAMacAreReadAndKept)
{
    // The Mac adds a colour number after a line break. Only "Red" is the tag.
    writeMac("_kMDItemUserTags", "<array><string>Red\n6</string><string>Project</string></array>");
    writeMac("kMDItemOMUserTags", "<array><string>Project</string><string>Old</string></array>");
    EXPECT_EQ(feCopyItemTags(path, false), "Red\rProject");
    // The second argument adds the older kind of tags. "Project" is in both lists but appears
    // once.
    EXPECT_EQ(feCopyItemTags(path, true), "Red\rProject\rOld");

    EXPECT_EQ(KVFileManager::appendFinderTags({"New", "Red"}, path), 0);
    // The first write takes over the Mac's tags, so they aren't lost when ours take precedence.
    // "Red" isn't added twice, and "Old" isn't taken over.
    EXPECT_EQ(*platform::readAttribute(path.toUtf8(), "user.xdg.tags"), "Red,Project,New");
    EXPECT_EQ(KVFileManager::removeFinderTags({"Red", "Project", "New"}, path), 0);
    EXPECT_TRUE(feCopyItemTags(path, false).isNull()) << "cleared stays cleared";
    // The Mac's list has to go too, or its tags would return with the next reading.
    EXPECT_FALSE(KVFileManager::valueForAttribute("com.apple.metadata:_kMDItemUserTags", path).isValid());
}

// Tags are stored as one list separated by commas, so "a, b" would come back as two tags. The
// whole write is refused, and the earlier tags stay.
TEST_F(Attributes, ATagWithACommaIsRefused)
{
    EXPECT_EQ(feWriteItemTags(path, "one\rtwo"), 0);
    EXPECT_EQ(feWriteItemTags(path, "one\ra, b"), Result::CommaInTag);
    EXPECT_EQ(KVFileManager::appendFinderTags({"a,b"}, path), Result::CommaInTag);
    EXPECT_EQ(feCopyItemTags(path, false), "one\rtwo");
    EXPECT_EQ(feWriteItemTags(path, ""), 0);
    EXPECT_FALSE(platform::readAttribute(path.toUtf8(), "user.xdg.tags")) << "as before the first tag";
    // The two interfaces report an empty path with different codes.
    EXPECT_EQ(feWriteItemTags("", "one"), Result::Failed);
    EXPECT_EQ(KVFileManager::writeFinderTags({}, ""), Result::FileNotFound);
}

TEST(VolumeInfo, ReturnsTheCodesStoredInCatalogs)
{
    const struct {
        const char *members;
        // Catalogs contain these numbers, so they must not change. An unknown file system gets the
        // same code as ext4. The medium depends on more than the disc: a dvd_rw is 4 with iso9660
        // but 14 with ext4.
        quint32 medium, fileSystem;
        // Whether the date is reported. Every row supplies both dates, yet fat32 must not show a
        // creation date, and exfat shows neither.
        bool hasBirth, hasChange;
    } cases[] = {
        {R"("fileSystem": "ext4")", 0, 32, true, true},
        {R"("fileSystem": "something new")", 0, 32, true, true},
        {R"("fileSystem": "hfsplus")", 0, 1, true, true},
        {R"("fileSystem": "hfs")", 0, 0, true, true},
        {R"("fileSystem": "ntfs3")", 0, 5, true, true},
        {R"("fileSystem": "fat32", "removable": true)", 15, 7, false, true},
        {R"("fileSystem": "exfat", "model": "Flash Disk")", 15, 13, false, false},
        {R"("fileSystem": "nfs4", "network": true)", 9, 9, true, true},
        {R"("fileSystem": "iso9660", "medium": "dvd_rw", "optical": true, "removable": true)", 4, 2, true,
            true},
        {R"("fileSystem": "ext4", "medium": "dvd_rw", "optical": true, "removable": true)", 14, 32, true,
            true},
        {R"("fileSystem": "btrfs", "medium": "bd_re", "optical": true, "removable": true)", 19, 32, true,
            true},
        {R"("fileSystem": "cddafs")", 5, 11, true, true},
    };
    const VolumeTable table;
    for (const auto &c : cases) {
        // The members of each row are inserted into the same volume entry, which is why they are
        // written as a fragment without braces.
        ASSERT_TRUE(
            table.write(QByteArray(R"([{"mountPath": "DIR", "birth": 1500000000, "modified": 1600000000, )")
                + c.members + "}]"));
        feVolumeInfoBlock info;
        ASSERT_EQ(feGetVolumeInfo(table.path(""), &info), 0) << c.members;
        EXPECT_EQ(info.mediaType, c.medium) << c.members;
        EXPECT_EQ(info.fileSystem, c.fileSystem) << c.members;
        EXPECT_EQ(info.creationDate != 0, c.hasBirth) << c.members;
        EXPECT_EQ(info.modificationDate != 0, c.hasChange) << c.members;
    }
    // This is a date in 1979. It is treated as no date at all, although the volume has one.
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR", "birth": 300000000}])"));
    feVolumeInfoBlock info;
    EXPECT_EQ(feGetVolumeInfo(table.path(""), &info), 0);
    EXPECT_EQ(info.creationDate, 0u) << "the clock was never set";
    EXPECT_EQ(feGetVolumeInfo("", &info), Result::NoSuchVolume);
    EXPECT_EQ(feGetVolumeInfo("/no such folder", &info), Result::NoVolumeSession);
}

TEST(Ejecting, ReportsFailures)
{
    const VolumeTable table;
    table.makeFolder("disk/folder");
    table.makeFolder("stick");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/disk", "ejectError": 16}, {"mountPath": "DIR/stick"}])"));
    QStringList alerts;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        alerts.append(alert.message);
        return 1000;
    });
    EXPECT_EQ(feEjectVolume("", true), Result::NoSuchVolume);
    EXPECT_EQ(feEjectVolume(table.path("stick"), true), 0);
    // The volume disappears some time after the call has returned.
    EXPECT_TRUE(QTest::qWaitFor([&] { return feGetVolumeName(table.path("stick")).isNull(); }));
    // Any folder on the volume will do. With false, the failure stays silent: only the next call
    // leads to an alert.
    EXPECT_EQ(feEjectVolume(table.path("disk/folder"), false), 0);
    // The result is 0 although ejecting fails, because the failure is known only later and then
    // arrives as an alert.
    EXPECT_EQ(feEjectVolume(table.path("disk"), true), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !alerts.isEmpty(); }));
    EXPECT_EQ(alerts, QStringList("Ejecting '" + table.path("disk") + "' failed"));
}

// Turns the stored bytes, one per item, into text. A failure becomes "no path", since an empty
// text is the valid result for the volume itself.
static std::string storedPath(const QString &path, bool withVolume)
{
    dynArray bytes;
    if (feBuildPathForFolder(path, bytes, withVolume) != 0)
        return "no path";
    std::string text(memGetItemCount(bytes), '?');
    for (size_t i = 0; i < text.size(); ++i)
        memCopyItemData(bytes, i, &text[i]);
    return text;
}

TEST(StoredPaths, LeadBackToTheFolder)
{
    const VolumeTable table;
    table.makeFolder("Data/Photos/11:30/Bücher");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/Data", "name": "Data"}])"));
    const QString volume = table.path("Data");
    // Colons separate the folders in a stored path, so a colon within a name is stored as a slash.
    EXPECT_EQ(storedPath(volume + "/Photos/11:30", false), "Photos:11/30");
    EXPECT_EQ(storedPath(volume + "/Photos", true), "Data:Photos");
    EXPECT_EQ(storedPath(volume, true), "Data");
    EXPECT_EQ(storedPath(volume, false), "");
    EXPECT_EQ(storedPath(volume + "/missing", false), "no path");

    // Macs may store "ü" as "u" followed by a combining mark. The folder is still found, and the
    // result has the spelling used on the disk.
    const QString decomposed =
        QString::fromUtf8("Photos:11/30:Bücher").normalized(QString::NormalizationForm_D);
    EXPECT_EQ(feFindFolderForPath(volume, "Photos:11/30"), volume + "/Photos/11:30");
    EXPECT_EQ(
        feFindFolderForPath(volume, decomposed.toUtf8()), volume + QString::fromUtf8("/Photos/11:30/Bücher"));
    EXPECT_TRUE(feFindFolderForPath(volume, "Photos:missing").isNull());
    // Names from a catalog must not lead out of the volume.
    EXPECT_TRUE(feFindFolderForPath(volume, "Photos:..:..").isNull());
    EXPECT_EQ(VXWorkspace::localPath(volume + "/Photos"), "Photos");
    // No such volume exists here, so the first two parts are removed by the form of the path
    // alone. Other paths stay as they are.
    EXPECT_EQ(VXWorkspace::localPath("/Volumes/Disk/a/b"), "a/b");
    EXPECT_EQ(VXWorkspace::localPath("/Volumes/Disk"), "");
    EXPECT_EQ(VXWorkspace::localPath("/Users/x"), "/Users/x");
}

// Paths from another computer contain its user name. If there is no such user, the part after it
// is looked up in the current home folder, but only for "/" and only below "Users" or "home". The
// folder must exist there as well.
TEST(StoredPaths, OfAnUnknownUserLeadToTheCurrentUser)
{
    QDir::home().mkpath("Pictures");
    for (const char *stored : {"Users:olduser:Pictures", "home:olduser:Pictures"}) {
        EXPECT_EQ(feFindFolderForPath("/", stored), QDir::homePath() + "/Pictures") << stored;
        EXPECT_TRUE(feIsInMissingHome("/", stored)) << stored;
        EXPECT_FALSE(feIsInMissingHome("/media/disk", stored)) << stored;
    }
    EXPECT_TRUE(feFindFolderForPath("/", "Users:olduser:missing").isNull());
    EXPECT_TRUE(feFindFolderForPath("/", "People:olduser:Pictures").isNull());
    // An existing path is used as it is, although "bin" stands where a user name could be.
    EXPECT_EQ(feFindFolderForPath("/", "usr:bin"), "/usr/bin");
    EXPECT_FALSE(feIsInMissingHome("/", "usr:bin"));
}

TEST(Items, AreRenamedWithinTheirFolder)
{
    const QTemporaryDir folder;
    for (const char *name : {"a", "b"})
        QFile(folder.filePath(name)).open(QFile::WriteOnly);
    // A slash can't be part of a file name, so it becomes a colon on disk, as in stored paths.
    EXPECT_EQ(feRenameItem(folder.filePath("a"), "1/2"), 0);
    EXPECT_TRUE(QFile::exists(folder.filePath("1:2")));
    EXPECT_EQ(feRenameItem(folder.filePath("1:2"), "b"), Result::FileExistsAlready);
    // As a name this would mean the parent folder.
    EXPECT_EQ(feRenameItem(folder.filePath("b"), ".."), Result::Failed);
    // A number is added only if the name is taken.
    EXPECT_EQ(VXWorkspace::uniqueFileNameInFolder(folder.path(), "b"), "b 1");
    EXPECT_EQ(VXWorkspace::uniqueFileNameInFolder(folder.path(), "c"), "c");
}
