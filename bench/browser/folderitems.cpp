// Lists and sorts the items of one folder in a catalog with a million items.
#include "catalog/database/database.h"
#include "catalog/items/itemsorting.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <random>

// Builds one catalog in memory, adds it to a temporary database and lets Google Benchmark time the
// listing and sorting of its folders. Main stores the new catalog's ID here before any benchmark
// runs, and folderOf uses it to look up a folder by its number of files. The benchmarks therefore
// depend on the names that millionItems gives its folders.
static quint32 catalogID = 0;

// Each folder's name is the number of its files.
static NewCatalog millionItems()
{
    NewCatalog catalog;
    catalog.fields = {{CatalogField::Name, "Large"}};
    ItemData &data = catalog.data;
    memNewDynArrayOf<ItemRecord>(data.items);
    memNewFlexDynArray(data.fields, 0);
    // Parent 0 stands for the top level, where this makes folders; anything with another parent
    // becomes a file. The returned ID serves as the parent of the files that follow.
    const auto append = [&](quint32 parent, const QByteArray &name) {
        ItemRecord record;
        record.id = data.nextItemID();
        record.parent = parent;
        record.flags = parent ? 0 : quint32(ItemFlag::Folder);
        memAppendItem(data.items, &record);
        memAddFlexDataAtEnd(data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
        return record.id;
    };
    // A fixed seed gives the same names in every run, which keeps the results comparable.
    std::mt19937 random(1);
    // The size is checked only between folders: one folder of 1,000 files and ten of 100,000 make
    // 1,001,011 items, including the folders.
    for (int files = 1000; data.count() < 1'000'000; files = 100'000) {
        const quint32 folder = append(0, QByteArray::number(files));
        for (int i = 0; i < files; ++i)
            append(folder, "IMG_" + QByteArray::number(quint32(random() % 1'000'000)) + ".jpg");
    }
    return catalog;
}

static ItemRef folderOf(qint64 files)
{
    return VextalItem::itemWithName(QString::number(files), 0, catalogID);
}

static void listFolder(benchmark::State &state)
{
    const ItemRef folder = folderOf(state.range(0));
    // Read before the first call of subNodes, so that the difference covers what listing the
    // folder leaves allocated.
    const size_t before = mallinfo2().uordblks;
    const qsizetype count = folder->subNodes().size();
    state.counters["bytes/item"] = double(mallinfo2().uordblks - before) / double(count);
    // Reloads the list, as asking for the existing one again would measure next to nothing.
    for (auto _ : state)
        benchmark::DoNotOptimize(folder->reloadSubNodes().size());
    state.SetLabel("target: 1 ms for 1,000");
}
// The arguments have to be sizes that millionItems uses, because folderOf turns them into folder
// names.
BENCHMARK(listFolder)->Arg(1000)->Arg(100'000)->Unit(benchmark::kMillisecond);

static void sortByName(benchmark::State &state)
{
    const ItemList children = folderOf(100'000)->subNodes();
    for (auto _ : state) {
        // Sorting works in place, so each pass needs a fresh unsorted copy. The time includes
        // making it.
        ItemList sorted = children;
        sortItems(sorted, {{"name"}});
    }
    state.SetLabel("target: 300 ms for 100,000");
}
// Processor time is summed over all threads of the process, while the real time decides how many
// passes are made.
BENCHMARK(sortByName)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

int main(int argc, char **argv)
{
    const QTemporaryDir home, folder;
    for (const char *variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, home.path().toUtf8());
    const QCoreApplication application(argc, argv);
    VXCoreDatabase database;
    database.initWithPath(folder.path(), true).logFailure("initWithPath");
    // Loading goes on in the run loop, so it has to be run until the database is ready for a new
    // catalog.
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    if (lsAddNewCatalog(millionItems(), &catalogID) != 0)
        qFatal("no room for the large catalog");
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
