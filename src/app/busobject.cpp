/*
 * Answers D-Bus messages from tables of methods, properties and signals, and sends at most one
 * answer for each call. handleMessage finds the method by name and interface, compares the
 * argument signature and then runs it with a BusCall, which holds the message and the connection
 * so that the answer can also come later. Reading and changing properties takes the same path,
 * because Get, GetAll and Set are ordinary entries of the method table. Each call that found a
 * method stays in m_calls until it is known to be answered, and failUnanswered goes through that
 * list at the end.
 */
#include "app/busobject.h"

#include "core/base/undo.h"

#include <QDBusMetaType>

static const QString propertiesInterface = "org.freedesktop.DBus.Properties";

BusCall::BusCall(const QDBusMessage &message, const QDBusConnection &bus)
    : m_message(message)
    , m_bus(bus)
    , m_isAnswered(std::make_shared<bool>(false))
{
}

void BusCall::answer(const QDBusMessage &message) const
{
    // std::exchange sets the shared flag and returns its old value, so the first answer through
    // any copy is sent and later ones are dropped.
    if (!std::exchange(*m_isAnswered, true))
        m_bus.send(message);
}

void BusCall::reply(const QVariant &result) const
{
    // An invalid QVariant passed to createReply would become an argument of the reply, so a method
    // without a result needs the form without arguments.
    answer(result.isValid() ? m_message.createReply(result) : m_message.createReply());
}

void BusCall::fail(QDBusError::ErrorType error, const QString &explanation) const
{
    answer(m_message.createErrorReply(error, explanation));
}

BusObject::BusObject(const QDBusConnection &bus)
    : m_bus(bus)
{
    // These entries name their interface, since BusMethod would otherwise put them under
    // Bus::Scripting. They come first in the table, which matters to calls that name no interface.
    m_methods = {
        {"Get", {"s interface", "s name"}, "v value", std::bind_front(&BusObject::get, this),
            propertiesInterface},
        {"GetAll", {"s interface"}, "a{sv} values", std::bind_front(&BusObject::getAll, this),
            propertiesInterface},
        {"Set", {"s interface", "s name", "v value"}, {}, std::bind_front(&BusObject::set, this),
            propertiesInterface},
    };
    m_bus.registerVirtualObject(Bus::Path, this);
}

void BusObject::send(const QString &signal, const QVariantList &arguments)
{
    QDBusMessage message = QDBusMessage::createSignal(Bus::Path, Bus::Scripting, signal);
    message.setArguments(arguments);
    m_bus.send(message);
}

void BusObject::failUnanswered()
{
    for (const BusCall &call : std::as_const(m_calls))
        call.fail(QDBusError::Failed, "The program has quit before this was done");
}

static QString signatureOf(const QStringList &parameters)
{
    QString signature;
    // The part before the first space is the type, so the parameters of Set, "s interface", "s
    // name" and "v value", give "ssv".
    for (const QString &parameter : parameters)
        signature += parameter.section(' ', 0, 0);
    return signature;
}

static QString describe(const QStringList &parameters, const QString &direction)
{
    QString text;
    for (const QString &parameter : parameters) {
        // A method that returns nothing arrives here as a list with one empty string and must not
        // get an <arg> element.
        if (!parameter.isEmpty()) {
            text += QString("<arg type=\"%1\" name=\"%2\" direction=\"%3\"/>")
                        .arg(parameter.section(' ', 0, 0), parameter.section(' ', 1), direction);
        }
    }
    return text;
}

QString BusObject::introspect(const QString &) const
{
    QMap<QString, QString> members;
    for (const BusMethod &method : m_methods) {
        members[method.interface] +=
            QString("<method name=\"%1\">%2%3</method>\n")
                .arg(method.name, describe(method.parameters, "in"), describe({method.result}, "out"));
    }
    members.remove(propertiesInterface); // Qt adds the description of this interface
    for (const BusProperty &property : m_properties) {
        members[Bus::Scripting] +=
            QString("<property name=\"%1\" type=\"%2\" access=\"%3\"/>\n")
                .arg(property.name, property.signature, property.set ? "readwrite" : "read");
    }
    for (const BusSignal &signal : m_signals) {
        members[Bus::Scripting] +=
            QString("<signal name=\"%1\">%2</signal>\n").arg(signal.name, describe(signal.parameters, "out"));
    }
    // Tells callers that no signal follows when a property changes, so they have to read it again
    // instead of keeping an old value.
    members[Bus::Scripting] +=
        "<annotation name=\"org.freedesktop.DBus.Property.EmitsChangedSignal\" value=\"false\"/>\n";
    QString text;
    for (const auto &[interface, content] : members.asKeyValueRange())
        text += QString("<interface name=\"%1\">\n%2</interface>\n").arg(interface, content);
    return text;
}

bool BusObject::handleMessage(const QDBusMessage &message, const QDBusConnection &bus)
{
    // D-Bus lets a caller leave out the interface. The first entry with the right name is then
    // taken.
    const auto method = std::ranges::find_if(std::as_const(m_methods), [&](const BusMethod &method) {
        return method.name == message.member()
            && (message.interface().isEmpty() || message.interface() == method.interface);
    });
    const BusCall call(message, bus);
    if (method == m_methods.cend()) {
        // False hands the message back to Qt. Only a call that names the scripting interface gets
        // its error from here.
        if (message.interface() != Bus::Scripting)
            return false;
        call.fail(QDBusError::UnknownMethod, "No method " + message.member());
        return true;
    }
    const UndoScope script(UndoScope::Of::Script);
    const QString signature = signatureOf(method->parameters);
    // Answered calls are cleared out when the next one arrives, not when they are answered. One
    // that is still in the list does no harm, because failing it again sends nothing.
    m_calls.removeIf([](const BusCall &earlier) { return earlier.isAnswered(); });
    m_calls.append(call);
    // The signatures must be equal as text, which also keeps the indexes that methods pass to
    // BusCall::argument in range. Get, for example, runs only for "ss".
    if (message.signature() == signature)
        method->run(call);
    else
        call.fail(QDBusError::InvalidArgs, method->name + " takes (" + method->parameters.join(", ") + ')');
    return true;
}

static bool asksForScripting(const BusCall &call)
{
    const auto interface = call.argument<QString>(0);
    return interface.isEmpty() || interface == Bus::Scripting;
}

const BusProperty *BusObject::propertyOf(const BusCall &call) const
{
    const auto name = call.argument<QString>(1);
    const auto property = std::ranges::find(m_properties, name, &BusProperty::name);
    // The pointer leads into m_properties, so it is good only until properties are added. On null
    // the call has already been failed, and the caller just returns.
    if (property != m_properties.end() && asksForScripting(call))
        return &*property;
    call.fail(QDBusError::UnknownProperty, "No property " + name);
    return nullptr;
}

void BusObject::get(const BusCall &call) const
{
    const BusProperty *property = propertyOf(call);
    if (!property)
        return;
    // Get has to return the type "v". Without the QDBusVariant around it, the value would be sent
    // as its own plain type.
    if (const QVariant value = property->get(); value.isValid())
        call.reply(QVariant::fromValue(QDBusVariant(value)));
    else
        call.fail(QDBusError::LimitsExceeded, "Too many for one message: ask Elements for some at a time");
}

void BusObject::getAll(const BusCall &call) const
{
    QVariantMap values;
    for (const BusProperty &property : m_properties) {
        // Another interface gets an empty map here, while Get and Set answer it with an error.
        if (!property.isList() && asksForScripting(call))
            values[property.name] = property.get();
    }
    call.reply(values);
}

void BusObject::set(const BusCall &call) const
{
    const BusProperty *property = propertyOf(call);
    if (!property)
        return;
    const QVariant value = call.argument<QDBusVariant>(2).variant();
    // Types are not converted: a property with the signature "i" refuses a "u". Once the value is
    // accepted, the property's own function has to answer the call.
    if (!property->set)
        call.fail(QDBusError::PropertyReadOnly, property->name + " cannot be changed");
    else if (QDBusMetaType::typeToSignature(value.metaType()) != property->signature)
        call.fail(QDBusError::InvalidArgs, property->name + " is of the type " + property->signature);
    else
        property->set(value, call);
}
