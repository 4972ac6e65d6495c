#pragma once

#include <QString>

// The folders inside the application's data folder where people put their own files. Null if that folder
// can't be created.
QString copyPluginsFolderPath();
QString copyTemplateFolderPath(); // for web galleries; it may not exist yet
