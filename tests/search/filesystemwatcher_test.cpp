/*
 * Changes files in a temporary folder and checks what the watcher reports about them. The fixture
 * is itself the watcher's delegate and collects the reports as texts such as "created new/deep".
 * The reports arrive while the run loop runs, so a test makes its changes first and then calls
 * heard(), which waits for them, returns them and starts afresh.
 */
#include "search/live/filesystemwatcher.h"

#include "core/base/runloop.h"
#include "support/pictures.h"

#include <QDir>
#include <QTemporaryDir>
#include <QThread>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class FileSystemWatcher : public testing::Test, public VXFileSystemWatcherThread::Delegate {
protected:
    FileSystemWatcher()
    {
        top.mkpath("old/deep");
        write("old/deep/file");
        // Started last, so that the items made above are not reported as new.
        watcher.start();
    }

    void write(const QString &inside) const { writeFile(top.filePath(inside), "x"); }

    // Changes are reported in order, so all have been reported when the last one is.
    std::set<std::string> heard()
    {
        // Each mark needs a new name, as creating an existing folder would change nothing and
        // never be reported.
        top.mkdir("mark" + QString::number(++m_marks));
        const std::string mark = "created mark" + std::to_string(m_marks);
        for (const QDeadlineTimer limit(30'000); !m_heard.contains(mark) && !limit.hasExpired();)
            RunLoop::runFor(0.01);
        // Fails if the wait above ended by its time limit.
        EXPECT_EQ(m_heard.erase(mark), 1u);
        return std::exchange(m_heard, {});
    }

    const QTemporaryDir folder;
    QDir top{folder.path()};
    VXFileSystemWatcherThread watcher{folder.path() + '/', *this, {}};
    // A set sorts the reports and drops repeated ones, so expected texts must be in alphabetical
    // order.
    std::set<std::string> m_heard;

private:
    void hear(const char *what, const QString &path)
    {
        EXPECT_EQ(QThread::currentThread(), watcher.thread());
        m_heard.insert(what + top.relativeFilePath(path).toStdString());
    }
    void fsItemCreated(const QString &path) override { hear("created ", path); }
    void fsItemDeleted(const QString &path) override { hear("deleted ", path); }
    void fsItemRenamed(const QString &path) override { hear("renamed ", path); }
    void fsItemModified(const QString &path) override { hear("modified ", path); }

    int m_marks = 0;
};
}

TEST_F(FileSystemWatcher, ReportsChangesInATree)
{
    write("old/deep/file");
    write(".hidden");
    top.mkpath("new/deep");
    // The hidden file is not reported, and overwriting an existing file counts only as a
    // modification.
    EXPECT_THAT(heard(), ElementsAre("created new", "created new/deep", "modified old/deep/file"));
    write("new/deep/file");
    top.rename("old", "moved");
    // Renaming a folder reports its old and new name but not its contents.
    EXPECT_THAT(heard(),
        ElementsAre("created new/deep/file", "modified new/deep/file", "renamed moved", "renamed old"));
    top.remove("moved/deep/file");
    EXPECT_THAT(heard(), ElementsAre("deleted moved/deep/file"));
}

TEST_F(FileSystemWatcher, IgnoresItsOwnersChangesAndEndsWhenCanceled)
{
    watcher.writeUnnoticed({top.filePath("own")}, [&] {
        write("own");
        top.mkdir("other");
    });
    // Only the listed path is ignored; "other" is reported although it was made in the same call.
    EXPECT_THAT(heard(), ElementsAre("created other"));
    top.remove("own");
    EXPECT_THAT(heard(), ElementsAre("deleted own"));

    write("late");
    // Canceled before the run loop could deliver the report on "late", which must then never
    // arrive.
    watcher.cancel();
    RunLoop::runFor(0.02);
    EXPECT_THAT(m_heard, ElementsAre());
}
