// Reads the thumbnails and all metadata of a folder of photos, as cataloging does, compared with a program
// that makes only the thumbnails, with one process per core.
#include "../manyphotos.h"
#include "metadata/readers/readerworkers.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

namespace {
// Every iteration of readPhotos starts its own ReaderWorkers, adds all paths and waits in
// finish(), while the callback counts photos that came back with both a thumbnail and an Exif
// field. Scan gives the readers neither a cancellation nor a previous version to go by.
// vipsThumbnails is the yardstick and times one run of an outside program.
struct Scan : ReaderContext {
    bool userDidCancel() const override { return false; }
    void showFileName(const QString &) override { }
    void showPicture(const QByteArray &) override { }
    const ItemData *previousVersion() const override { return nullptr; }
};

void readPhotos(benchmark::State &state)
{
    ReaderSettings settings;
    settings.photoThumbSize = 256;
    // manyPhotos() stands in the loop's initializer, which runs before the clock starts, so its
    // work isn't part of the result.
    for (const QStringList &paths = manyPhotos(); auto _ : state) {
        Scan scan;
        int thumbnails = 0;
        ReaderWorkers workers(scan, [&](const MediaFile &, const ReaderResult &found) {
            thumbnails += found.hasThumbnail() && found.values.contains(ItemField::Exif);
        });
        for (const QString &path : paths)
            workers.add({path, path.section('/', -1)}, settings);
        workers.finish();
        if (thumbnails != photoCount)
            state.SkipWithError("some photos were not read");
    }
}
// Other processes do the reading, so the processor time of this one would say little; hence real
// time.
BENCHMARK(readPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void vipsThumbnails(benchmark::State &state)
{
    manyPhotos();
    for (auto _ : state) {
        if (!runVipsthumbnail({"--size", "256"}))
            state.SkipWithError("vipsthumbnail is not installed");
    }
}
BENCHMARK(vipsThumbnails)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
}

int main(int argc, char **argv)
{
    // Qt chooses its platform plugin while QGuiApplication is constructed, so a later change would
    // have no effect.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
