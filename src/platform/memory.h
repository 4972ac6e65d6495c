#pragma once

#include <QtGlobal>

namespace platform {
quint64 physicalMemory(); // bytes of the computer
}
