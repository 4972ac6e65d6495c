// Exports photos at 1600 pixels with their EXIF data, compared with a program that only scales them down,
// with one process per core.
#include "../manyphotos.h"
#include "export/photos/photoexport.h"
#include "metadata/ondisk/finderitem.h"

#include <QGuiApplication>
#include <QUrl>
#include <benchmark/benchmark.h>

namespace {
constexpr int exportedSide = 1600;

void exportPhotos(benchmark::State &state)
{
    ItemList items;
    // The items are made before the timed loop, so only the export counts.
    for (const QString &path : manyPhotos())
        items << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
    for (auto _ : state) {
        // A new folder for each round keeps the exports of different rounds apart. Making and
        // deleting it is part of the time, here as well as in vipsPhotos.
        const QTemporaryDir target;
        const PhotoExport settings{.folder = target.path(), .longestSide = exportedSide, .keepsExif = true};
        if (!exportPhotosDoTheExport(items, settings))
            state.SkipWithError("some photos were not exported");
    }
}
BENCHMARK(exportPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void vipsPhotos(benchmark::State &state)
{
    // Called only for its effect: what the first call has to prepare is then done before the clock
    // starts.
    manyPhotos();
    for (auto _ : state) {
        const QTemporaryDir target;
        if (!runVipsthumbnail({"--size", QString::number(exportedSide), "-o", target.path() + "/%s.jpg"}))
            state.SkipWithError("vipsthumbnail is not installed");
    }
}
// Real time is needed here because the work happens in other processes, which the CPU time of this
// one would not show.
BENCHMARK(vipsPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
}

int main(int argc, char **argv)
{
    // QGuiApplication reads this variable in its constructor, so it has to be set before. The
    // offscreen platform needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
