/*
 * Runs a private message bus and plays the services on it, so that tests can prepare replies and
 * see what the program asked for. The suite starts the daemon once; each test then gets a fresh
 * recorder living in its own thread. A test fills in answers or errors, calls offer() with the
 * service's name and lets the program send its messages. Without a daemon, the address stays empty
 * and the tests are skipped.
 */
#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QHash>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>
#include <gtest/gtest.h>
#include <mutex>

// Answers and records all messages.
class Service : public QDBusVirtualObject {
public:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override
    {
        const std::lock_guard lock(mutex);
        const bool isProperty = message.member() == "Get";
        // Reading a property arrives as "Get" with the interface and the property's name, so it is
        // filed under the latter.
        const QString name = isProperty ? message.arguments().value(1).toString() : message.member();
        calls += name;
        arguments[name] = message.arguments();
        // An error takes precedence over an answer; a name with neither gets an empty reply.
        if (errors.contains(name))
            return connection.send(message.createErrorReply(errors[name], "refused"));
        const QVariant answer = answers.value(name);
        QVariantList reply;
        if (answer.typeId() == QMetaType::QVariantList)
            reply = answer.toList(); // the reply has several values
        else if (answer.isValid())
            reply += isProperty ? QVariant::fromValue(QDBusVariant(answer)) : answer;
        return connection.send(message.createReply(reply));
    }
    bool wasCalled(const QString &name)
    {
        const std::lock_guard lock(mutex);
        return calls.contains(name);
    }

    std::mutex mutex;
    QStringList calls;
    QHash<QString, QVariantList> arguments;
    QHash<QString, QVariant> answers;
    QHash<QString, QString> errors;
};

// All these tests share one message bus, because a program connects to it only once. They play the services
// on it.
class Desktop : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        const QString program = QStandardPaths::findExecutable("dbus-daemon");
        if (program.isEmpty())
            return;
        bus = new QProcess;
        bus->start(program, {"--session", "--nofork", "--print-address"});
        if (!bus->waitForReadyRead())
            return;
        address = bus->readLine().trimmed();
        // Must happen before the program first connects. Both variables lead to the same daemon.
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        qputenv("DBUS_SYSTEM_BUS_ADDRESS", address);
    }
    static void TearDownTestSuite()
    {
        if (bus)
            bus->kill();
        if (bus)
            bus->waitForFinished();
        delete std::exchange(bus, nullptr);
    }
    void SetUp() override
    {
        if (address.isEmpty())
            GTEST_SKIP() << "no dbus-daemon here";
        thread.start();
        service.moveToThread(&thread); // the test's own thread waits for the answers
    }
    void TearDown() override
    {
        // Also runs after a skipped test, when there is no connection and the thread never
        // started; these calls then do nothing.
        QDBusConnection::disconnectFromBus("services");
        thread.quit();
        thread.wait();
    }
    void offer(const QString &name)
    {
        QDBusConnection connection = QDBusConnection::connectToBus(QString::fromUtf8(address), "services");
        // Needs the running thread, and waits for it, so the object is in place before the name
        // can be found on the bus.
        QMetaObject::invokeMethod(
            &service, [&] { connection.registerVirtualObject("/", &service, QDBusConnection::SubPath); },
            Qt::BlockingQueuedConnection);
        ASSERT_TRUE(connection.registerService(name));
    }
    inline static QProcess *bus = nullptr;
    inline static QByteArray address;
    QThread thread;
    Service service;
};
