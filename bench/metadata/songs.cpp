// Reads the properties and tags of a music library without covers, as cataloging does, compared with
// exiftool. The first argument that isn't an option is the number of songs.
#include "../../tests/support/quietscan.h"
#include "metadata/readers/readerworkers.h"
#include "platform/system/childprocess.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {
// Makes a library of tagged songs once, then times two ways to read it: ReaderWorkers, which gets
// the songs one by one, and a single exiftool run over the folder. Both benchmarks share the
// library, and both compare their result with songCount. As songCount also decides how many songs
// are made, main has to set it before the benchmarks run.
int songCount = 10'000;

// The songs exist on disk as long as this object, because QTemporaryDir removes its folder when it
// is destroyed.
struct Library {
    QTemporaryDir folder;
    QList<MediaFile> songs;

    Library()
    {
        constexpr int songsOfAlbum = 12;
        const QStringList suffixes = {"mp3", "m4a", "flac", "ogg"};
        // Holds one song of each format made by ffmpeg. The library consists of copies, so ffmpeg
        // runs four times however many songs there are.
        const QTemporaryDir originals;
        for (const QString &suffix : suffixes) {
            QStringList arguments = {"-f", "lavfi", "-i", "sine=duration=10", "-ac", "2"};
            for (const char *tag : {"title=A song", "artist=A band", "album=An album", "genre=Jazz",
                     "date=1999", "track=5", "composer=Somebody", "comment=Some words"})
                arguments << "-metadata" << tag;
            platform::runChild("ffmpeg", arguments << originals.filePath("song." + suffix), 60'000);
        }
        for (int i = 0; i < songCount; ++i) {
            const QString album = folder.filePath(QString::number(i / songsOfAlbum));
            // All songs of an album have the same format. Song 30 is in album 2 and becomes a
            // flac, while song 50 is in album 4, which starts again with mp3.
            const QString &suffix = suffixes[i / songsOfAlbum % suffixes.size()];
            MediaFile song{.name = QString::number(i) + '.' + suffix};
            song.path = album + '/' + song.name;
            QDir().mkpath(album);
            QFile::copy(originals.filePath("song." + suffix), song.path);
            // Has to follow the copying, since QFileInfo gives the size 0 for a file that doesn't
            // exist.
            song.record.setSize(quint64(QFileInfo(song.path).size()));
            songs.append(song);
        }
    }
};

const Library &library()
{
    // Made by whichever benchmark asks first, and before its timed loop.
    static const Library made;
    return made;
}

void readSongs(benchmark::State &state)
{
    for (const Library &all = library(); auto _ : state) {
        QuietScan scan;
        int tagged = 0;
        ReaderWorkers workers(scan, [&](const MediaFile &, const ReaderResult &found) {
            tagged += found.mediaInfo && found.values.value(ItemField::Id3).contains("A band");
        });
        for (const MediaFile &song : all.songs)
            workers.add(song, ReaderSettings());
        workers.finish();
        if (tagged != songCount)
            state.SkipWithError("some songs were not read");
    }
}
BENCHMARK(readSongs)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

void exiftoolOverSongs(benchmark::State &state)
{
    for (const Library &all = library(); auto _ : state) {
        const auto told = platform::runChild("exiftool", {"-r", "-j", all.folder.path()}, 1'800'000);
        // exiftool writes one SourceFile entry for each file into its JSON, so their number is the
        // number of files read.
        if (told.output.count("\"SourceFile\"") != songCount)
            state.SkipWithError("exiftool did not read all songs");
    }
}
BENCHMARK(exiftoolOverSongs)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    // Initialize takes its own options out of argv, so the count can be read only after it. Text
    // that isn't a number gives 0.
    if (argc > 1)
        songCount = std::atoi(argv[1]);
    benchmark::RunSpecifiedBenchmarks();
}
