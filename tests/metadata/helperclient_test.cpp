#include "metadata/client/helperclient.h"

#include "core/feedback/alerts.h"
#include "core/preferences/preferences.h"
#include "metadata/client/helperconnection.h"
#include "support/alertanswers.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {
enum Request { Records, Thumbnail, AudioPreview, Text, Info, FileCheck };
constexpr Request allRequests[] = {Records, Thumbnail, AudioPreview, Text, Info, FileCheck};

// The result of one request. The stand-in helper answers with the path.
QByteArray ask(crashGuardBlock &guard, Request request, const QString &path)
{
    cgSimpleResult result;
    QByteArray digest;
    switch (request) {
    case Records:
        crashGuardGetMetadata(guard, path, 256, HelperReader::Photo, 0, &result);
        return result.visualThumbnail;
    case Thumbnail:
        crashGuardAddThumbnail(guard, path, 256, false, &result);
        return result.visualThumbnail;
    case AudioPreview:
        crashGuardAddAudioPreview(guard, path, 10, &result);
        return result.audioThumbnail;
    case Text:
        return crashGuardGetTextPreview(guard, path, 100).toUtf8();
    case Info:
        return crashGuardGetInfo(guard, HelperCommand::SoundDesigner, path, 1024);
    case FileCheck:
        // A result other than 0 means failure. The digest is then ignored, so a failed check
        // compares equal to "" like the other failed requests.
        return crashGuardGetFileCheck(guard, path, &digest) ? QByteArray() : digest;
    }
    return {};
}

// The digest of a file check has 16 bytes, so only the start of the path fits. QByteArray::first()
// requires at least that many, so the path must not be shorter.
QByteArray rightAnswer(Request request, const QString &path)
{
    return request == FileCheck ? path.toUtf8().first(16) : path.toUtf8();
}

// The entries are links, and those of pipes and sockets point to names that are no files, which
// QDir lists only with QDir::System. The listing may count its own open directory, but it does so
// in every call, so two counts can be compared.
int openFiles()
{
    return int(
        QDir("/proc/self/fd").entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot).size());
}

// Linux separates the arguments in cmdline by zero bytes, so the text must lie within a single
// argument. A process that ends during the loop can no longer be opened and is skipped.
bool anyProcessNames(const QByteArray &text)
{
    for (const QString &pid : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
        QFile commandLine("/proc/" + pid + "/cmdline");
        if (commandLine.open(QFile::ReadOnly) && commandLine.readAll().contains(text))
            return true;
    }
    return false;
}
}

class HelperClient : public testing::Test {
protected:
    // The variable is set again for every test, so the wrong path in ReportsAMissingHelperOnce
    // does not reach the tests after it.
    HelperClient()
    {
        qputenv("TAVROLIND_HELPER",
            QFile::encodeName(QCoreApplication::applicationDirPath() + "/standin_helper"));
    }

    QString named(const QString &manner) const { return m_folder.filePath(manner + ".jpg"); }

    QTemporaryDir m_folder;
};

TEST_F(HelperClient, ABadFileDoesNotAffectOthers)
{
    const int filesBefore = openFiles();
    for (const QString manner :
        {"dies", "half a word", "short", "too much", "nothing", "misfit", "of another command"}) {
        for (const Request request : allRequests) {
            // Records have no case "of another command", and the other requests have no "misfit".
            // Of the 7 * 6 = 42 combinations, 36 remain.
            if (request == Records ? manner == "of another command" : manner == "misfit")
                continue;
            SCOPED_TRACE(testing::Message() << qPrintable(manner) << ", request " << request);
            const CrashGuard guard = crashGuardSimpleInit();
            EXPECT_EQ(ask(*guard, request, named(manner)), "");
            // After "nothing", the same process goes on. After the other manners it must be gone,
            // since the rest of a broken reply could otherwise be taken for the next one.
            EXPECT_EQ(crashGuardIsRunning(*guard), manner == "nothing");
            // The first round asks for records and the second repeats the kind that has just
            // failed, both on the same guard.
            for (const Request next : {Records, request})
                EXPECT_EQ(ask(*guard, next, named("next")), rightAnswer(next, named("next")));
        }
    }
    // Every guard was destroyed at the end of its round, so the pipes to all these helpers must be
    // closed again.
    EXPECT_EQ(openFiles(), filesBefore);
}

TEST_F(HelperClient, AnAnswerNeverReachesTheNextFile)
{
    const CrashGuard guard = crashGuardSimpleInit();
    for (const Request request : allRequests) {
        // The first file leaves an extra reply behind. With the other, the helper ends while the next request
        // arrives.
        for (const QString manner : {"long", "last"}) {
            EXPECT_EQ(ask(*guard, request, named(manner)), rightAnswer(request, named(manner)));
            EXPECT_EQ(ask(*guard, request, named("next")), rightAnswer(request, named("next")));
        }
    }
}

TEST_F(HelperClient, WorkersWaitNoLongerThanTheTimeout)
{
    VXPrefsManager::singleton().prefSetNumber(8, "crashGuardTimeout");
    const struct {
        Request request;
        const char *manner;
        bool isAnswered;
    } cases[] = {
        {Records, "stalls", false},
        {Records, "stalls midway", false},
        {Thumbnail, "stalls midway", false},
        {Text, "late", false},
        {FileCheck, "late", true}, // for a large file
        {Records, "leaves a tool", false},
        {Info, "late", false},
        {Records, "next", true},
    };
    std::vector<std::thread> workers;
    for (const auto &c : cases) {
        // The guard is made in the main thread and then belongs to the worker's lambda, so each
        // worker has its own. The reference c stays valid because the workers are joined before
        // the cases go away.
        workers.emplace_back([&, guard = crashGuardSimpleInit()] {
            const QString path = named(c.manner);
            QElapsedTimer time;
            time.start();
            EXPECT_EQ(ask(*guard, c.request, path), c.isAnswered ? rightAnswer(c.request, path) : "");
            EXPECT_LT(time.elapsed(), 60'000);
            // If a late answer were still on its way, it would shift the following ones, and a
            // request would get the path of another file.
            for (int i = 0; i < 100; ++i) {
                const QString next = named("file " + QString::number(i));
                ASSERT_EQ(ask(*guard, c.request, next), rightAnswer(c.request, next)) << c.manner;
            }
        });
    }
    for (std::thread &worker : workers)
        worker.join();
    // The workers have ended here and their guards with them. A process whose command line still
    // had this path would have outlived its helper.
    EXPECT_FALSE(anyProcessNames(named("leaves a tool").toUtf8()));
}

TEST_F(HelperClient, CancelingStopsTheWaitAndLeavesNothingBehind)
{
    std::atomic<bool> isCancelled = false;
    // The guard calls a lambda that refers to the flag, so the flag is declared first and
    // destroyed last.
    const CrashGuard guard = crashGuardInit([&] { return isCancelled.load(); });
    std::thread people([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        isCancelled = true;
    });
    QElapsedTimer time;
    time.start();
    cgSimpleResult result;
    EXPECT_EQ(crashGuardSimpleGetMetaData(*guard, named("stalls"), {}, &result), -2);
    EXPECT_LT(time.elapsed(), 60'000);
    // The thread is joined before the flag is cleared, because it could otherwise set the flag
    // afterwards and cancel the next request.
    people.join();
    isCancelled = false;
    EXPECT_EQ(ask(*guard, Records, named("next")), named("next").toUtf8());
}

// The code depends on the request as well as on the fault: "nothing" is -1 for records but -9 for
// a thumbnail, and "short" is -12 or -10. A helper that dies gives the same -2 as a cancelled
// request. One guard serves all calls, so each code must also be right after the failure before
// it.
TEST_F(HelperClient, ResultCodes)
{
    const CrashGuard guard = crashGuardSimpleInit();
    cgSimpleResult result;
    QByteArray digest;
    const auto records = [&](const char *manner) {
        return crashGuardSimpleGetMetaData(*guard, named(manner), {}, &result);
    };
    EXPECT_EQ(records("nothing"), -1);
    EXPECT_EQ(records("dies"), -2);
    EXPECT_EQ(records("misfit"), -8);
    EXPECT_EQ(records("short"), -12);
    EXPECT_EQ(crashGuardAddThumbnail(*guard, named("nothing"), 0, false, &result), -9);
    EXPECT_EQ(crashGuardAddThumbnail(*guard, named("short"), 0, false, &result), -10);
    EXPECT_EQ(crashGuardAddThumbnail(*guard, named("too much"), 0, false, &result), -10);
    EXPECT_EQ(crashGuardGetFileCheck(*guard, named("too much"), &digest), -13);
}

TEST_F(HelperClient, ReturnsTheKindOfFileEvenIfTheHelperDoesNot)
{
    const CrashGuard guard = crashGuardSimpleInit();
    const struct {
        const char *name;
        quint16 type;
    } cases[] = {{"a.JPG", MediaType::Jpeg}, {"a.nef", MediaType::CameraRaw}, {"a.png", 0}};
    for (const auto &c : cases) {
        // A new result for each name keeps the type of one file from passing as that of the next.
        cgSimpleResult result;
        EXPECT_EQ(crashGuardSimpleGetMetaData(*guard, m_folder.filePath(c.name), {}, &result), 0);
        EXPECT_EQ(result.mediaInfo.tmmiType, c.type) << c.name;
    }
}

TEST_F(HelperClient, UsesTheTimeoutFromThePreferences)
{
    const struct {
        int stored, seconds;
    } cases[] = {{3, 90}, {-1, 90}, {5, 5}, {300, 300}};
    for (const auto &c : cases) {
        // The cast stores -1 as 4294967295. This value and 3 lead to 90 seconds, while 5 and 300
        // are used as they are.
        VXPrefsManager::singleton().prefSetNumber(quint32(c.stored), "crashGuardTimeout");
        EXPECT_EQ(crashGuardBlock({}).timeOut().count(), c.seconds);
    }
}

TEST_F(HelperClient, ReportsAMissingHelperOnce)
{
    qputenv("TAVROLIND_HELPER", "/no/such/program");
    int alerts = 0;
    const Installed<AlertAnswers> answers([&](const Alert &) { return ++alerts; });
    const CrashGuard first = crashGuardSimpleInit(), second = crashGuardSimpleInit();
    cgSimpleResult result;
    EXPECT_EQ(crashGuardSimpleGetMetaData(*first, named("next"), {}, &result), -5);
    // Pending events are handled before the count is checked, so an alert that was only queued is
    // counted too.
    QCoreApplication::processEvents(); // here, the program would quit
    EXPECT_EQ(alerts, 1);
}
