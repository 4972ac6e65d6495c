/*
 * Checks the log file: which lines reach it, that writers on several threads do not disturb each
 * other, and that it is archived once it grows too large. The tests share one real file and the
 * global switches for logging, so the fixture resets the file and the active state before and
 * after each test. Contents are compared by reading the whole file again.
 */
#include "core/base/log.h"
#include "core/base/logrotation.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/formats/zipfile.h"

#include <QDateTime>
#include <QDir>
#include <QRegularExpression>
#include <QThreadPool>
#include <gtest/gtest.h>
#include <thread>

static QString contentOfLog()
{
    QFile file(tavLogFilePath());
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

static QStringList olderLogs()
{
    // The "2" after the last dot keeps the current log out of the result.
    return QDir(tavLogAppSupportFolderPath()).entryList({"Tavrolind.log.2*"}, QDir::Files);
}

static QString longLine(int thread)
{
    // The thread's number is repeated 20 times, so a line torn apart by another thread would no
    // longer match as a whole.
    return QString(" of thread %1").arg(thread).repeated(20) + '\n';
}

class Log : public testing::Test {
protected:
    void SetUp() override
    {
        QFile::remove(tavLogFilePath());
        tavLogSetActive(false);
    }
    void TearDown() override { SetUp(); }
};

TEST_F(Log, StartsWithTheComputerAndContainsLinesOnlyWhileActive)
{
    TavLog("only on the error stream");
    // A forced line is written although logging is off, and its "%@" must come out as plain text.
    TavForceLog("always 100%@");
    tavLogSetActive(true);
    TavLog("switched on");
    const QString content = contentOfLog();
    EXPECT_TRUE(content.startsWith("Tavrolind ")) << qPrintable(content);
    EXPECT_EQ(content.count("RAM: "), 1);
    EXPECT_FALSE(content.contains("only on"));
    const QString year = QString::number(QDate::currentDate().year());
    // The dot does not match a line break here, so the two entries must follow the header
    // directly, with nothing between them.
    const QRegularExpression lines(
        " MB\n\n.*" + year + ".* - always 100%@\n.*" + year + ".* - switched on\n$");
    EXPECT_TRUE(content.contains(lines)) << qPrintable(content);
}

TEST_F(Log, LinesOfManyThreadsDoNotMix)
{
    constexpr int threadCount = 6, lines = 100;
    std::atomic<int> told = 0;
    QObject observer;
    Notifications::center().observe(Notify::LogWritten, &observer, [&] { ++told; });
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i) {
        threads.emplace_back([i] {
            for (int n = 0; n < lines; ++n)
                tavLogAppendStringToLogFile(longLine(i));
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    // Observers are called before the append returns, so after the joins no notification can be
    // outstanding.
    EXPECT_EQ(told, threadCount * lines);
    const QString content = contentOfLog();
    // Six threads may find the file missing at once, but only one may write the header.
    EXPECT_EQ(content.count("RAM: "), 1);
    for (int i = 0; i < threadCount; ++i)
        EXPECT_EQ(content.count(longLine(i)), lines);
}

TEST_F(Log, IsCompressedWhenItGrowsPastItsLimit)
{
    constexpr qint64 limit = 100'000'000;
    // Resizing avoids writing 100 MB. With "x" the file has exactly the limit, which is still
    // allowed.
    ASSERT_TRUE(QFile::resize(tavLogFilePath(), limit - 1));
    tavLogAppendStringToLogFile("x");
    EXPECT_EQ(tavLogFileSize(), quint64(limit));
    EXPECT_TRUE(olderLogs().isEmpty());
    tavLogSetRotates(false); // like in a helper process
    tavLogAppendStringToLogFile("y");
    EXPECT_EQ(tavLogFileSize(), quint64(limit) + 1);
    tavLogSetRotates(true);
    QFile openInHelper(tavLogFilePath()); // Glintwick may not open a new one
    ASSERT_TRUE(openInHelper.open(QFile::Append | QFile::Unbuffered));
    tavLogAppendStringToLogFile("z");
    // This handle was opened before the log was archived, yet its line must land in the new log.
    // That works only if the file at this path is emptied and not replaced.
    openInHelper.write("from a helper\n");
    tavLogAppendStringToLogFile("next\n");
    const QString content = contentOfLog();
    EXPECT_TRUE(content.startsWith("Tavrolind ") && content.endsWith("\n\nfrom a helper\nnext\n"));

    // The compression runs in the thread pool, so the archive may not be complete before this.
    QThreadPool::globalInstance()->waitForDone();
    ASSERT_EQ(olderLogs().size(), 1);
    const auto archive = zipFile::open(tavLogAppSupportFolderPath() + '/' + olderLogs().first());
    ASSERT_TRUE(archive);
    ASSERT_EQ(archive->members().size(), 1);
    // The 99,999,999 bytes from the resize plus "x", "y" and "z" make 100,000,002.
    EXPECT_EQ(archive->members().first().size, quint64(limit) + 2);
}
