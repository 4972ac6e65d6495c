/*
 * Copies small trees made by shell commands in a temporary folder, then compares what the shell
 * reports with the source or with a listing taken before. The fixture is also the observer that it
 * passes to the copy, so a test steers the copy through fields: stopAt ends it and meanwhile
 * changes the disk during it, while copied and leftOut record what was reported. The steering
 * fields must be set before copy() is called.
 */
#include "platform/files/copying.h"

#include "support/faultydisk.h"
#include "support/privatemounts.h"

#include <QDir>
#include <QProcess>
#include <gtest/gtest.h>

namespace {
class CopyRoutine : public testing::Test, public platform::CopyObserver {
protected:
    // Entries of a folder without write permission could not be deleted, so chmod comes first.
    ~CopyRoutine() override { shell("chmod -R u+rwx .; find . -mindepth 1 -delete"); }

    std::string shell(const QString &script) const
    {
        QProcess process;
        process.setWorkingDirectory(folder.path());
        process.start("sh", {"-ec", script});
        EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0) << script.toStdString();
        return process.readAllStandardOutput().toStdString();
    }

    int copy(const QString &from, const QString &to, bool replaces = false)
    {
        return platform::copyItem(
            folder.filePath(from).toUtf8(), folder.filePath(to).toUtf8(), {.replaces = replaces}, *this);
    }

    bool goesOnAfter(quint64 bytes) override { return (copied += bytes) < stopAt; }
    void beginsFile(const QByteArray &, quint64) override
    {
        // The command is taken out before it runs, so later files of the same copy do not run it
        // again.
        if (!meanwhile.isEmpty())
            shell(std::exchange(meanwhile, {}));
    }

    // After the increment the count is at least 1, so the answer is yes.
    bool mayLeaveOut(const QByteArray &, int) override { return ++leftOut; }

    const QTemporaryDir folder;
    quint64 copied = 0, stopAt = ~0ull;
    int leftOut = 0;
    QString meanwhile; // a shell command that runs before the first file
};
}

TEST_F(CopyRoutine, ACopiedTreeEqualsItsSource)
{
    // The times are set last because writing files and adding entries changes them. With -h, the
    // link gets the time itself, as its target does not exist.
    shell("mkdir -p a/locked a/empty; cd a; echo text > locked/file; : > nothing; ln locked/file twin;"
          "ln -s ../nowhere link; truncate -s 20M holes; echo middle >> holes; truncate -s 30M holes;"
          "echo x > \"$(printf 'not\\377utf8')\"; chmod 751 nothing; chmod 555 locked;"
          "find . -exec touch -h -d '2001-02-03 04:05:06.789' {} +");
    ASSERT_EQ(copy("a", "b"), 0);
    const QString facts = "; find . -printf '%p %y %m %n %T@ %l\\n' | sort";
    EXPECT_EQ(shell("cd b" + facts), shell("cd a" + facts));
    // %b counts allocated blocks. A copy that wrote the holes as zeros would have the same content
    // but need more blocks.
    shell("diff -r --no-dereference a b; test $(stat -c %b b/holes) -le $(stat -c %b a/holes)");
}

TEST_F(CopyRoutine, CopiesFromAReadOnlyDiskCanBeChangedAndDeleted)
{
    shell("mkdir -p disc/Rome; echo photo > disc/Rome/a.jpg; chmod 444 disc/Rome/a.jpg; chmod 555 disc/Rome");
    const QByteArray disc = folder.filePath("disc").toUtf8();
    // A new bind mount ignores MS_RDONLY, so a second call has to make it read-only.
    if (!hasPrivateMounts() || ::mount(disc.constData(), disc.constData(), nullptr, MS_BIND, nullptr) != 0
        || ::mount(nullptr, disc.constData(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) != 0)
        GTEST_SKIP() << "cannot mount";
    EXPECT_EQ(copy("disc/Rome", "copy"), 0);
    EXPECT_EQ(shell("stat -c %a copy copy/a.jpg"), "755\n644\n");
    // The fixture can delete the folder only after the read-only mount is gone.
    EXPECT_EQ(::umount2(disc.constData(), MNT_DETACH), 0);
}

TEST_F(CopyRoutine, DangerousCopiesAreRefused)
{
    shell("mkdir -p tree/inner; echo old > file; echo new > other; ln -s file link; ln -s tree/inner way; "
          "mkfifo pipe");
    const std::string before = shell("ls -AR; cat file");
    EXPECT_EQ(copy("file", "file", true), 0);
    // Replacing the file with a copy of the link would leave a link that points to itself, and the
    // text would be lost.
    EXPECT_EQ(copy("link", "file", true), 0);
    EXPECT_EQ(copy("other", "file"), EEXIST);
    EXPECT_EQ(copy("other", "tree", true), EEXIST);
    EXPECT_EQ(copy("tree", "file", true), EEXIST);
    EXPECT_EQ(copy("tree", "way/tree"), EINVAL);
    EXPECT_EQ(copy("pipe", "copy"), ENOTSUP);
    EXPECT_EQ(shell("ls -AR; cat file"), before);
}

TEST_F(CopyRoutine, APipeInAFolderIsSkipped)
{
    shell("mkdir a; mkfifo a/pipe; echo x > a/file");
    EXPECT_EQ(copy("a", "b"), 0);
    EXPECT_EQ(leftOut, 1);
    EXPECT_EQ(shell("ls -A b"), "file\n");
}

TEST_F(CopyRoutine, StoppingOrFailingLeavesNoIncompleteFileAndKeepsTheOldOne)
{
    shell("mkdir tree; head -c 9M /dev/zero > tree/large; echo old > file");
    const std::string before = shell("ls -AR; cat file");
    stopAt = 1;
    EXPECT_EQ(copy("tree/large", "file", true), ECANCELED);
    EXPECT_LT(copied, 9u << 20);
    copied = 0;
    EXPECT_EQ(copy("tree", "copy"), ECANCELED);
    stopAt = ~0ull;
    for (int call = 1; call <= 4; ++call) { // create, flush, close, rename
        FaultyDisk disk;
        disk.failAt = call;
        disk.error = ENOSPC;
        EXPECT_EQ(copy("tree/large", "file", true), ENOSPC) << call;
    }
    EXPECT_EQ(shell("ls -AR; cat file"), before);
}

// This can happen with mounts, which need privileges. Moving the target into the source has the same effect.
TEST_F(CopyRoutine, AFolderThatContainsItsOwnCopyIsRefused)
{
    shell("mkdir -p tree/a tree/b out; echo x > tree/a/file; echo x > tree/b/file");
    // ls -U keeps the folder's own order, so the target moves into the subfolder listed last. The
    // link keeps the path out/tree valid.
    meanwhile = "later=tree/$(ls -U tree | tail -n 1); mv out $later; ln -s $later/out out";
    EXPECT_EQ(copy("tree", "out/tree"), EINVAL);
    EXPECT_EQ(shell("ls -A out/"), "");
}

TEST_F(CopyRoutine, AFileTruncatedMeanwhileIsNotFilledWithZeros)
{
    shell("truncate -s 20M holes; echo end >> holes");
    meanwhile = ": > holes";
    // The source loses its 20 MiB when the copy begins the file, so the missing bytes must count
    // as an error, not as a hole.
    EXPECT_EQ(copy("holes", "copy"), EIO);
    EXPECT_EQ(shell("ls -A"), "holes\n");
}
