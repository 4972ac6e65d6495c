#pragma once

#include <QString>

// Where people put things of their own, inside the application's data folder. Null when that cannot be made.
QString copyPluginsFolderPath();
QString copyTemplateFolderPath(); // of web galleries; it may not exist yet
