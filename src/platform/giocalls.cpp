#include "platform/gio/giocalls.h"

#include <QCoreApplication>
#include <QDir>
#include <QLibrary>

// Beside the program in the build, and in the folder of the modules once it is installed.
static GioCalls *loadModule()
{
    const QDir programs(QCoreApplication::applicationDirPath());
    for (const char *folder : {".", TAVROLIND_MODULE_FOLDER}) {
        QLibrary module(QDir::cleanPath(programs.filePath(folder + QString("/tavrolind-gio.so"))));
        if (const auto calls = reinterpret_cast<GioCalls *(*)()>(module.resolve("callsOfModule")))
            return calls();
    }
    return nullptr;
}

GioCalls *gioCalls()
{
    static GioCalls *const calls = loadModule();
    return calls;
}
