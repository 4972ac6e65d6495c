#pragma once

#include <QtGlobal>
#include <cstdlib>
#include <vector>

namespace platform {
quint64 physicalMemory(); // bytes of the computer
quint64 residentMemory(); // bytes that this process holds in it; 0 when the system does not tell

// Memory that was taken in small pieces stays with the process when it is freed, and for each thread apart.
// Call the first at start, and the second after work that took much of it.
void prepareToReturnMemory();
void returnFreedMemory();

// For much that is written at once. The system then provides large pages, for taking thousands of small ones
// can last longer than the work, above all in a virtual machine. std::free() gives it back.
void *allocateLarge(size_t size);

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
    bool operator==(const LargeAllocator &) const { return true; }
};
template <class Value>
using LargeVector = std::vector<Value, LargeAllocator<Value>>;

// When memory runs out, the system shall end this process and its tools before any other.
void endUsFirstWhenMemoryIsShort();
}
