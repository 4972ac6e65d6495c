/*
 * Asks the system how much memory the computer has and this process holds, and offers this process
 * as the first to end.
 */
#include "platform/memory.h"

#include <QFile>
#include <unistd.h>

namespace platform {

static quint64 pageSize()
{
    return quint64(::sysconf(_SC_PAGESIZE));
}

quint64 physicalMemory()
{
    return quint64(::sysconf(_SC_PHYS_PAGES)) * pageSize();
}

quint64 residentMemory()
{
    QFile pages("/proc/self/statm"); // of the program, resident, ...
    // The second number counts pages: 2500 pages of 4096 bytes are 10240000 bytes.
    return pages.open(QFile::ReadOnly) ? pages.readLine().split(' ').value(1).toULongLong() * pageSize() : 0;
}

void endUsFirstWhenMemoryIsShort()
{
    QFile score("/proc/self/oom_score_adj");
    if (score.open(QFile::WriteOnly))
        score.write("1000");
}
}
