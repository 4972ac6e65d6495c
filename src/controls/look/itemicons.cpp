/*
 * Chooses an item's icon by falling back step by step: from the thumbnail, if asked for, to a
 * custom picture and then to the drawing for its kind. Drawings are kept by name for the life of
 * the program, catalog pictures in QPixmapCache, which may drop them at any time.
 */
#include "controls/look/itemicons.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "controls/look/tintedicon.h"

#include <QHash>
#include <QPixmapCache>

static QIcon drawing(const QString &name)
{
    static QHash<QString, QIcon> icons;
    auto icon = icons.constFind(name);
    if (icon == icons.constEnd())
        icon = icons.insert(name, tintedIcon(name));
    return *icon;
}

// Cached, because a catalog's picture is stored compressed and needed each time its row is painted.
static QPixmap customPixmap(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    if (real.theClass != ItemClass::Catalog)
        return QPixmap::fromImage(item.customIcon());
    const QByteArray packed = dbCopyCatExtras(real.catID, CatalogField::Icon);
    // The key comes from the compressed data, so a changed picture gets a new entry without any
    // invalidation, and a hit avoids decoding. If there is no data, the pixmap stays null and
    // iconForItem() uses the drawing.
    const QString key = "catalog icon " + QString::number(qHash(packed));
    QPixmap pixmap;
    if (!packed.isEmpty() && !QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap::fromImage(item.customIcon());
        QPixmapCache::insert(key, pixmap);
    }
    return pixmap;
}

QIcon iconForItem(const VextalItem &item)
{
    const QPixmap custom = customPixmap(item);
    return custom.isNull() ? drawing(item.iconName()) : QIcon(custom);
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
