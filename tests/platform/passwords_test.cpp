#include "platform/passwords.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThread>
#include <cerrno>
#include <gtest/gtest.h>

using namespace platform;

// A login session with an unlocked keyring of its own.
class Passwords : public testing::Test {
protected:
    void SetUp() override
    {
        if (QStandardPaths::findExecutable("gnome-keyring-daemon").isEmpty())
            GTEST_SKIP() << "no keyring here";
        qputenv("XDG_DATA_HOME", m_home.path().toUtf8());
        m_bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        ASSERT_TRUE(m_bus.waitForReadyRead());
        const QByteArray address = m_bus.readLine().trimmed();
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        m_keyring.start("gnome-keyring-daemon",
            {"--foreground", "--unlock", "--components=secrets", "--control-directory", m_home.path()});
        m_keyring.write("keyring password");
        m_keyring.closeWriteChannel();
        ASSERT_TRUE(m_keyring.waitForReadyRead());
        ASSERT_TRUE(waitForCollection(address));
    }
    ~Passwords() override
    {
        for (QProcess *process : {&m_keyring, &m_bus}) {
            process->kill();
            process->waitForFinished();
        }
    }
    // It says that it runs a moment before it is on the bus with the collection for new passwords.
    static bool waitForCollection(const QString &address)
    {
        constexpr int attempts = 2000, msBetween = 10;
        const QString connection = "keyring";
        QDBusMessage question = QDBusMessage::createMethodCall("org.freedesktop.secrets",
            "/org/freedesktop/secrets", "org.freedesktop.Secret.Service", "ReadAlias");
        question << "default";
        QString path;
        for (int i = 0; i < attempts && path.size() <= 1; ++i) {
            QThread::msleep(i ? msBetween : 0);
            const QDBusReply<QDBusObjectPath> answer =
                QDBusConnection::connectToBus(address, connection).call(question);
            path = answer.value().path();
        }
        QDBusConnection::disconnectFromBus(connection);
        return path.size() > 1; // "/": none
    }
    static QByteArray secretTool(const QStringList &arguments)
    {
        QProcess tool;
        tool.start("secret-tool", arguments);
        tool.waitForFinished();
        return tool.readAllStandardOutput();
    }

    const QTemporaryDir m_home;
    QProcess m_bus, m_keyring;
};

TEST_F(Passwords, OfAnAccountLieInTheKeyringOfTheDesktop)
{
    const QString server = "smb://nas/photos", longPassword(500, u'ü');
    EXPECT_TRUE(securityLoadPasswordFromKeychain(server, "ann").isNull());
    ASSERT_EQ(securityStorePasswordInKeychain(server, "ann", "first"), 0);
    EXPECT_EQ(securityStorePasswordInKeychain(server, "tom", "of Tom"), 0);
    EXPECT_EQ(securityStorePasswordInKeychain(server, "ann", longPassword), 0);
    EXPECT_EQ(securityLoadPasswordFromKeychain(server, "ann"), longPassword);
    EXPECT_EQ(securityLoadPasswordFromKeychain(server, "tom"), "of Tom");
    EXPECT_EQ(secretTool({"lookup", "service", server, "account", "tom"}), "of Tom");
    EXPECT_TRUE(securityLoadPassword(server).isNull()); // another kind
}

TEST_F(Passwords, AServiceHasOne)
{
    ASSERT_EQ(securityStorePassword("cloud", "ann", "first"), 0);
    EXPECT_EQ(securityStorePassword("cloud", "tom", "second"), 0);
    EXPECT_EQ(securityLoadPassword("cloud"), "second");
    EXPECT_EQ(secretTool({"lookup", "service", "cloud", "account", "ann"}), "");
    EXPECT_EQ(securityStorePassword("cloud", "tom", ""), 0);
    EXPECT_TRUE(securityLoadPassword("cloud").isNull());
}

TEST(PasswordsWithoutKeyring, AreNotStored)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    EXPECT_EQ(securityStorePasswordInKeychain("server", "ann", "secret"), ENOSYS);
    EXPECT_TRUE(securityLoadPasswordFromKeychain("server", "ann").isNull());
}
