#pragma once

#include <QDir>
#include <QFileInfo>
#include <dlfcn.h>

// The folder of the library that contains this function.
inline QDir folderOfLibraryWith(void (*function)())
{
    Dl_info library;
    if (!dladdr(reinterpret_cast<void *>(function), &library))
        return {};
    return QFileInfo(QFile::decodeName(library.dli_fname)).absoluteDir();
}
