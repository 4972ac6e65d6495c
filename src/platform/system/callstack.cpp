/*
 * Collects up to 64 return addresses with backtrace() and turns them into text; if there is no
 * memory for the text, the list is empty.
 */
#include "platform/system/callstack.h"

#include <execinfo.h>
#include <memory>

namespace platform {

QStringList callStack()
{
    constexpr int deepest = 64;
    void *addresses[deepest];
    const int count = ::backtrace(addresses, deepest);
    const std::unique_ptr<char *, void (*)(void *)> symbols(::backtrace_symbols(addresses, count), ::free);
    QStringList lines;
    for (int i = 0; symbols && i < count; ++i)
        lines << symbols.get()[i];
    return lines;
}
}
