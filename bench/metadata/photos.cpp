// Thumbnails and all metadata of a folder of photos, as cataloguing reads them, beside a program that makes
// only the thumbnails with the same number of processes as there are cores.
#include "metadata/readers/readerworkers.h"
#include "platform/childprocess.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QImage>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <random>
#include <thread>

namespace {
constexpr int photoCount = 200, width = 4000, height = 3000;

// Soft shapes with some grain: as large as a camera's file.
QImage photo()
{
    std::mt19937 random(1);
    QImage small(width / 16, height / 16, QImage::Format_RGB32);
    for (int y = 0; y < small.height(); ++y) {
        for (int x = 0; x < small.width(); ++x)
            small.setPixel(x, y, random());
    }
    QImage image = small.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int y = 0; y < height; ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < width; ++x)
            line[x] += (random() & 0x070707);
    }
    return image;
}

const QStringList &photos()
{
    static const QTemporaryDir folder;
    static const QStringList paths = [] {
        QStringList paths = {folder.filePath("0.jpg")};
        photo().save(paths[0], "jpg", 90);
        platform::runChild("exiftool",
            {"-overwrite_original", "-Make=Maker", "-Model=Model", "-ISO=100", "-ExposureTime=1/250",
                "-IPTC:Keywords=lake", "-IPTC:City=Rome", "-XMP:Title=A lake", "-XMP:Rating=4", paths[0]},
            60'000);
        for (int i = 1; i < photoCount; ++i) {
            paths.append(folder.filePath(QString::number(i) + ".jpg"));
            QFile::copy(paths[0], paths[i]);
        }
        return paths;
    }();
    return paths;
}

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
    for (const QStringList &paths = photos(); auto _ : state) {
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
BENCHMARK(readPhotos)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void vipsThumbnails(benchmark::State &state)
{
    const int processes = int(std::thread::hardware_concurrency());
    if (platform::findProgram("vipsthumbnail").isNull()) {
        state.SkipWithError("vipsthumbnail is not installed");
        return;
    }
    for (const QStringList &paths = photos(); auto _ : state) {
        std::vector<std::thread> threads;
        for (int i = 0; i < processes; ++i) {
            threads.emplace_back([&, i] {
                const int from = photoCount * i / processes, to = photoCount * (i + 1) / processes;
                platform::runChild(
                    "vipsthumbnail", QStringList{"--size", "256"} + paths.mid(from, to - from), 600'000);
            });
        }
        for (std::thread &thread : threads)
            thread.join();
    }
}
BENCHMARK(vipsThumbnails)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
