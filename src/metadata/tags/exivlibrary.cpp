#include "metadata/tags/exivlibrary.h"

#include <mutex>

// The library keeps the schemas of XMP in one place for all threads, and asks for this around them.
static void lockSchemas(void *mutex, bool lock)
{
    auto *schemas = static_cast<std::recursive_mutex *>(mutex);
    lock ? schemas->lock() : schemas->unlock();
}

void prepareExivLibrary()
{
    static std::recursive_mutex schemas;
    static std::once_flag once;
    std::call_once(once, [] {
        Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
        Exiv2::enableBMFF(true);
        Exiv2::XmpParser::initialize(lockSchemas, &schemas);
    });
}
