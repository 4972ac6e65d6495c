#include "platform/desktop/darkmode.h"

#include "platform/system/bus.h"

#include <QDBusMessage>
#include <QDBusVariant>

namespace platform {

static const char service[] = "org.freedesktop.portal.Desktop";
static const char path[] = "/org/freedesktop/portal/desktop";
static const char interface[] = "org.freedesktop.portal.Settings";
static const char group[] = "org.freedesktop.appearance";
static const char key[] = "color-scheme"; // 0 is no preference, 1 is dark, 2 is light

static constexpr int schemeTimeoutMs = 1000; // the first window waits for this

class DesktopIsDarkWatch : public QObject {
    Q_OBJECT
public:
    DesktopIsDarkWatch(QObject *context, std::function<void()> changed)
        : QObject(context)
        , m_changed(std::move(changed))
    {
        if (std::optional<QDBusConnection> bus = sessionBus())
            bus->connect(service, path, interface, "SettingChanged", this,
                SLOT(settingChanged(QString, QString, QDBusVariant)));
    }

private Q_SLOTS:
    void settingChanged(const QString &changedGroup, const QString &changedKey, const QDBusVariant &)
    {
        if (changedGroup == group && changedKey == key)
            m_changed();
    }

private:
    std::function<void()> m_changed;
};

std::optional<bool> desktopIsDark()
{
    const std::optional<QDBusConnection> bus = sessionBus();
    if (!bus || !hasService(*bus, service))
        return {};
    QDBusMessage message = QDBusMessage::createMethodCall(service, path, interface, "Read");
    message << QString(group) << QString(key);
    QVariant value = bus->call(message, QDBus::Block, schemeTimeoutMs).arguments().value(0);
    while (value.canConvert<QDBusVariant>()) // on older desktops, the value is wrapped twice
        value = value.value<QDBusVariant>().variant();
    const uint choice = value.toUInt();
    return choice == 1 || choice == 2 ? std::optional(choice == 1) : std::nullopt;
}

void watchDesktopIsDark(QObject *context, std::function<void()> changed)
{
    new DesktopIsDarkWatch(context, std::move(changed));
}
}

#include "darkmode.moc"
