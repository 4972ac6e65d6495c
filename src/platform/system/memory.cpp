#include "platform/system/memory.h"

#include <QFile>
#include <cstdlib>
#include <malloc.h>
#include <memory>
#include <new>
#include <sys/mman.h>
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
    QFile pages("/proc/self/statm"); // number of pages: total, resident ...
    return pages.open(QFile::ReadOnly) ? pages.readLine().split(' ').value(1).toULongLong() * pageSize() : 0;
}

void prepareToReturnMemory()
{
    // malloc_trim() doesn't shrink the heaps of threads. Only free() does, if it has merged enough adjacent
    // blocks. With half of this limit, each search would have to get the memory for a million results anew.
    ::mallopt(M_MXFAST, 0);
    ::mallopt(M_TRIM_THRESHOLD, 8 << 20);
    // The threshold would reach this value automatically if the line above didn't prevent it.
    ::mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

static constexpr size_t largePage = 2 << 20;

void useLargePages(void *memory, size_t size)
{
    void *start = memory;
    if (std::align(largePage, largePage, start, size))
        ::madvise(start, size / largePage * largePage, MADV_HUGEPAGE);
}

void *allocateLarge(size_t size)
{
    constexpr size_t leastSize = largePage / 4;
    const size_t whole = (size + largePage - 1) / largePage * largePage;
    void *memory = size < leastSize ? std::malloc(size) : std::aligned_alloc(largePage, whole);
    if (!memory)
        throw std::bad_alloc();
    if (size >= leastSize)
        ::madvise(memory, whole, MADV_HUGEPAGE); // does nothing if the kernel has no large pages
    return memory;
}

void returnFreedMemory()
{
    ::malloc_trim(0);
}

void endUsFirstWhenMemoryIsShort()
{
    QFile score("/proc/self/oom_score_adj");
    if (score.open(QFile::WriteOnly))
        score.write("1000");
}
}
