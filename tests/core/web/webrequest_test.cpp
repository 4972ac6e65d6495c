/*
 * Sends web requests to a server that runs inside the test, so that no outside host is needed.
 * Each test gives the server a function from path to raw reply, where an empty reply means that
 * nothing comes back. answerTo makes a plain call out of the asynchronous askWeb by running the
 * event loop until the callback has delivered. The last test blocks a job's thread in waitForWeb
 * instead and ends the wait by cancelling.
 */
#include "core/web/webrequest.h"

#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "support/standinserver.h"

#include <QTest>
#include <gtest/gtest.h>

static WebAnswer answerTo(const WebRequest &request)
{
    std::optional<WebAnswer> found;
    QObject context;
    askWeb(request, &context, [&](const WebAnswer &answer) { found = answer; });
    EXPECT_FALSE(found) << "the call blocked";
    EXPECT_TRUE(QTest::qWaitFor([&] { return found.has_value(); }, 60'000));
    // After a timeout the expectation above has already failed; the default answer lets the
    // caller's own checks go on.
    return found.value_or(WebAnswer());
}

TEST(WebRequest, DistinguishesAnswersErrorsSilenceAndFloods)
{
    StandInServer server([&](const QByteArray &path) {
        if (path == "/silent")
            return QByteArray();
        if (path == "/moved")
            return QByteArray("HTTP/1.0 302 Found\r\nLocation: /good\r\n\r\n");
        if (path == "/file")
            return QByteArray("HTTP/1.0 302 Found\r\nLocation: file:///etc/hostname\r\n\r\n");
        if (path == "/missing")
            return StandInServer::page("<error>", "404 Not Found");
        return StandInServer::page(path == "/flood" ? QByteArray(100'000, 'x') : "hello");
    });
    const struct {
        QString path;
        bool isGood;
        int status;
        QByteArray body;
    } cases[] = {
        {"/good", true, 200, "hello"},
        {"/moved", true, 200, "hello"},
        {"/missing", false, 404, "<error>"},
        {"/silent", false, 0, ""},
    };
    for (const auto &expected : cases) {
        // Only the silent path has to run into its limit, so it gets 100 ms; the others get a
        // minute and don't fail on a slow machine.
        const std::chrono::milliseconds limit(expected.path == "/silent" ? 100 : 60'000);
        const WebAnswer answer = answerTo({QUrl(server.address() + expected.path), limit});
        EXPECT_EQ(answer.isGood(), expected.isGood) << qPrintable(expected.path);
        EXPECT_EQ(answer.status, expected.status) << qPrintable(expected.path);
        EXPECT_EQ(answer.body, expected.body) << qPrintable(expected.path);
        EXPECT_EQ(answer.error.contains("too long"), expected.path == "/silent") << qPrintable(answer.error);
    }
    // The page has 100,000 bytes and the third value allows 1000.
    EXPECT_FALSE(answerTo({QUrl(server.address() + "/flood"), std::chrono::minutes(1), 1000}).isGood());
    // A redirect is followed to another page, as with /moved, but not to a local file.
    EXPECT_FALSE(answerTo({QUrl(server.address() + "/file")}).isGood());
    EXPECT_FALSE(answerTo({QUrl("file:///etc/hostname")}).isGood());
}

TEST(WebRequest, SendsTheNameOfTheProgramAndAContactAddress)
{
    StandInServer server([](const QByteArray &) { return StandInServer::page("x"); });
    answerTo({QUrl(server.address())});
    Prefs::webContactAddress.set("https://people.example");
    answerTo({QUrl(server.address())});
    // Comes before the assertion, which would leave the test and keep the address for later tests.
    Prefs::webContactAddress.reset();
    ASSERT_EQ(server.requests.size(), 2);
    const QByteArray name = "user-agent: Tavrolind " TAVROLIND_VERSION " Linux (https://";
    EXPECT_TRUE(server.requests[0].contains(name + "tavrolind.example/)\r\n")) << server.requests[0].data();
    EXPECT_TRUE(server.requests[1].contains(name + "people.example)\r\n")) << server.requests[1].data();
}

TEST(WebRequest, AWaitingThreadCanStopAtOnce)
{
    StandInServer server([](const QByteArray &) { return QByteArray(); });
    UnseenProgress progress;
    WebAnswer answer;
    const int result = runJob(progress,
        [&](Progress &watched) {
            // With a limit of one hour, only the cancelling can end the wait in reasonable time.
            answer = waitForWeb(
                {QUrl(server.address()), std::chrono::hours(1)}, [&] { return !watched.isCancelled(); });
            return 0;
        },
        {{}, [&] {
             // Cancels only after the request has arrived, so that the thread is waiting by then.
             if (!server.requests.isEmpty())
                 progress.cancel();
         }});
    EXPECT_EQ(result, 0);
    EXPECT_FALSE(answer.isGood());
}
