#pragma once

#include <QStringList>

namespace platform {
// The function calls of the current thread, one per line.
QStringList callStack();
}
