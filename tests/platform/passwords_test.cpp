#include "platform/desktop/passwords.h"

#include "support/keyring.h"

#include <cerrno>
#include <gtest/gtest.h>
#include <optional>

using namespace platform;

class Passwords : public testing::Test {
protected:
    // GLib connects a process to only one session.
    static void SetUpTestSuite()
    {
        if (TestKeyring::isInstalled()) {
            ASSERT_TRUE(keyring.emplace().start());
        }
    }
    static void TearDownTestSuite() { keyring.reset(); }
    void SetUp() override
    {
        if (!keyring)
            GTEST_SKIP() << "no keyring here";
        ASSERT_TRUE(keyring->restart()); // restarts with an unlocked keyring
    }
    static QByteArray secretTool(const QStringList &arguments)
    {
        QProcess tool;
        tool.start("secret-tool", arguments);
        tool.waitForFinished();
        return tool.readAllStandardOutput();
    }

    inline static std::optional<TestKeyring> keyring;
};

TEST_F(Passwords, OfAnAccountAreInTheDesktopsKeyring)
{
    const QString server = "smb://nas/photos", longPassword(500, u'ü');
    EXPECT_TRUE(securityLoadPasswordFromKeychain(server, "ann").isNull());
    ASSERT_EQ(securityStorePasswordInKeychain(server, "ann", "first"), 0);
    EXPECT_EQ(securityStorePasswordInKeychain(server, "tom", "of Tom"), 0);
    EXPECT_EQ(securityStorePasswordInKeychain(server, "ann", longPassword), 0);
    EXPECT_EQ(securityLoadPasswordFromKeychain(server, "ann"), longPassword);
    EXPECT_EQ(securityLoadPasswordFromKeychain(server, "tom"), "of Tom");
    EXPECT_EQ(secretTool({"lookup", "service", server, "account", "tom"}), "of Tom");
    EXPECT_TRUE(securityLoadPassword(server).isNull()); // a different kind
}

TEST_F(Passwords, CanBeStoredForAService)
{
    ASSERT_EQ(securityStorePassword("cloud", "ann", "first"), 0);
    EXPECT_EQ(securityStorePassword("cloud", "tom", "second"), 0);
    EXPECT_EQ(securityLoadPassword("cloud"), "second");
    EXPECT_EQ(secretTool({"lookup", "service", "cloud", "account", "ann"}), "");
    EXPECT_EQ(securityStorePassword("cloud", "tom", ""), 0);
    EXPECT_TRUE(securityLoadPassword("cloud").isNull());
}

TEST_F(Passwords, AreFoundAfterTheKeyringWasRestarted)
{
    ASSERT_EQ(securityStorePassword("cloud", "ann", "first"), 0);
    ASSERT_TRUE(keyring->restart());
    EXPECT_EQ(securityLoadPassword("cloud"), "first");
    EXPECT_EQ(securityStorePassword("cloud", "ann", "second"), 0);
    EXPECT_EQ(securityLoadPassword("cloud"), "second");
}

TEST_F(Passwords, AreNotReadFromALockedKeyringWithoutAsking)
{
    ASSERT_EQ(securityStorePassword("cloud", "ann", "of the cloud"), 0);
    ASSERT_EQ(securityStorePasswordInKeychain("server", "ann", "of the server"), 0);
    bool isLocked = true;
    EXPECT_EQ(securityLoadPassword("cloud", &isLocked), "of the cloud");
    EXPECT_FALSE(isLocked);
    EXPECT_EQ(securityLoadPasswordFromKeychain("server", "ann", &isLocked), "of the server");
    EXPECT_TRUE(securityLoadPassword("server", &isLocked).isNull()); // a different kind

    ASSERT_TRUE(keyring->lock());
    EXPECT_TRUE(securityLoadPassword("cloud", &isLocked).isNull());
    EXPECT_TRUE(isLocked);
    isLocked = false;
    EXPECT_TRUE(securityLoadPasswordFromKeychain("server", "ann", &isLocked).isNull());
    EXPECT_TRUE(isLocked);
    EXPECT_TRUE(securityLoadPasswordFromKeychain("server", "tom", &isLocked).isNull());
    EXPECT_FALSE(isLocked) << "there is none to unlock";
}

TEST(PasswordsWithoutKeyring, AreNotStored)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    EXPECT_EQ(securityStorePasswordInKeychain("server", "ann", "secret"), ENOSYS);
    EXPECT_TRUE(securityLoadPasswordFromKeychain("server", "ann").isNull());
}
