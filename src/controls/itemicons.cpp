/*
 * Finds the icons and badges of items: a picture of the item's own where it has one, or else a
 * tinted drawing by name.
 */
#include "controls/itemicons.h"

#include "catalog/vextalitem.h"
#include "controls/tintedicon.h"

#include <QHash>

static QIcon drawing(const QString &name)
{
    // Each name is tinted once and then shared. The hash has no lock, so callers must stay on one
    // thread.
    static QHash<QString, QIcon> icons;
    auto icon = icons.constFind(name);
    if (icon == icons.constEnd())
        icon = icons.insert(name, tintedIcon(name));
    return *icon;
}

QIcon iconForItem(const VextalItem &item)
{
    const QImage custom = item.customIcon();
    return custom.isNull() ? drawing(item.iconName()) : QIcon(QPixmap::fromImage(custom));
}

QIcon iconOfSize(const VextalItem &item)
{
    const QImage thumbnail = item.thumbnail();
    return thumbnail.isNull() ? iconForItem(item) : QIcon(QPixmap::fromImage(thumbnail));
}

QIcon badgeForItem(const VextalItem &item)
{
    return drawing(item.badgeName());
}

QIcon secondBadgeForItem(const VextalItem &item)
{
    return drawing(item.secondBadgeName());
}
