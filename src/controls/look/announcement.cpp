#include "controls/look/announcement.h"

#include <QAccessibleWidget>
#include <QTimer>

// Screen readers read a notification when it appears, but may ask for its text a little later.
void tellScreenReaders(QWidget &window, const QString &text)
{
    if (!QAccessible::isActive() || text.isEmpty())
        return;
    auto *notification = new QWidget(&window);
    notification->hide(); // so that it stays hidden when its window is shown again
    QAccessible::registerAccessibleInterface(
        new QAccessibleWidget(notification, QAccessible::Notification, text));
    QAccessibleEvent appears(notification, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&appears);
    constexpr std::chrono::seconds untilItIsRead(10);
    QTimer::singleShot(untilItIsRead, notification, &QObject::deleteLater);
}
