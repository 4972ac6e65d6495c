#include <QApplication>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// The encoder of HEIC pictures keeps some memory for good.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libx265";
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
    return RUN_ALL_TESTS();
}
