/*
 * Converts the path to bytes for the platform and back; a path without usable bytes is returned
 * unchanged.
 */
#include "core/files/acceptedpath.h"

#include "core/files/fileengine.h"
#include "platform/files/acceptednames.h"

QString feAcceptedPath(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    return bytes.isNull() ? path : fileNameText(platform::acceptedPath(bytes));
}
