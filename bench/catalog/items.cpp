// Lists, reads, edits and sorts items in a catalog of a million, with folders of 1,000 and of 100,000 items.
#include "catalog/database/database.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemreads.h"
#include "catalog/items/itemsorting.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/runloop.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <random>

namespace {
// Builds one catalog in memory, adds it to an empty database in a temporary folder, and times work
// on its items. main waits until the database has loaded, then makeCatalog fills the shared
// catalog ID and the two lists of folder IDs, which the benchmarks use without checking them. The
// benchmarks run in the order of their registration, so the ones that write comments and delete
// folders come after those that read and sort.
constexpr quint32 largeFolders = 5, large = 100'000, smallFolders = 500, small = 1000;

quint32 catalog = 0;
std::vector<quint32> largeIDs, smallIDs;

quint32 append(ItemData &data, quint32 parent, const QByteArray &name, quint32 flags)
{
    // The ID is taken before the record is appended, and the name and the filler below are tied to
    // the item by this ID alone.
    const ItemRecord record = {.id = data.nextItemID(), .parent = parent, .sizeLow = 1000, .flags = flags};
    memAppendItem(data.items, &record);
    memAddFlexDataAtEnd(data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
    const QByteArray exif(180, 'e');
    memAddFlexDataAtEnd(data.fields, record.id, ItemField::Exif, quint64(exif.size()), exif.constData());
    return record.id;
}

void makeCatalog()
{
    // The fixed seed gives the same names in every run, so that times can be compared.
    std::mt19937 random(1);
    NewCatalog made;
    made.fields = {{CatalogField::Name, "Large"}};
    memNewDynArrayOf<ItemRecord>(made.data.items);
    memNewFlexDynArray(made.data.fields, 0);
    const auto addFolder = [&](quint32 files) {
        const quint32 folder =
            append(made.data, 0, "Folder " + QByteArray::number(random()), ItemFlag::Folder);
        for (quint32 i = 0; i < files; ++i) {
            const QByteArray number = QByteArray::number(random() % 1'000'000);
            // Two names in three are plain ASCII; those for i = 0, 3, 6 and so on contain an
            // umlaut, so sorting meets both kinds.
            append(made.data, folder,
                i % 3 ? "IMG_" + number + ".jpg" : "K\xC3\xB6ln at night " + number + ".tif", 0);
        }
        // Appending changes only made.data, so the counts in the block have to be kept here.
        ++made.block.mNumberOfFolders;
        made.block.mNumberOfFiles += files;
        return folder;
    };
    for (quint32 i = 0; i < smallFolders; ++i) {
        // 500 / 5 = 100, so a large folder goes in before the small folders 0, 100, 200, 300 and
        // 400. That makes 5 * 100,000 + 500 * 1,000 = 1,000,000 files, plus 505 folders.
        if (i % (smallFolders / largeFolders) == 0)
            largeIDs.push_back(addFolder(large));
        smallIDs.push_back(addFolder(small));
    }
    if (lsAddNewCatalog(std::move(made), &catalog) != 0)
        qFatal("no room for the large catalog");
}

ItemList childrenOf(quint32 folder)
{
    return VextalItem::itemWithCatItem(catalog, folder)->subNodes();
}

void listThousandAsItems(benchmark::State &state)
{
    size_t next = 0;
    // Listed once before the clock runs, so that work needed only the first time isn't measured.
    childrenOf(smallIDs.front());
    for (auto _ : state)
        benchmark::DoNotOptimize(childrenOf(smallIDs[next++ % smallIDs.size()]));
    state.SetLabel("target: under 1 ms");
}
BENCHMARK(listThousandAsItems)->Unit(benchmark::kMillisecond);

void listHundredThousandAsItems(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(childrenOf(largeIDs.front()));
    state.SetLabel("target: in proportion to the children");
}
BENCHMARK(listHundredThousandAsItems)->Unit(benchmark::kMillisecond);

void readMillionNames(benchmark::State &state)
{
    for (auto _ : state) {
        std::optional<ManyItemReads> reads;
        // With argument 1 the object exists for one pass over the names, and making and destroying
        // it is part of the time. With 0 the optional stays empty.
        if (state.range(0))
            reads.emplace();
        for (quint32 item = 1; item <= 1'000'000; ++item)
            benchmark::DoNotOptimize(dbGetCatItemString(catalog, item, ItemString::Name));
    }
    state.SetLabel(state.range(0) ? "from one snapshot, on each thread" : "one by one");
}
BENCHMARK(readMillionNames)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
// Each of the four threads reads the million names, with a ManyItemReads of its own.
BENCHMARK(readMillionNames)->Arg(1)->Threads(4)->Unit(benchmark::kMillisecond);

void sortHundredThousandByName(benchmark::State &state)
{
    const ItemList children = childrenOf(largeIDs.front());
    for (auto _ : state) {
        // Sorting a copy keeps children in its first order; otherwise later rounds would sort a
        // sorted list.
        ItemList items = children;
        sortItems(items, {{"name"}});
    }
    state.SetLabel("target: under 300 ms");
}
// Counts the processor time of all threads of the process, while the real time decides how many
// rounds are run.
BENCHMARK(sortHundredThousandByName)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

void commentTenThousand(benchmark::State &state)
{
    int round = 0;
    for (auto _ : state) {
        // The number makes the text differ from that of the round before, so every round has
        // something to change.
        const QString comment = "A comment of some length, number " + QString::number(++round);
        for (quint32 i = 0; i < 10'000; ++i) {
            // Takes the items 1, 101, 201 and so on up to 999,901, so the changes are spread over
            // the whole catalog.
            if (dbSetCatalogItemComment(catalog, 1 + i * 100, comment) != 0)
                return state.SkipWithError("not stored");
        }
    }
    state.SetLabel("target: under 1000 ms");
}
BENCHMARK(commentTenThousand)->Unit(benchmark::kMillisecond)->Iterations(3);

void deleteFolderOfHundredThousand(benchmark::State &state)
{
    for (auto _ : state) {
        if (dbDeleteCatalogItem(catalog, largeIDs.front()) != 0)
            return state.SkipWithError("not deleted");
        // The deleted ID must not be used again; the next round takes the folder that moves to the
        // front.
        largeIDs.erase(largeIDs.begin());
    }
    state.SetLabel("target: under 1000 ms; with the save");
}
// Every round uses up a large folder, so the number is fixed: three of the five are deleted.
BENCHMARK(deleteFolderOfHundredThousand)->Unit(benchmark::kMillisecond)->Iterations(3);
}

int main(int argc, char **argv)
{
    const QTemporaryDir home;
    // Must be set before anything asks for these folders, so that the settings and caches of the
    // user stay out of the measurement.
    for (const char *folder : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(folder, home.path().toUtf8());
    // Removes the benchmark options from argv before the application sees it.
    benchmark::Initialize(&argc, argv);
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    VXCoreDatabase database;
    database.initWithPath(folder.path(), false).logFailure("initWithPath");
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    makeCatalog();
    benchmark::RunSpecifiedBenchmarks();
}
