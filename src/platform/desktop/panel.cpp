#include "platform/desktop/panel.h"

#include "platform/system/bus.h"

#include <QDBusServiceWatcher>
#include <QDBusVariant>

namespace platform {

// Name of the service and of its interface.
static const char panelService[] = "org.kde.StatusNotifierWatcher";
static const char panelPath[] = "/StatusNotifierWatcher";
static constexpr int panelTimeoutMs = 1000;

class PanelWatch : public QObject {
    Q_OBJECT
public:
    PanelWatch(QObject *context, QDBusConnection bus, std::function<void()> begins)
        : QObject(context)
        , m_begins(std::move(begins))
    {
        auto *services =
            new QDBusServiceWatcher(panelService, bus, QDBusServiceWatcher::WatchForRegistration, this);
        connect(services, &QDBusServiceWatcher::serviceRegistered, this, &PanelWatch::look);
        bus.connect({}, panelPath, panelService, "StatusNotifierHostRegistered", this, SLOT(look()));
    }

private Q_SLOTS:
    void look()
    {
        if (panelTakesIcons())
            m_begins();
    }

private:
    std::function<void()> m_begins;
};

bool panelTakesIcons()
{
    const std::optional<QDBusConnection> bus = sessionBus();
    if (!bus)
        return false;
    QDBusMessage message =
        QDBusMessage::createMethodCall(panelService, panelPath, "org.freedesktop.DBus.Properties", "Get");
    message.setAutoStartService(false);
    message << QString(panelService) << QString("IsStatusNotifierHostRegistered");
    const QDBusMessage answer = bus->call(message, QDBus::Block, panelTimeoutMs);
    return answer.arguments().value(0).value<QDBusVariant>().variant().toBool();
}

void watchPanelTakesIcons(QObject *context, std::function<void()> begins)
{
    if (const std::optional<QDBusConnection> bus = sessionBus())
        new PanelWatch(context, *bus, std::move(begins));
}
}

#include "panel.moc"
