#include "catalog/storage/memorybudget.h"

#include "catalog/storage/catalogstorage.h"
#include "platform/system/memory.h"

#include <atomic>

static std::atomic<quint64> limit = platform::physicalMemory() / 2;
// The last exact total plus everything loaded since. We ask all catalogs for their size only if this exceeds
// the limit. Otherwise, loading thousands of catalogs would check all the others each time.
static std::atomic<quint64> usedAtMost = 0;

static void countAndRelease(quint64 coming)
{
    quint64 used = coming;
    for (const CatalogRef &catalog : CatalogList::singleton().all())
        used += MemoryBudget::memoryOf(*catalog);
    usedAtMost = used;
    if (used > limit)
        MemoryBudget::release(used - limit);
}

void MemoryBudget::setLimit(quint64 bytes)
{
    limit = bytes;
}

quint64 MemoryBudget::memoryOf(const Catalog &catalog)
{
    const CatalogContents contents = catalog.contents();
    return contents.itemsLoaded
        ? contents.data.count() * sizeof(ItemRecord) + memGetFlexCount(contents.data.fields)
        : 0;
}

bool MemoryBudget::makeRoom(quint64 bytes)
{
    if (bytes / 2 > limit)
        return false;
    if ((usedAtMost += bytes) > limit)
        countAndRelease(bytes);
    return true;
}

void MemoryBudget::account(quint64 bytes)
{
    if ((usedAtMost += bytes) > limit)
        countAndRelease(0);
}

void MemoryBudget::release(quint64 bytes)
{
    // Some extra room, so the next catalog doesn't have to wait for this.
    constexpr quint64 reserve = 10 << 20;
    quint64 released = 0;
    const CatalogList::List list = CatalogList::singleton().all();
    // Start with catalogs that don't need to be saved first, because saving takes time.
    for (bool unsaved : {false, true}) {
        for (const CatalogRef &catalog : list) {
            if (bytes > 0 && released > bytes + reserve)
                return;
            if (catalog->isLoaded() && catalog->needsSave() == unsaved)
                released += CatalogStorage::unload(*catalog);
        }
    }
}
