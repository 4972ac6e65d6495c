/*
 * Adds an entry for each web map, up to a limit, and then one for Google Earth, which doesn't
 * count towards the limit.
 */
#include "online/windows/positions/webmapmenu.h"

#include "controls/commands/itemmenus.h"
#include "online/services/webmaps.h"
#include "online/windows/positions/positions.texts.h"

void addWebMaps(QMenu &menu, const ExifPosition &position, qsizetype most)
{
    const QStringList titles = webMapTitles();
    // openWebMap() counts from 1, so title 0 opens map 1.
    for (qsizetype i = 0; i < qMin(most, titles.size()); ++i)
        addItemEntry(&menu, Text::ShowIn() + ' ' + titles[i], [=] { openWebMap(int(i) + 1, position); });
    addItemEntry(&menu, Text::ShowIn() + " Google Earth", [=] { gpsFlyGoogleEarthToLocation(position); });
}
