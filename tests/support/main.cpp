#include "core/base/undo.h"
#include "core/preferences/userdefaults.h"

#include <QApplication>
#include <QDirIterator>
#include <QNetworkProxy>
#include <QProcessEnvironment>
#include <QTemporaryDir>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>

// The encoder for HEIC pictures never frees some of its memory.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libx265";
}

// Available only with the address sanitizer.
extern "C" [[gnu::weak]] int __lsan_do_recoverable_leak_check(); // returns 1 if there are leaks
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*callback)());
extern "C" [[gnu::weak]] int __asan_report_present();

// Fails if the program shows a text that doesn't exist. Keys that end in 99999 are missing on purpose.
static void failAtMissingTexts()
{
    static const QtMessageHandler print =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext &context, const QString &message) {
            if (!message.startsWith("No text for the key"))
                print(type, context, message);
            else if (!message.endsWith("99999"))
                ADD_FAILURE() << qPrintable(message);
        });
}

// Blocks connections to all other computers, so that no test contacts a real server.
class OnlyThisMachine : public QNetworkProxyFactory {
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery &query) override
    {
        constexpr quint16 discardPort = 9;
        const QString host = query.peerHostName();
        const bool isHere = host.isEmpty() || host == "localhost" || host.startsWith("127.") || host == "::1";
        return {isHere ? QNetworkProxy(QNetworkProxy::NoProxy)
                       : QNetworkProxy(QNetworkProxy::HttpProxy, "127.0.0.1", discardPort)};
    }
};

// Keeps tests that run in the same process from finding what earlier ones have left: files in the home
// folder, settings, steps to undo, calls for the main thread, and changes to the environment and language.
class CleanStarts : public testing::EmptyTestEventListener {
public:
    explicit CleanStarts(QString home)
        : m_home(std::move(home))
    {
    }

private:
    // These chose the tests of this program. If a test starts it again, it chooses for itself.
    void OnTestProgramStart(const testing::UnitTest &) override
    {
        for (const char *name : {"GTEST_FILTER", "GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
            qunsetenv(name);
    }

    void OnTestStart(const testing::TestInfo &) override
    {
        // Threads can leave calls for the main thread, such as announcements about their test's catalogs.
        QCoreApplication::sendPostedEvents();
        UndoManager::singleton().removeAllActions();
        UserDefaults::standard().synchronize(); // now, not in the middle of the test
        QDirIterator files(m_home, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString file = files.next(); // deleted settings would be written again
            file == UserDefaults::filePath() ? QFile::resize(file, 0) : QFile::remove(file);
        }
        UserDefaults::standard().synchronize();
        m_environment = QProcessEnvironment::systemEnvironment();
    }

    void OnTestEnd(const testing::TestInfo &) override
    {
        QLocale::setDefault(QLocale::system());
        const QProcessEnvironment left = QProcessEnvironment::systemEnvironment();
        for (const QString &name : left.keys() + m_environment.keys()) {
            if (!m_environment.contains(name))
                qunsetenv(qPrintable(name));
            else if (left.value(name) != m_environment.value(name))
                qputenv(qPrintable(name), m_environment.value(name).toUtf8());
        }
    }

    const QString m_home;
    QProcessEnvironment m_environment;
};

// Uses a temporary home folder and no screen.
static int runTests(int argc, char **argv)
{
    QTemporaryDir home;
    if (!qEnvironmentVariableIsSet("TAVROLIND_TEST_HOME")) {
        const QByteArray path = home.path().toUtf8();
        qputenv("HOME", path);
        qputenv("XDG_DATA_HOME", path + "/data");
        qputenv("XDG_CONFIG_HOME", path + "/config");
        qputenv("XDG_CACHE_HOME", path + "/cache");
    }
    qputenv("LC_ALL", "C.UTF-8"); // makes numbers and dates look the same on every desktop
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    if (GTEST_FLAG_GET(list_tests)) // ./test asks for their names
        return RUN_ALL_TESTS();
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    failAtMissingTexts();
    QNetworkProxyFactory::setApplicationProxyFactory(new OnlyThisMachine);
    testing::UnitTest::GetInstance()->listeners().Append(new CleanStarts(home.path()));
    return RUN_ALL_TESTS();
}

static int result = 0;

[[noreturn]] static void endTests()
{
    std::fflush(nullptr);
    std::_Exit(result);
}

// Exits like the program, without destroying objects that threads may still use.
int main(int argc, char **argv)
{
    result = runTests(argc, argv);
#ifndef __SANITIZE_THREAD__ // the thread sanitizer reports its findings only on a normal exit
    if (__lsan_do_recoverable_leak_check) {
        // Sometimes the leak check itself fails because a thread is just ending. That isn't a leak.
        __sanitizer_set_death_callback([] {
            if (!__asan_report_present())
                endTests();
        });
        result |= __lsan_do_recoverable_leak_check();
    }
    endTests();
#endif
    return result;
}
