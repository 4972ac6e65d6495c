#include <QApplication>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// The encoder of HEIC pictures keeps some memory for good.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libx265";
}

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

// Tests never touch the home folder of whoever runs them, and need no screen.
int main(int argc, char **argv)
{
    QTemporaryDir home;
    if (!qEnvironmentVariableIsSet("TAVROLIND_TEST_HOME")) {
        const QByteArray path = home.path().toUtf8();
        qputenv("HOME", path);
        qputenv("XDG_DATA_HOME", path + "/data");
        qputenv("XDG_CONFIG_HOME", path + "/config");
        qputenv("XDG_CACHE_HOME", path + "/cache");
    }
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    failAtMissingTexts();
    return RUN_ALL_TESTS();
}
