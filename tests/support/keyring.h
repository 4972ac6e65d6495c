/*
 * Starts a private session bus with a gnome-keyring-daemon on it, and points this process's
 * DBUS_SESSION_BUS_ADDRESS at that bus. start() must succeed before restart() or lock(), which
 * reuse the bus address and collection path that it stored.
 */
#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThread>

// A login session with its own, unlocked keyring.
class TestKeyring {
public:
    ~TestKeyring()
    {
        // The keyring ends before the bus it talks to, and both before m_home, the first member
        // and so the last destroyed, deletes the keyring's folder.
        for (QProcess *process : {&m_keyring, &m_bus}) {
            process->kill();
            process->waitForFinished();
        }
    }
    static bool isInstalled() { return !QStandardPaths::findExecutable("gnome-keyring-daemon").isEmpty(); }
    bool start()
    {
        m_bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        if (!m_bus.waitForReadyRead())
            return false;
        m_address = m_bus.readLine().trimmed();
        // Must be set before startKeyring(), which copies this environment for the daemon.
        qputenv("DBUS_SESSION_BUS_ADDRESS", m_address);
        return startKeyring();
    }
    bool restart() // simulates a crash of the keyring; the session continues
    {
        m_keyring.kill();
        m_keyring.waitForFinished();
        // With the old path left in, waitForCollection() would return at once, before the new
        // keyring is ready.
        m_collection.clear();
        return startKeyring();
    }
    bool lock()
    {
        const QList<QDBusObjectPath> what{QDBusObjectPath(m_collection)};
        const QDBusMessage answer = call("Lock", QVariant::fromValue(what));
        // A successful reply begins with an array of objects, an error reply with a text.
        return answer.arguments().value(0).value<QDBusArgument>().currentType() == QDBusArgument::ArrayType;
    }

private:
    bool startKeyring()
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("XDG_DATA_HOME", m_home.path());
        m_keyring.setProcessEnvironment(environment);
        m_keyring.start("gnome-keyring-daemon",
            {"--foreground", "--unlock", "--components=secrets", "--control-directory", m_home.path()});
        m_keyring.write("keyring password");
        m_keyring.closeWriteChannel();
        return m_keyring.waitForReadyRead() && waitForCollection();
    }
    // The keyring reports that it's running a moment before its default collection is available on the bus.
    bool waitForCollection()
    {
        constexpr int attempts = 2000, msBetween = 10;
        // A failed call gives an empty path, so lengths 0 and 1 both mean another try. The first
        // doesn't wait, the other 1999 wait 10 ms each: about 20 s in total.
        for (int i = 0; i < attempts && m_collection.size() <= 1; ++i) {
            QThread::msleep(i ? msBetween : 0);
            m_collection = QDBusReply<QDBusObjectPath>(call("ReadAlias", "default")).value().path();
        }
        return m_collection.size() > 1; // "/" means that there is none
    }
    QDBusMessage call(const QString &method, const QVariant &argument) const
    {
        const QString connection = "keyring";
        QDBusMessage question = QDBusMessage::createMethodCall(
            "org.freedesktop.secrets", "/org/freedesktop/secrets", "org.freedesktop.Secret.Service", method);
        question << argument;
        // Otherwise, the bus would start another keyring, which is locked.
        question.setAutoStartService(false);
        const QDBusMessage answer =
            QDBusConnection::connectToBus(QString::fromUtf8(m_address), connection).call(question);
        // While the name is taken, connectToBus() returns the existing connection instead of
        // opening a new one.
        QDBusConnection::disconnectFromBus(connection);
        return answer;
    }

    const QTemporaryDir m_home;
    QProcess m_bus, m_keyring;
    QByteArray m_address;
    QString m_collection;
};
