#pragma once

#include <QStringList>

namespace platform {
// Where the calling thread stands, a line for each call.
QStringList callStack();
}
