/*
 * Finds files that come with the program, and uses this to copy the sample catalog into the
 * database folder once.
 */
#include "app/shell/bundledfiles.h"

#include "core/files/fileengine.h"
#include "core/preferences/pref.h"

#include <QCoreApplication>
#include <QDir>

QString bundledFilePath(const QString &name)
{
    const QDir programs(QCoreApplication::applicationDirPath());
    for (const char *folder : {".", TAVROLIND_DATA_FOLDER, TAVROLIND_MODULE_FOLDER}) {
        // Relative folders start at the program's own folder, not the current one. The first match
        // wins, so a file beside the program hides an installed one.
        const QString path = QDir::cleanPath(programs.filePath(folder + ('/' + name)));
        if (QFileInfo(path).isFile())
            return path;
    }
    return {};
}

void installSampleCatalog(const QString &databaseFolder)
{
    static const Pref<int> wasInstalled{"InstalledSampleCatalog"};
    if (wasInstalled.get() != 0)
        return;
    const QString name = "Sample Catalog.tavrolind7";
    const QString sample = bundledFilePath(name);
    QByteArray content;
    // A failure is only logged; the program starts without the sample.
    if (!sample.isNull() && fePathIsFolder(databaseFolder) && feLoadFile(sample, &content) == 0)
        feSaveFileItself(databaseFolder + '/' + name, content, false)
            .logFailure("copying the sample catalog");
    wasInstalled.set(1);
}
