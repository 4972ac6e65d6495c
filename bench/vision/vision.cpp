/*
 * Times finding faces, labels and text and making feature prints, on two pictures in turn. Each of
 * these benchmarks hands its function to look(), which runs the measured loop. A last one times
 * only decoding and comparing a stored print.
 */
#include "vision/vision.h"
#include "vision/featureprint.h"
#include "vision/photos.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

// Measures how long one thread takes for a picture of thumbnail size, and with 8 threads, how much they do
// together.

static const QImage &thumbnail(int number)
{
    // Made once, by the first thread that comes here, while others wait. Later calls only read.
    static const QImage pictures[] = {
        photo("coffee.png").scaled(512, 512, Qt::KeepAspectRatio, Qt::SmoothTransformation),
        photo("astronaut.png"),
    };
    return pictures[number % 2];
}

template <typename Look>
static void look(benchmark::State &state, const Look &see)
{
    // Outside the loop, so loading isn't measured.
    see(thumbnail(0)); // loads the model
    for (int picture = 0; auto _ : state)
        benchmark::DoNotOptimize(see(thumbnail(++picture)));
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
// Real time makes the items per second of 8 threads their joint output.
BENCHMARK(faces)->MinTime(2)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(labels)->MinTime(2)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(text)->MinTime(2)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(print)->MinTime(2)->Threads(1)->Threads(8)->UseRealTime();

static void storedPrints(benchmark::State &state)
{
    // Both prints are made before the loop and must exist, since they are dereferenced unchecked.
    const FeaturePrint reference = *FeaturePrint::of(thumbnail(1));
    const QByteArray stored = FeaturePrint::of(thumbnail(0))->encode();
    for (auto _ : state)
        benchmark::DoNotOptimize(FeaturePrint::decode(stored)->distanceTo(reference));
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(storedPrints);

int main(int argc, char **argv)
{
    // Must be set before the application is created, and allows running without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
