/*
 * Checks that file calls on a network volume that does not respond fail with ETIMEDOUT in a thread
 * that called neverWait(), instead of blocking it. The volume table decides which folders count as
 * network, and a server object from the test delays the answers. Files are therefore prepared
 * before the server exists. What was found out about a server holds until the current event ends,
 * unless the code waits for it explicitly, and watchServers reports when an answer arrives.
 */
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"
#include "platform/volumes/volumes.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTest>
#include <QTimer>
#include <cerrno>
#include <future>
#include <gtest/gtest.h>

using namespace platform;

TEST(HangingServers, DoNotKeepTheMainThreadWaiting)
{
    const VolumeTable table;
    table.makeFolder("share/Photos");
    table.makeFolder("disk");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}, {"mountPath": "DIR/disk"}])"));
    const QByteArray share = QFile::encodeName(table.path("share")),
                     disk = QFile::encodeName(table.path("disk"));
    // This link is on the local disk but leads to the share, so a path that begins on the disk can
    // still hang.
    ASSERT_EQ(makeLink("../share/Photos", disk + "/link", false), 0);
    int openFile;
    // Opened while the share still answers, because its descriptor is needed during the hang.
    ASSERT_EQ(createFile(share + "/Photos/open", 0600, &openFile), 0);
    HangingServer server;
    neverWait();
    QObject watcher;
    int news = 0;
    watchServers(&watcher, [&] { ++news; });

    FileId id;
    int file;
    std::vector<FolderItem> items;
    // Each call touches the share in a different way. The rename has only its target there, which
    // must be enough to refuse it.
    const std::pair<const char *, std::function<int()>> calls[] = {
        {"look", [&] { return fileId(share + "/Photos", &id); }},
        {"look through a link", [&] { return fileId(disk + "/link", &id, true); }},
        {"look behind a link", [&] { return fileId(disk + "/link/a.jpg", &id); }},
        {"list", [&] { return listFolder(share, &items); }},
        {"open", [&] { return openRegularFile(share + "/a.jpg", false, &file); }},
        {"create", [&] { return createFile(share + "/new", 0600, &file); }},
        {"rename", [&] { return renameNoReplace(disk + "/a", share + "/a"); }},
    };
    QElapsedTimer time;
    time.start();
    for (const auto &[name, call] : calls)
        EXPECT_EQ(call(), ETIMEDOUT) << name;
    // Seven calls fail within 1.9 seconds together, so the later ones must reuse what the first
    // found out.
    EXPECT_LT(time.elapsed(), 1900) << "it waits only once";
    EXPECT_EQ(fileId(openFile, &id), 0) << "an open file must not seem to be empty";
    EXPECT_EQ(fileId(disk, &id), 0);
    // neverWait() was called in the main thread, so another thread gets permission to ask and may
    // block.
    EXPECT_EQ(std::async(std::launch::async, [&] { return mayAskFor(share); }).get(), true)
        << "others may wait";

    server.answerAgain();
    EXPECT_TRUE(QTest::qWaitFor([&] { return news > 0; }));
    EXPECT_EQ(fileId(share + "/Photos", &id), 0);
    fileLayer().close(openFile);
    neverWait(false);
}

// Otherwise, a file that seemed to be missing would be replaced, or one would be moved without its sidecar.
TEST(HangingServers, DoNotChangeTheirMindWithinAnEvent)
{
    using namespace std::chrono_literals;
    const VolumeTable table;
    table.makeFolder("share");
    table.makeFolder("other");
    ASSERT_TRUE(table.write(
        R"([{"mountPath": "DIR/share", "network": true}, {"mountPath": "DIR/other", "network": true}])"));
    const QByteArray share = QFile::encodeName(table.path("share")),
                     other = QFile::encodeName(table.path("other"));
    FileId id;
    int file;
    neverWait();
    {
        HangingServer server;
        EXPECT_EQ(fileId(share, &id), ETIMEDOUT);
        server.answerAgain();
        // Gives the answer time to arrive, so the refusal below is not just due to a slow reply.
        std::this_thread::sleep_for(100ms);
        EXPECT_EQ(createFile(share + "/list", 0600, &file), ETIMEDOUT) << "the old list was never read";
        QEventLoop dialog;
        // The nested loop runs this as an event of its own, in which the share can be used. Back
        // in the outer event, the earlier refusal still holds.
        QTimer::singleShot(0, &dialog, [&] {
            EXPECT_EQ(fileId(share, &id), 0) << "this is another event";
            dialog.quit();
        });
        dialog.exec();
        EXPECT_EQ(createFile(share + "/list", 0600, &file), ETIMEDOUT) << "the event still goes on";
        // Waiting explicitly for up to a second lifts the refusal within the same event.
        EXPECT_TRUE(isAnswering(share, 1s));
        EXPECT_EQ(fileId(share, &id), 0) << "it was awaited";
    }
    ASSERT_EQ(createFile(other + "/a.jpg", 0600, &file), 0);
    fileLayer().close(file);
    std::this_thread::sleep_for(1s); // the last answer counts for as long as it took, even on a busy computer
    const HangingServer server;
    // The rule works in both directions: the file was created in this event, so the rename may
    // follow although the server hangs by now. After processEvents() the server is judged afresh.
    EXPECT_EQ(renameNoReplace(other + "/a.jpg", other + "/b.jpg"), 0) << "the work has begun";
    QCoreApplication::processEvents();
    EXPECT_EQ(renameNoReplace(other + "/b.jpg", other + "/c.jpg"), ETIMEDOUT);
    neverWait(false);
}

TEST(HangingServers, ASlowServerGetsMoreTime)
{
    using namespace std::chrono_literals;
    const VolumeTable table;
    table.makeFolder("share");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}])"));
    const QByteArray share = QFile::encodeName(table.path("share"));
    // Delays each look by 1.3 seconds, except in the thread that created the object, so the test
    // itself is not slowed down.
    struct SlowServer : FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            if (std::this_thread::get_id() != own)
                std::this_thread::sleep_for(1300ms);
            return FileLayer::look(folder, path, flags, wanted, found);
        }
        const std::thread::id own = std::this_thread::get_id();
    };
    static SlowServer server; // abandoned threads may still be in it
    setFileLayer(&server);
    neverWait();
    QObject watcher;
    int news = 0;
    watchServers(&watcher, [&] { ++news; });
    EXPECT_FALSE(mayAskFor(share)) << "it may hang";
    EXPECT_TRUE(QTest::qWaitFor([&] { return news > 0; }));
    // The questions come about 0, 700 and 1400 ms after the news. That is longer than the 1300 ms
    // of one look, yet the answer must not change in between.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(mayAskFor(share)) << i;
        std::this_thread::sleep_for(700ms);
    }
    // Both settings outlive the test, so they are reset for the tests that follow.
    neverWait(false);
    setFileLayer(nullptr);
}
