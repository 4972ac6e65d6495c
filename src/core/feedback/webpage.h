#pragma once

#include <QString>

// In the browser that people use. They are told when there is none. Main thread.
void openWebPage(const QString &address);
