// How long people wait while they type a keyword.
#include "organize/words/words.h"

#include <benchmark/benchmark.h>

// Makes 100,000 keywords with three levels each, and times looking for suggestions, decoding the
// encoded list, and adding one word and encoding the result. The list is built outside the timed
// loops.
static Words manyWords()
{
    constexpr int groups = 1000, wordsOfEach = 100;
    QStringList words;
    for (int group = 0; group < groups; ++group) {
        for (int word = 0; word < wordsOfEach; ++word)
            words << QString("Collection %1|Observed subject %2|Keyword number %3")
                         .arg(group)
                         .arg(word)
                         .arg(word * group);
    }
    Words list;
    list.add(words);
    return list;
}

static void suggest(benchmark::State &state, const char *typed)
{
    const Words words = manyWords();
    for (auto _ : state)
        benchmark::DoNotOptimize(words.suggestions(typed, 50));
}
BENCHMARK_CAPTURE(suggest, OneLetter, "e")->Unit(benchmark::kMillisecond);
// Only the last keyword has this number, 99 * 999, so the search has to go through all groups.
BENCHMARK_CAPTURE(suggest, FoundLate, "number 98901")->Unit(benchmark::kMillisecond);
// Every keyword contains this text, but no word begins with it.
BENCHMARK_CAPTURE(suggest, InsideWordsOnly, "eyword")->Unit(benchmark::kMillisecond);
// Shares its first letters with Observed but matches nothing.
BENCHMARK_CAPTURE(suggest, NotThere, "observatory")->Unit(benchmark::kMillisecond);

static void read(benchmark::State &state)
{
    const QByteArray file = manyWords().encode();
    for (auto _ : state)
        benchmark::DoNotOptimize(Words::decode(file, Words::Levels::Many));
}
BENCHMARK(read)->Unit(benchmark::kMillisecond);

static void add(benchmark::State &state)
{
    const Words words = manyWords();
    for (auto _ : state) {
        // A new copy each time, or New would already be known from the second iteration on.
        // Copying is part of the time.
        Words more = words;
        more.addUnknown({"New"});
        benchmark::DoNotOptimize(more.encode());
    }
}
BENCHMARK(add)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
