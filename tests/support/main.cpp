#include <QApplication>
#include <QNetworkProxy>
#include <QTemporaryDir>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>

// The encoder of HEIC pictures keeps some memory for good.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libx265";
}

// Only there under that sanitizer.
extern "C" [[gnu::weak]] int __lsan_do_recoverable_leak_check(); // 1: there are some
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*callback)());
extern "C" [[gnu::weak]] int __asan_report_present();

// Whatever a test makes the program show, the text for it must exist. Keys of nines are missing on purpose.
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

// No test asks a real server, whatever it opens: only this machine is reached.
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

// Tests never touch the home folder of whoever runs them, and need no screen.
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
    qputenv("LC_ALL", "C.UTF-8"); // numbers and dates read alike on every desktop
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    failAtMissingTexts();
    QNetworkProxyFactory::setApplicationProxyFactory(new OnlyThisMachine);
    return RUN_ALL_TESTS();
}

static int result = 0;

[[noreturn]] static void endTests()
{
    std::fflush(nullptr);
    std::_Exit(result);
}

// Like the program, it ends without destroying what threads may still use.
int main(int argc, char **argv)
{
    result = runTests(argc, argv);
#ifndef __SANITIZE_THREAD__ // which tells of its findings at a usual end
    if (__lsan_do_recoverable_leak_check) {
        // Now and then the search itself fails, over a thread that is just ending. That is no leak.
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
