#include "vision/featureprint.h"
#include "vision/photos.h"
#include "vision/vision.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

// How long one thread takes for a picture of the size of a thumbnail; with 8 threads, what they do together.

static const QImage &thumbnail(const char *name)
{
    static const QImage pictures[] = {
        photo("coffee.png").scaled(512, 512, Qt::KeepAspectRatio, Qt::SmoothTransformation),
        photo("astronaut.png"),
    };
    return pictures[QByteArrayView(name) == "astronaut"];
}

template <typename Look>
static void look(benchmark::State &state, const Look &see)
{
    for (int picture = 0; auto _ : state)
        benchmark::DoNotOptimize(see(thumbnail(++picture % 2 ? "coffee" : "astronaut")));
    state.SetItemsProcessed(state.iterations());
}

static void faces(benchmark::State &state)
{
    look(state, [](const QImage &picture) { return vision().faces(picture); });
}
static void labels(benchmark::State &state)
{
    look(state, [](const QImage &picture) { return vision().labels(picture); });
}
static void text(benchmark::State &state)
{
    look(state, [](const QImage &picture) { return vision().text(picture); });
}
static void print(benchmark::State &state)
{
    look(state, [](const QImage &picture) { return FeaturePrint::of(picture); });
}
BENCHMARK(faces)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(labels)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(text)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(print)->Threads(1)->Threads(8)->UseRealTime();

static void storedPrints(benchmark::State &state)
{
    const FeaturePrint reference = *FeaturePrint::of(thumbnail("astronaut"));
    const QByteArray stored = FeaturePrint::of(thumbnail("coffee"))->encode();
    for (auto _ : state)
        benchmark::DoNotOptimize(FeaturePrint::decode(stored)->distanceTo(reference));
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(storedPrints);

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
