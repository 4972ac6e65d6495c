#include "platform/files.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <cerrno>

namespace platform {

int moveToTrash(const QByteArray &path)
{
    FileId before;
    if (const int error = fileId(path, &before))
        return error;
    // Without this folder Qt takes the current one for the trash.
    const QString trash = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
    if (!QDir().mkpath(trash))
        return EACCES;
    return QFile::moveToTrash(QString::fromUtf8(path)) ? 0 : EACCES;
}
}
