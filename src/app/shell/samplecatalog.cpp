/*
 * Copies a bundled catalog into the database folder once and remembers the attempt in a
 * preference.
 */
#include "app/shell/samplecatalog.h"

#include "core/files/bundledfile.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"

void installSampleCatalog(const QString &databaseFolder)
{
    static const Pref<int> wasInstalled{"InstalledSampleCatalog"};
    if (wasInstalled.get() != 0)
        return;
    const QString name = "Sample Catalog.tavrolind7";
    const QString sample = bundledFilePath(name);
    QByteArray content;
    // Checked from left to right, so the file is read only if it is bundled and the folder exists.
    if (!sample.isNull() && fePathIsFolder(databaseFolder) && feLoadFile(sample, &content) == 0)
        feSaveFileItself(databaseFolder + '/' + name, content, false)
            .logFailure("copying the sample catalog");
    wasInstalled.set(1);
}
