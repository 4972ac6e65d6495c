// What lists and searches do with every name.
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>

static QStringList manyNames()
{
    // The fixed seed gives the same names in each benchmark and each run, so the figures can be
    // compared.
    std::mt19937 random(1);
    QStringList names;
    // Every fourth name, starting with the first, is spelled with ö (0xF6), the others with o.
    // With 20,000 numbers and two spellings there are at most 40,000 different names, so the sorts
    // also meet many equal ones.
    for (int i = 0; i < 100'000; ++i)
        names.append(
            QString("IMG_%1 Holiday in K%2ln.jpg").arg(random() % 20'000).arg(QChar(i % 4 ? 'o' : 0xF6)));
    return names;
}

static void sortNaturally(benchmark::State &state)
{
    const QStringList names = manyNames();
    for (auto _ : state) {
        std::vector<std::pair<QByteArray, qsizetype>> order;
        order.reserve(names.size());
        // Each key is made only once per name, outside the comparisons. The index beside it leads
        // back to the name after sorting.
        for (qsizetype i = 0; i < names.size(); ++i)
            order.emplace_back(naturalSortKey(names[i]), i);
        // Only the keys are compared, so names with equal keys may end up in any order.
        std::sort(order.begin(), order.end(), [](const auto &a, const auto &b) { return a.first < b.first; });
        benchmark::DoNotOptimize(order.data());
    }
}
BENCHMARK(sortNaturally)->Unit(benchmark::kMillisecond);

static void sortByCodePoint(benchmark::State &state)
{
    const QStringList names = manyNames();
    for (auto _ : state) {
        // Each round has to start from the unsorted names. The assignment only shares the list;
        // begin() then detaches it, so the time includes copying the list.
        QStringList sorted = names;
        std::sort(sorted.begin(), sorted.end(),
            [](const QString &a, const QString &b) { return PMRStringCompare(a, b, false) < 0; });
    }
}
BENCHMARK(sortByCodePoint)->Unit(benchmark::kMillisecond);

static void searchNames(benchmark::State &state, const QString &pattern)
{
    const QStringList names = manyNames();
    for (auto _ : state) {
        const auto found = std::count_if(names.begin(), names.end(),
            [&](const QString &name) { return PMRStringContains(name, pattern, false); });
        // Without this use of the result, the compiler could drop the whole search.
        benchmark::DoNotOptimize(found);
    }
}
BENCHMARK_CAPTURE(searchNames, plain, "koln")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(searchNames, accented, QString::fromUtf8("köln"))->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
