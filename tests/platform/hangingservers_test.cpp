#include "platform/files.h"
#include "platform/hangingservers.h"
#include "platform/patientquestions.h"
#include "platform/volumes.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTest>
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
    ASSERT_EQ(makeLink("../share/Photos", disk + "/link", false), 0);
    int openFile;
    ASSERT_EQ(createFile(share + "/Photos/open", 0600, &openFile), 0);
    HangingServer server;
    neverWait();
    QObject watcher;
    int news = 0;
    watchServers(&watcher, [&] { ++news; });

    FileId id;
    int file;
    std::vector<FolderItem> items;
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
    EXPECT_LT(time.elapsed(), 1900) << "it waits only once";
    EXPECT_EQ(fileId(openFile, &id), 0) << "an open file must not seem to be empty";
    {
        const PatientThread saving;
        EXPECT_EQ(fileId(share + "/Photos", &id), 0);
    }
    EXPECT_EQ(fileId(share + "/Photos", &id), ETIMEDOUT);
    EXPECT_EQ(fileId(disk, &id), 0);
    EXPECT_EQ(std::async(std::launch::async, [&] { return mayAskFor(share); }).get(), true)
        << "others may wait";

    server.answerAgain();
    EXPECT_TRUE(QTest::qWaitFor([&] { return news > 0; }));
    EXPECT_EQ(fileId(share + "/Photos", &id), 0);
    fileLayer().close(openFile);
    neverWait(false);
}

TEST(HangingServers, ACommandNeverSeesOnlySomeOfTheFiles)
{
    using namespace std::chrono_literals;
    const VolumeTable table;
    table.makeFolder("share");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}])"));
    const QByteArray share = QFile::encodeName(table.path("share")), photo = share + "/a.jpg";
    neverWait();
    int file;
    FileId id;
    ASSERT_EQ(createFile(photo, 0600, &file), 0);
    fileLayer().close(file);

    HangingServer server;
    std::this_thread::sleep_for(100ms); // so that the last answer doesn't count any more
    EXPECT_EQ(fileId(photo, &id), 0) << "whoever has begun to change files waits";
    QCoreApplication::processEvents();
    EXPECT_EQ(fileId(photo, &id), ETIMEDOUT);

    server.answerAgain();
    EXPECT_TRUE(std::async(std::launch::async, [&] { return isAnswering(share, 10s); }).get());
    EXPECT_EQ(renameNoReplace(photo, share + "/b.jpg"), ETIMEDOUT) << "its sidecar seemed to be missing";
    QCoreApplication::processEvents();
    EXPECT_EQ(renameNoReplace(photo, share + "/b.jpg"), 0);
    neverWait(false);
}

TEST(HangingServers, ASlowServerGetsMoreTime)
{
    using namespace std::chrono_literals;
    const VolumeTable table;
    table.makeFolder("share");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}])"));
    const QByteArray share = QFile::encodeName(table.path("share"));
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
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(mayAskFor(share)) << i;
        std::this_thread::sleep_for(700ms);
    }
    neverWait(false);
    setFileLayer(nullptr);
}
