/*
 * Times a store of records with variable length: changing fields in a full store, looking up names
 * by ID from one or several threads, and building the store from its serialized bytes. chain()
 * makes these bytes once, and all benchmarks start from them, so they work on the same million
 * names. The IDs run from 1 to `records` without gaps, and a shuffled list of them decides the
 * order of access. readBytes only copies the bytes, which gives a figure to hold against
 * readChain.
 */
#include "core/stores/flexstore.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <future>
#include <malloc.h>
#include <numeric>
#include <random>

// As many names as in a large catalog: a million records, one per item. Each figure is the best of ten runs.
namespace {
constexpr quint32 records = 1000000;
constexpr quint32 edits = 10000;
constexpr quint32 name = 1;
constexpr quint32 comment = 2;

const QByteArray &chain()
{
    // Made at the first call and kept until the program ends. The benchmarks call this before
    // their timed loops, so building the names does not count.
    static const QByteArray bytes = [] {
        flexDynArray store;
        for (quint32 id = 1; id <= records; ++id) {
            const QByteArray text = "Holiday at the lake " + QByteArray::number(id) + ".jpeg";
            memAddFlexDataAtEnd(store, id, name, quint64(text.size()), text.constData());
        }
        return memFlexChain(store);
    }();
    return bytes;
}

std::vector<quint32> shuffledIDs(quint32 seed)
{
    // The same seed gives the same order in each repetition. Each ID occurs exactly once.
    std::vector<quint32> ids(records);
    std::iota(ids.begin(), ids.end(), 1);
    std::shuffle(ids.begin(), ids.end(), std::mt19937(seed));
    return ids;
}

double best(const std::vector<double> &times)
{
    return *std::min_element(times.begin(), times.end());
}

void tenRuns(benchmark::internal::Benchmark *benchmark)
{
    // Each repetition calls the benchmark function again, so its setup is also done anew. For
    // addFields this means that all ten runs start with a store without comments.
    benchmark->Iterations(1)->Repetitions(10)->ReportAggregatesOnly()->ComputeStatistics("best", best);
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime();
}

void addFields(benchmark::State &state)
{
    const bool copying = state.range(0) != 0;
    state.SetLabel("target: under 200 ms");
    const std::vector<quint32> ids = shuffledIDs(1);
    flexDynArray store;
    memNewFlexFromChain(store, chain());
    for (auto _ : state) {
        flexDynArray copy;
        for (quint32 i = 0; i < edits; ++i) {
            // With the argument 1, a copy of the store exists during each change, and the 10,000
            // assignments count in the time. Each assignment replaces the copy before, so there is
            // at most one.
            if (copying)
                copy = store;
            // 20 is the length of the text without its final null. As the IDs are all different,
            // each call meets a record that has no comment yet.
            memChangeFlexData(store, ids[i], comment, 20, "A sunny day in April");
        }
    }
}

quint64 sumOfLengths(const flexDynArray &store, const quint32 *first, const quint32 *last)
{
    quint64 sum = 0;
    for (; first != last; ++first) {
        quint64 length = 0;
        const char *data = nullptr;
        memGetFlexDataInfo(store, *first, name, &length, &data);
        sum += length;
    }
    return sum;
}

// Looks up a million records. Each thread takes the next portion when it is ready. With equal shares, the
// slowest core would decide.
void lookUp(benchmark::State &state)
{
    // 1,000,000 / 200 gives portions of 5000. The portion has to divide the number of records
    // evenly, because the work below reads a full portion without checking for the end of the
    // list.
    constexpr quint32 portion = records / 200;
    const quint32 threads = quint32(state.range(0));
    state.SetLabel(threads == 1 ? "target: under 250 ms" : "target: a quarter of one thread's time");
    const std::vector<quint32> ids = shuffledIDs(2);
    flexDynArray store;
    memNewFlexFromChain(store, chain());
    for (auto _ : state) {
        std::atomic<quint32> next = 0;
        const auto work = [&] {
            quint64 sum = 0;
            // fetch_add returns the value before the addition, so no two threads get the same
            // portion. The last portion starts at 995,000. Each thread then adds once more before
            // it stops: with 8 threads the counter ends at 1,040,000.
            for (quint32 first; (first = next.fetch_add(portion)) < records;)
                sum += sumOfLengths(store, ids.data() + first, ids.data() + first + portion);
            return sum;
        };
        std::vector<std::future<quint64>> parts;
        // The launch policy demands a thread of its own for each part. Without it, the work could
        // be put off until get() and run there one after the other.
        for (quint32 i = 0; i < threads; ++i)
            parts.push_back(std::async(std::launch::async, work));
        for (auto &part : parts)
            benchmark::DoNotOptimize(part.get());
    }
}

void readBytes(benchmark::State &state)
{
    const QByteArray &bytes = chain();
    for (auto _ : state) {
        QByteArray copy(bytes.constData(), bytes.size());
        benchmark::DoNotOptimize(copy.data());
    }
}

void readChain(benchmark::State &state)
{
    const QByteArray &bytes = chain();
    flexDynArray store;
    // The first number is what malloc has handed out from its heap, the second what it has mapped
    // separately, as it does for large blocks. Both are needed to see the whole store.
    const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
    for (auto _ : state)
        memNewFlexFromChain(store, bytes);
    const size_t taken = mallinfo2().uordblks + mallinfo2().hblkhd - before;
    // A value of 1 means that the store takes as much memory as its serialized bytes.
    state.counters["memory/chain"] = double(taken) / double(bytes.size());
}
}

BENCHMARK(addFields)->ArgName("copyBeforeEach")->Arg(0)->Arg(1)->Apply(tenRuns);
BENCHMARK(lookUp)->ArgName("threads")->Arg(1)->Arg(8)->Apply(tenRuns);
BENCHMARK(readBytes)->Apply(tenRuns);
BENCHMARK(readChain)->Apply(tenRuns);
BENCHMARK_MAIN();
