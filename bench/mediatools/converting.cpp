// bench_converting [FILES]: converts 100 short WAV files to MP3, compared with a shell loop that runs ffmpeg.
#include "core/base/runloop.h"
#include "core/feedback/multiprogress.h"
#include "mediatools/converting/audioconversion.h"
#include "mediatools/converting/conversionqueue.h"
#include "mediatools/converting/converting.texts.h"
#include "platform/system/childprocess.h"

#include "../timing.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

// Makes the WAV files, converts them three times with the queue and three times with the shell
// loop, and prints the shortest time of each. The exit status depends on the number of MP3 files
// that the queue made.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const int count = application.arguments().value(1, "100").toInt();
    const QTemporaryDir disk;
    const QString songs = disk.filePath("songs"), results = disk.filePath("results");
    QDir().mkpath(songs);
    platform::runChild(
        "ffmpeg", {"-f", "lavfi", "-i", "sine=r=44100:d=2", "-ac", "2", songs + "/0.wav"}, 60'000);
    // File 0 is the source of the copies, so numbering starts at 1 and ffmpeg has to make only one
    // tone.
    for (int number = 1; number < count; ++number)
        QFile::copy(songs + "/0.wav", songs + QString("/%1.wav").arg(number));
    // Both ways write the same names, such as 7.mp3, into this folder. Without emptying it, files
    // of an earlier run would be counted again and ffmpeg would find its output already there.
    const auto clear = [&] {
        QDir(results).removeRecursively();
        QDir().mkpath(results);
    };

    ConversionQueue queue(Text::AudioConverter, Text::AudioConverterError);
    const auto convertAll = [&] {
        QList<Conversion> files;
        for (const QFileInfo &song : QDir(songs).entryInfoList(QDir::Files))
            files << Conversion{.source = song.filePath(),
                .folder = results,
                .suffix = "mp3",
                .order = [](const QString &source) { return audioArguments({}, source); },
                .name = song.fileName()};
        queue.add(files);
        // The queue works while the run loop runs, so this must keep running it instead of just
        // sleeping. It ends when no process is listed any more.
        while (multiProgressGetProcessCount() > 0)
            RunLoop::runFor(0.01);
    };
    // After "sh -c", the first argument is $0, the folder with the songs, and the second is $1,
    // the one for the results. For songs/7.wav, b is 7.wav and the output is 7.mp3. Reading from
    // /dev/null keeps ffmpeg from waiting for keys.
    const QString loop = "for f in \"$0\"/*.wav; do b=${f##*/}; "
                         "ffmpeg -i \"$f\" -map_metadata 0 \"$1/${b%.wav}.mp3\" </dev/null 2>/dev/null; done";
    const auto runLoop = [&] { platform::runChild("sh", {"-c", loop, songs, results}, 600'000); };

    // Alternate between the two, so that a busy machine slows both down.
    Time ours, shell;
    qsizetype made = count;
    for (int run = 0; run < 3; ++run) {
        ours.seconds = std::min(ours.seconds, bestTime(clear, convertAll, 1).seconds);
        // Count before the shell loop gets its turn, as it fills the same folder. The minimum
        // remembers the worst run, so a single missing file in any of the three makes the exit
        // status 1.
        made = std::min(made, QDir(results).entryList(QDir::Files).size());
        shell.seconds = std::min(shell.seconds, bestTime(clear, runLoop, 1).seconds);
    }
    printf("%d songs: %.2f s, the shell loop %.2f s, %.2f of its time\n", count, ours.seconds, shell.seconds,
        ours.seconds / shell.seconds);
    return made == count ? 0 : 1;
}
