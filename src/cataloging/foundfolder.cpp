/*
 * Joins names to a folder's path, and finds the other spelling that the catalog may have for a
 * name.
 */
#include "cataloging/foundfolder.h"

#include "core/ascii.h"
#include "core/fileengine.h"

#include <algorithm>

QByteArray FoundFolder::pathOf(QByteArrayView name) const
{
    QByteArray result = path;
    if (!result.endsWith('/'))
        result += '/';
    return result.append(name);
}

QByteArray otherCatalogName(QByteArrayView name)
{
    // Plain ASCII names without a colon have no other spelling. Empty means the same below.
    if (isAscii(name) && std::find(name.begin(), name.end(), ':') == name.end())
        return {};
    const QByteArray kept = fileNameText(name.toByteArray()).toUtf8().replace(':', '/');
    return QByteArrayView(kept) == name ? QByteArray() : kept;
}
