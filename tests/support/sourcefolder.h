#pragma once

#include <QString>

// Where the project's own source lies, for tests that read it.
QString sourceFolder();
