// Loads and changes a catalog with a million items and 1 GB of thumbnails, and measures time and memory.
#include "catalog/contents/childrenindex.h"
#include "catalog/storage/catalogstorage.h"
#include "core/files/fileengine.h"

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <random>
#include <thread>

namespace {
// Writes one catalog file with a million items and their thumbnails, then times loading it,
// indexing its children and saving it after an edit. LargeCatalog makes the file at the first use
// and the benchmarks share it, but each call of open gives them a catalog object of their own.
// readBytes gives the time of plain reading, against which load is judged. saveComment writes to
// the shared file and is registered last.
constexpr int itemCount = 1'000'000;
constexpr int thumbnailSize = 1100;

// The name decides the kind of item: one with a dot becomes a file with media info, one without
// becomes a folder. A folder name must therefore not contain a dot.
void append(ItemData &data, quint32 id, quint32 parent, const QByteArray &name)
{
    ItemRecord record;
    record.id = id;
    record.parent = parent;
    record.flags = name.contains('.') ? quint32(ItemFlag::HasBlocks) : quint32(ItemFlag::Folder);
    record.created = record.modified = 30'000'000 + id;
    memAppendItem(data.items, &record);
    memAddFlexDataAtEnd(data.fields, id, ItemField::Name, quint64(name.size()), name.constData());
    if (name.contains('.')) {
        const QByteArray mediaInfo(16, 'm');
        memAddFlexDataAtEnd(data.fields, id, ItemField::MediaInfo, 16, mediaInfo.constData());
    }
}

ItemData manyItems()
{
    std::mt19937 random(1);
    ItemData data;
    memNewDynArrayOf<ItemRecord>(data.items, itemCount);
    memNewFlexDynArray(data.fields, 0);
    quint32 folder = 0;
    for (quint32 id = 1; id <= itemCount; ++id) {
        const QByteArray number = QByteArray::number(random() % 100'000);
        // The IDs 1, 41, 81 and so on become folders, and the 39 items after each are its files:
        // 25,000 folders and 975,000 files.
        if (id % 40 == 1) {
            // Here folder is still the previous folder. For ID 1001 it is 961, and 961 / 2 / 40 *
            // 40 + 1 = 481, which is again the ID of a folder. So parents come before their
            // children, and the 25 folders with IDs below 1000 are at the top level.
            append(
                data, id, id < 1000 ? 0 : folder / 2 / 40 * 40 + 1, "2019 Holiday in K\xC3\xB6ln " + number);
            folder = id;
        } else {
            append(data, id, folder,
                id % 3 ? "IMG_" + number + ".jpg" : "Minutes of the meeting " + number + ".docx");
        }
    }
    return data;
}

class LargeCatalog {
public:
    static LargeCatalog &instance()
    {
        // Made at the first call, which takes long, so the benchmarks call instance before their
        // timed loops.
        static LargeCatalog catalog;
        return catalog;
    }

    CatalogRef open() const
    {
        CatalogRef catalog;
        CatalogStorage::open(m_path, 0, &catalog);
        catalog->setPlace(0, "large.tavrolind7", m_path);
        return catalog;
    }
    QString path() const { return m_path; }
    quint64 itemBytes() const { return m_itemBytes; } // records and fields

private:
    LargeCatalog()
    {
        dbmemCatBlock block;
        const auto catalog = std::make_shared<Catalog>(
            block, CatalogFields{{CatalogField::Name, "Large"}, {CatalogField::FullPath, m_path.toUtf8()}});
        auto blocks = BLOBWriterRef::dbBlockStoreOpen(m_folder.path(), true);
        const QByteArray thumbnail(thumbnailSize, 't');
        // A million blocks of 1,100 bytes make 1.1 GB.
        for (quint32 id = 1; id <= itemCount; ++id)
            blocks->dbBlockStoreAddBlock(id, BlockType::Thumbnail, thumbnail);
        const ItemData data = manyItems();
        // Thumbnails are left out, as this is the yardstick for loading, in both time and memory.
        m_itemBytes = data.count() * sizeof(ItemRecord) + memGetFlexCount(data.fields);
        if (CatalogStorage::saveNew(catalog, data, std::move(blocks)) != 0)
            qFatal("no room for the large catalog");
    }

    // Has to stay before m_path, whose initial value is made from it. The folder is removed with
    // the object at the end of the program.
    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath("large.tavrolind7");
    quint64 m_itemBytes = 0;
};

quint64 residentBytes()
{
    ::malloc_trim(0);
    QFile file("/proc/self/statm");
    file.open(QIODevice::ReadOnly);
    // The second number in statm is the resident memory in pages, here taken as 4096 bytes each:
    // 5,000 pages give 20,480,000. Trimming the heap first keeps freed memory out of the count.
    return file.readAll().split(' ').value(1).toULongLong() * 4096;
}
}

// For comparison with loading: reads the same bytes into new memory.
static void readBytes(benchmark::State &state)
{
    const LargeCatalog &large = LargeCatalog::instance();
    for (auto _ : state) {
        int file;
        feOpenExistingFilePath(large.path(), &file, false);
        // new without parentheses leaves the bytes unset; make_unique would fill them with zeros
        // first and add that to the time.
        const std::unique_ptr<char[]> bytes(new char[large.itemBytes()]);
        feReadFromFile(file, 200, large.itemBytes(), bytes.get());
        benchmark::DoNotOptimize(bytes.get());
        feCloseFile(file);
    }
}
BENCHMARK(readBytes)->Unit(benchmark::kMillisecond);

static void load(benchmark::State &state)
{
    const CatalogRef catalog = LargeCatalog::instance().open();
    const quint64 before = residentBytes();
    ItemData data;
    for (auto _ : state) {
        state.PauseTiming();
        // Both the items held here and those of the catalog are dropped while the clock stands
        // still, so each round loads from the file and freeing isn't timed.
        data = ItemData();
        CatalogStorage::unload(*catalog);
        state.ResumeTiming();
        if (catalog->load(&data) != 0)
            state.SkipWithError("not loaded");
    }
    // Called after the timed loop but before the memory is read, so what it keeps counts as memory
    // and not as time.
    catalog->children(data);
    state.SetLabel("targets: 5 times readBytes, memory/bytes 1.3");
    state.counters["memory/bytes"] = double(residentBytes() - before) / LargeCatalog::instance().itemBytes();
}
BENCHMARK(load)->Unit(benchmark::kMillisecond);

static void findChildren(benchmark::State &state)
{
    const CatalogRef catalog = LargeCatalog::instance().open();
    ItemData data;
    catalog->load(&data);
    // The index is built anew in each round; asking for the 25 items at the top level adds little
    // to that.
    for (auto _ : state)
        benchmark::DoNotOptimize(ChildrenIndex(data.items).children(0).size());
}
BENCHMARK(findChildren)->Unit(benchmark::kMillisecond);

// A comment on the first item moves the fields of all others. People continue editing while the catalog is
// saved.
static void saveComment(benchmark::State &state)
{
    const CatalogRef catalog = LargeCatalog::instance().open();
    const auto comment = [&](quint32 item, int length) {
        const QByteArray text(length, 'c');
        catalog
            ->edit([&](Catalog::Edit &edit) {
                return memChangeFlexData(
                    edit.data.fields, item, ItemField::Comment, length, text.constData());
            })
            .logFailure("edit");
    };
    // The first edit comes before the loop, so that anything it has to load isn't timed.
    comment(1, 1);
    std::chrono::duration<double> longestWait{0};
    int length = 0;
    for (auto _ : state) {
        // Lengths go 2, 3 and so on to 100, then 1 and 2 again. The length is never that of the
        // round before, so the fields behind it have to move each time.
        comment(1, ++length % 100 + 1);
        std::atomic<bool> saved = false;
        std::thread saver([&] {
            if (CatalogStorage::save(*catalog) != 0)
                state.SkipWithError("not saved");
            // Set after a failed save, too; otherwise the loop below would not end.
            saved = true;
        });
        while (!saved) {
            const auto start = std::chrono::steady_clock::now();
            comment(itemCount, 10);
            // Only the edit is timed, not the pause after it, so this is the longest time that an
            // edit was held up during a save.
            longestWait = std::max<std::chrono::duration<double>>(
                longestWait, std::chrono::steady_clock::now() - start);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        // Destroying a thread that hasn't been joined would end the program.
        saver.join();
    }
    state.SetLabel("target: 300 ms");
    state.counters["longest wait in s"] = longestWait.count();
}
// The save runs on a thread of its own, so the processor time of the benchmark's thread would miss
// it.
BENCHMARK(saveComment)->Unit(benchmark::kMillisecond)->UseRealTime();

BENCHMARK_MAIN();
