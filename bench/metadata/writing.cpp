// Adds a keyword to 1,000 photos, with all checks and flushes, compared with exiftool, which changes all
// photos of the folder in one run, and a flush after it. The photos are on the disk with /var/tmp.
#include "core/base/parallel.h"
#include "metadata/writing/metadatawriter.h"
#include "platform/system/childprocess.h"

#include <QCoreApplication>
#include <QImage>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <atomic>
#include <benchmark/benchmark.h>
#include <thread>
#include <unistd.h>

namespace {
// Makes one JPEG with camera metadata, copies it 1,000 times and times two ways of adding the
// keyword x to the copies. Each iteration gets new copies from Photos::make() while the clock is
// paused, so neither way meets a photo that already has the keyword. addKeyword writes from many
// threads and counts the files written, whereas exiftoolAndSync runs one exiftool and then one
// sync.
constexpr int photoCount = 1000, longestRunMs = 600'000;

class Photos {
public:
    Photos()
    {
        QImage image(1200, 900, QImage::Format_RGB32);
        // The fixed seed gives the same noise, and so the same picture, in every run.
        QRandomGenerator noise(1);
        for (int y = 0; y < image.height(); ++y) {
            // The gradient stays within a byte: x / 5 reaches 239 and y / 4 reaches 224. The noise
            // changes only the low four bits of each color, so the gradient remains visible and
            // alpha is untouched.
            for (int x = 0; x < image.width(); ++x)
                image.setPixel(x, y, qRgb(x / 5, y / 4, 128) ^ (noise.generate() & 0x0F0F0F));
        }
        image.save(original(), "jpg", 98);
        image.scaled(160, 120).save(m_folder.filePath("thumbnail.jpg"), "jpg");
        // With -n, exiftool takes the values as plain numbers, as in Orientation=1. The sign <=
        // reads the thumbnail from a file, which must therefore be saved first.
        platform::runChild("exiftool",
            {"-q", "-overwrite_original", "-n", "-Make=Maker", "-Model=Model", "-LensModel=50mm", "-ISO=400",
                "-FNumber=2.8", "-ExposureTime=0.004", "-FocalLength=50", "-Orientation=1",
                "-DateTimeOriginal=2021:06:01 10:20:30", "-CreateDate=2021:06:01 10:20:30",
                "-GPSLatitude=48.85", "-GPSLatitudeRef=N", "-GPSLongitude=2.35", "-GPSLongitudeRef=E",
                "-ThumbnailImage<=" + m_folder.filePath("thumbnail.jpg"), original()},
            longestRunMs);
    }
    // Makes new copies and flushes them to the disk.
    QString make() const
    {
        const QString folder = m_folder.filePath("photos");
        // QFile::copy doesn't overwrite, so without this the photos of the last iteration would
        // stay, with their keyword.
        QDir(folder).removeRecursively();
        QDir().mkpath(folder);
        for (int i = 0; i < photoCount; ++i)
            QFile::copy(original(), folder + QString("/%1.jpg").arg(i));
        ::sync();
        return folder;
    }
    qint64 size() const { return QFileInfo(original()).size(); }

private:
    QString original() const { return m_folder.filePath("original.jpg"); }
    // On many systems /tmp lies in memory, where flushing costs next to nothing.
    QTemporaryDir m_folder{"/var/tmp/tavrolind-bench-XXXXXX"};
};

const Photos &photos()
{
    static const Photos photos;
    return photos;
}

void addKeyword(benchmark::State &state)
{
    // This first call also makes the original, before the timed loop.
    state.counters["bytes"] = double(photos().size());
    for (auto _ : state) {
        state.PauseTiming();
        const QString folder = photos().make();
        state.ResumeTiming();
        std::atomic<int> next = 0, written = 0;
        std::vector<std::jthread> threads; // some wait for the disk while others work
        for (unsigned i = 0; i < 2 * std::thread::hardware_concurrency(); ++i) {
            threads.emplace_back([&] {
                // Each number goes to exactly one thread, as next++ is atomic. A thread ends when
                // it draws a number of 1,000 or more.
                for (int photo = next++; photo < photoCount; photo = next++) {
                    const QString path = folder + QString("/%1.jpg").arg(photo);
                    written += writeMetadata(path, {.keywords = {.add = {"x"}}}).wroteFile;
                }
            });
        }
        // Destroying a jthread joins it, so this waits for all writes. Only then is the count
        // complete.
        threads.clear();
        if (written != photoCount)
            state.SkipWithError("some photos did not take it");
    }
}
BENCHMARK(addKeyword)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);

void exiftoolAndSync(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        const QString folder = photos().make();
        state.ResumeTiming();
        platform::runChild(
            "exiftool", {"-q", "-overwrite_original", "-XMP-dc:Subject+=x", folder}, longestRunMs);
        // Flushes the whole file system that holds the folder, as exiftool's changes may still be
        // only in the cache.
        platform::runChild("sync", {"-f", folder}, longestRunMs);
    }
}
BENCHMARK(exiftoolAndSync)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
