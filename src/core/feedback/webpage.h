#pragma once

#include <QString>

// Opens the page in people's own browser, and tells them if they have none. Main thread.
void openWebPage(const QString &address);
