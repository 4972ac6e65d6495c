/*
 * Builds the paths and catalog names of what is found in a folder. A subfolder takes over its
 * parent's list, so sizes in the whole tree come from the same source.
 */
#include "cataloging/update/foundfolder.h"

#include "core/base/ascii.h"
#include "core/files/fileengine.h"

#include <algorithm>
#include <cerrno>

QByteArray FoundFolder::pathOf(QByteArrayView name) const
{
    QByteArray result = path;
    if (!result.endsWith('/'))
        result += '/';
    return result.append(name);
}

quint64 FoundFolder::sizeOfSubfolder(QByteArrayView name) const
{
    return listed ? listed->sizeOfFolder(pathOf(name)) : feGetFolderSize(fileNameText(pathOf(name)), true);
}

std::shared_ptr<FoundFolder> FoundFolder::subfolder(QByteArrayView name) const
{
    // All other fields keep their defaults, so `previous` or `ignoresInvisibles` aren't inherited.
    auto folder = std::make_shared<FoundFolder>();
    folder->path = pathOf(name);
    folder->listed = listed;
    folder->level = level + 1;
    return folder;
}

bool isReadableOnlyBySystem(const QByteArray &path, int error)
{
    return error == EACCES && path.endsWith("/lost+found");
}

QByteArray otherCatalogName(QByteArrayView name)
{
    if (isAscii(name) && std::find(name.begin(), name.end(), ':') == name.end())
        return {};
    // "a:b" becomes "a/b" and is returned, while an accented name already stored in the same form
    // gives null.
    const QByteArray kept = fileNameText(name.toByteArray()).toUtf8().replace(':', '/');
    return QByteArrayView(kept) == name ? QByteArray() : kept;
}
