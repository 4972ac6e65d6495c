#pragma once

#include "platform/system/memory.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>

// Creates many small objects of one type next to each other in large blocks. This is several times as fast as
// allocating each of them. A block is freed with the last of its objects.
template <class Object>
class SideBySide {
public:
    SideBySide() = default;
    ~SideBySide() { release(m_block); }
    SideBySide(const SideBySide &) = delete;

    template <class... Values>
    std::shared_ptr<Object> make(Values &&...values)
    {
        if (!m_block || m_block->left < mostForOne) {
            release(m_block);
            m_size = std::min(8 * m_size, largestBlock);
            m_block = new (platform::allocateLarge(m_size)) Block{.left = m_size - sizeof(Block)};
        }
        return std::allocate_shared<Object>(Allocator<Object>{m_block}, std::forward<Values>(values)...);
    }

private:
    static constexpr size_t mostForOne = sizeof(Object) + 48; // with its reference count
    static constexpr size_t largestBlock = 2 << 20; // the first blocks are small, because most lists are

    // The objects follow this header in memory.
    struct alignas(std::max_align_t) Block {
        std::atomic<size_t> users = 1; // the objects in it, plus the SideBySide that fills it
        size_t left;
    };

    static void release(Block *block)
    {
        if (block && --block->users == 0)
            std::free(block);
    }

    template <class Value>
    struct Allocator {
        using value_type = Value;
        Block *block;

        explicit Allocator(Block *block)
            : block(block)
        {
        }
        template <class Other>
        Allocator(const Allocator<Other> &other)
            : block(other.block)
        {
        }
        Value *allocate(size_t count)
        {
            constexpr size_t step = alignof(std::max_align_t);
            static_assert(sizeof(Value) + step <= mostForOne && alignof(Value) <= step);
            block->left = (block->left - count * sizeof(Value)) / step * step;
            ++block->users;
            return reinterpret_cast<Value *>(reinterpret_cast<std::byte *>(block + 1) + block->left);
        }
        void deallocate(Value *, size_t) { release(block); }
        template <class Other>
        bool operator==(const Allocator<Other> &other) const
        {
            return block == other.block;
        }
    };

    Block *m_block = nullptr; // the one being filled
    size_t m_size = mostForOne;
};
