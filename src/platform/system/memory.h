#pragma once

#include <QtGlobal>
#include <cstdlib>
#include <vector>

namespace platform {
quint64 physicalMemory(); // the computer's memory in bytes
quint64 residentMemory(); // the memory this process is using, in bytes; 0 if unknown

// After many small objects were freed, their memory usually stays with the process. Call the first function
// at the start of the program, and the second one after work that needed a lot of memory.
void prepareToReturnMemory();
void returnFreedMemory();

// Use this for large blocks that are filled at once. It gets large memory pages from the system, because
// getting thousands of small ones can take longer than the work itself, especially in a virtual machine. Free
// the memory with std::free().
void *allocateLarge(size_t size);
void useLargePages(void *memory, size_t size); // for memory that isn't from allocateLarge()

template <class Value>
struct LargeAllocator {
    using value_type = Value;

    LargeAllocator() = default;
    template <class Other>
    LargeAllocator(const LargeAllocator<Other> &)
    {
    }
    Value *allocate(size_t count) { return static_cast<Value *>(allocateLarge(count * sizeof(Value))); }
    void deallocate(Value *memory, size_t) { std::free(memory); }
    template <class Other>
    void construct(Other *place) // without this, a vector would write zeros first
    {
        ::new (place) Other;
    }
    bool operator==(const LargeAllocator &) const { return true; }
};
template <class Value>
using LargeVector = std::vector<Value, LargeAllocator<Value>>;

// If the computer runs out of memory, the system ends this process and its tools before any others.
void endUsFirstWhenMemoryIsShort();
}
