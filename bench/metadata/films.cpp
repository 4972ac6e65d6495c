// Reads the still frames and all metadata of a folder of videos, as cataloging does, compared with a program
// that makes only the stills, with one process per core. TAVROLIND_FILMS changes the number of videos.
#include "../../tests/support/quietscan.h"
#include "metadata/readers/readerworkers.h"
#include "platform/system/childprocess.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <atomic>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <thread>

namespace {
constexpr int stillSize = 640, longestRunMs = 600'000;

// Each video has half a minute of 1080p at 8 Mbit/s, with a key frame every two seconds, and audio. They are
// links to two files, so the disk doesn't affect either program.
const QStringList &films()
{
    static const QTemporaryDir folder;
    static const QStringList paths = [] {
        const QStringList originals = {folder.filePath("film.mp4"), folder.filePath("film.mkv")};
        const QStringList source =
            QString("-v error -f lavfi -i testsrc2=s=1920x1080:r=25:d=2,noise=alls=6:allf=t "
                    "-f lavfi -i sine=d=2 -c:v libx264 -preset veryfast -b:v 8M")
                .split(' ');
        const QString piece = folder.filePath("piece.mp4");
        platform::runChild("ffmpeg", source + QStringList{piece}, longestRunMs);
        for (const QString &original : originals) {
            platform::runChild("ffmpeg",
                {"-stream_loop", "14", "-i", piece, "-c", "copy", "-metadata", "title=A film", original},
                longestRunMs);
        }
        const int wanted = qEnvironmentVariableIntValue("TAVROLIND_FILMS");
        QStringList paths;
        for (int i = 0; i < (wanted > 0 ? wanted : 200); ++i) {
            paths.append(folder.filePath(QString::number(i) + originals[i % 2].right(4)));
            std::filesystem::create_hard_link(originals[i % 2].toStdString(), paths[i].toStdString());
        }
        return paths;
    }();
    return paths;
}

void readFilms(benchmark::State &state)
{
    for (const QStringList &paths = films(); auto _ : state) {
        QuietScan scan;
        int complete = 0;
        ReaderWorkers workers(scan, [&](const MediaFile &, const ReaderResult &found) {
            complete += found.hasThumbnail() && found.mediaInfo && found.values.contains(ItemField::Iptc);
        });
        for (const QString &path : paths)
            workers.add({path, path.section('/', -1)}, {.videoThumbSize = stillSize});
        workers.finish();
        if (complete != paths.size())
            state.SkipWithError("some films were not read");
    }
}
BENCHMARK(readFilms)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void ffmpegThumbnails(benchmark::State &state)
{
    for (const QStringList &paths = films(); auto _ : state) {
        std::atomic<int> next = 0, made = 0;
        const auto work = [&] {
            for (int i = next++; i < paths.size(); i = next++) {
                const QStringList arguments = {
                    "-s", QString::number(stillSize), "-i", paths[i], "-o", paths[i] + ".jpg"};
                made += platform::runChild("ffmpegthumbnailer", arguments, longestRunMs).exitCode == 0;
            }
        };
        std::vector<std::jthread> threads;
        for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i)
            threads.emplace_back(work);
        threads.clear();
        if (made != paths.size())
            state.SkipWithError("ffmpegthumbnailer is not installed, or has failed");
    }
}
BENCHMARK(ffmpegThumbnails)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
