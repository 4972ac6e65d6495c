#pragma once

#include <QString>

// The folder with the project's source code, for tests that read it.
QString sourceFolder();
