/*
 * Tells a hanging server from a missing file; the catalog number counts only if the path is null,
 * not merely empty.
 */
#include "catalog/entries/missingfiles.h"

#include "catalog/hooks/volumes.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"

#include <cerrno>

Result whyNotFound(const QString &path, quint32 catalog)
{
    const bool hangs =
        path.isNull() ? ask<Volumes>()->isHanging(catalog) : !platform::mayAskFor(fileSystemPath(path));
    return hangs ? ETIMEDOUT : int(Result::FileNotFound);
}
