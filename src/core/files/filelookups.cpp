/*
 * Looks up links, real paths and file names without waiting for a hanging server: if mayAskFor()
 * refuses, the path or list is empty. Links without a target aren't listed, because QDir::System
 * isn't given.
 */
#include "core/files/filelookups.h"

#include "core/files/fileengine.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"

#include <QDir>

bool feIsLink(const QString &path)
{
    platform::FileId id;
    const QByteArray bytes = fileSystemPath(path);
    return !bytes.isNull() && platform::fileId(bytes, &id) == 0 && id.isLink();
}

QString feRealPath(const QString &path)
{
    return platform::mayAskFor(fileSystemPath(path)) ? QFileInfo(path).canonicalFilePath() : QString();
}

QStringList feFileNames(const QString &folder)
{
    return platform::mayAskFor(fileSystemPath(folder + '/'))
        ? QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Name)
        : QStringList();
}
