/*
 * Looks for a module beside the program, then in the module folder, and returns its entry
 * function. It stays valid because destroying a QLibrary doesn't unload the library.
 */
#include "platform/system/modules.h"

#include <QCoreApplication>
#include <QDir>
#include <QLibrary>

QFunctionPointer platform::entryOfModule(const char *name)
{
    const QDir programs(QCoreApplication::applicationDirPath());
    for (const char *folder : {".", TAVROLIND_MODULE_FOLDER}) {
        QLibrary module(QDir::cleanPath(programs.filePath(QString("%1/%2.so").arg(folder, name))));
        if (const QFunctionPointer entry = module.resolve("callsOfModule"))
            return entry;
    }
    return nullptr;
}
