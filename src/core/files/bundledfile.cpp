/*
 * Looks in the programs' own folder first, then in the data and module folders; the first file
 * found wins.
 */
#include "core/files/bundledfile.h"

#include <QCoreApplication>
#include <QDir>

QString bundledFilePath(const QString &name)
{
    const QDir programs(QCoreApplication::applicationDirPath());
    for (const char *folder : {".", TAVROLIND_DATA_FOLDER, TAVROLIND_MODULE_FOLDER}) {
        // cleanPath() removes the "./" that the first folder would leave in the path.
        const QString path = QDir::cleanPath(programs.filePath(folder + ('/' + name)));
        if (QFileInfo(path).isFile())
            return path;
    }
    return {};
}
