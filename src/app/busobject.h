#pragma once

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <functional>
#include <memory>

namespace Bus {
inline const QString Service = "de.kestrovel.tavrolind";
inline const QString Path = "/de/kestrovel/tavrolind";
inline const QString Scripting = "de.kestrovel.tavrolind.Scripting";
inline const QString Application = "org.freedesktop.Application";
inline const QString ActivationToken = "activation-token"; // a key of the platform data that callers send
}

// A call from another program. Reply to it once, now or later.
class BusCall {
public:
    BusCall(const QDBusMessage &message, const QDBusConnection &bus);

    template <typename T>
    T argument(int index) const
    {
        return qdbus_cast<T>(m_message.arguments().at(index));
    }
    void reply(const QVariant &result = {}) const; // leave it invalid if the method has no result
    void fail(QDBusError::ErrorType error, const QString &explanation) const;

    bool isAnswered() const { return *m_isAnswered; }

private:
    void answer(const QDBusMessage &message) const;

    QDBusMessage m_message;
    QDBusConnection m_bus;
    std::shared_ptr<bool> m_isAnswered; // all copies share it
};

// Parameters are written "signature name". Before a method runs, BusObject has checked that the caller's
// arguments match them.
struct BusMethod {
    QString name;
    QStringList parameters;
    QString result; // empty if it returns nothing
    std::function<void(const BusCall &)> run;
    QString interface = Bus::Scripting;
};

struct BusProperty {
    QString name;
    QString signature;
    std::function<QVariant()> get; // returns an invalid value if the answer is too large for one message
    std::function<void(const QVariant &, const BusCall &)> set = {};

    // Lists are left out when a program asks for all properties.
    bool isList() const { return signature.startsWith('a'); }
};

struct BusSignal {
    QString name;
    QStringList parameters;
};

// The program's only object on the session bus. Its methods, properties and signals come from tables, and so
// does the description that other programs can ask for. Properties and signals belong to Bus::Scripting.
class BusObject : public QDBusVirtualObject {
public:
    explicit BusObject(const QDBusConnection &bus);

    void add(const QList<BusMethod> &methods) { m_methods += methods; }
    void add(const QList<BusProperty> &properties) { m_properties += properties; }
    void add(const QList<BusSignal> &busSignals) { m_signals += busSignals; }
    void send(const QString &signal, const QVariantList &arguments = {});
    // Call this when the program ends. Otherwise, callers could wait a long time for an answer that never
    // comes.
    void failUnanswered();

    QString introspect(const QString &path) const override;
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override;

private:
    const BusProperty *propertyOf(const BusCall &call) const;
    void get(const BusCall &call) const;
    void getAll(const BusCall &call) const;
    void set(const BusCall &call) const;

    QDBusConnection m_bus;
    QList<BusMethod> m_methods;
    QList<BusProperty> m_properties;
    QList<BusSignal> m_signals;
    QList<BusCall> m_calls; // those that may not have been answered yet
};
