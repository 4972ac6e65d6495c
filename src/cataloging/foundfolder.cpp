#include "cataloging/foundfolder.h"

#include "core/fileengine.h"

#include <algorithm>

QByteArray FoundFolder::pathOf(QByteArrayView name) const
{
    QByteArray result = path;
    if (!result.endsWith('/'))
        result += '/';
    return result.append(name);
}

bool isAscii(QByteArrayView name)
{
    return std::all_of(name.begin(), name.end(), [](char c) { return quint8(c) < 0x80; });
}

QByteArray otherCatalogName(QByteArrayView name)
{
    if (isAscii(name) && std::find(name.begin(), name.end(), ':') == name.end())
        return {};
    const QByteArray kept = fileNameText(name.toByteArray()).toUtf8().replace(':', '/');
    return QByteArrayView(kept) == name ? QByteArray() : kept;
}
