/*
 * Appends fixed names to the data folder's path. A null path stays null instead of becoming a path
 * like "/PlugIns".
 */
#include "core/base/datafolders.h"

#include "core/base/log.h"

static QString inDataFolder(const char *name)
{
    const QString folder = tavLogAppSupportFolderPath();
    return folder.isNull() ? folder : folder + '/' + name;
}

QString copyPluginsFolderPath()
{
    return inDataFolder("PlugIns");
}

QString copyTemplateFolderPath()
{
    return inDataFolder("Web Gallery Templates");
}
