#include "platform/memory.h"

#include <unistd.h>

quint64 platform::physicalMemory()
{
    return quint64(::sysconf(_SC_PHYS_PAGES)) * quint64(::sysconf(_SC_PAGESIZE));
}
