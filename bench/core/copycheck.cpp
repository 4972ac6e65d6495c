// bench_copycheck [GIGABYTES]: checks whether a file has a copy, compared with cmp. The cache is warm if both
// files fit into memory.
#include "core/files/copycheck.h"
#include "../timing.h"
#include "platform/system/childprocess.h"

#include <QFile>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <cstdio>
#include <cstdlib>

int main(int argc, char **argv)
{
    // The size counts in units of 1000 pieces of a million bytes each. With the argument 2, the
    // loop below writes 2000 pieces, or 2,000,000,000 bytes, to each of the two files.
    const int gigabytes = argc > 1 ? std::atoi(argv[1]) : 1;
    const QTemporaryDir folder;
    const QString film = folder.filePath("film"), copy = folder.filePath("copy");
    QFile file(film), other(copy);
    if (!file.open(QFile::WriteOnly) || !other.open(QFile::WriteOnly))
        qFatal("no room for the files");
    QByteArray piece(1'000'000, '\0');
    for (int i = 0; i < 1000 * gigabytes; ++i) {
        // The piece is filled as 250,000 numbers of four bytes, so its size has to stay a multiple
        // of 4. Both files then get the same piece, which makes them equal to the last byte, and
        // cmp cannot stop early at a difference.
        QRandomGenerator::global()->fillRange(reinterpret_cast<quint32 *>(piece.data()), piece.size() / 4);
        if (file.write(piece) != piece.size() || other.write(piece) != piece.size())
            qFatal("no room for the files");
    }
    // Closing writes out what QFile still holds in its buffer. Otherwise the comparisons could
    // meet files without their last bytes.
    file.close();
    other.close();

    constexpr int runs = 3;
    const Time theirs = bestTime([] {}, [&] { platform::runChild("cmp", {film, copy}, 600'000); }, runs);
    const auto compare = [&] {
        // The files are equal, so the answer false means that the comparison went wrong, and no
        // time is printed for it.
        if (!feHasCopy(film, copy, [](quint64) { return true; }))
            qFatal("they are the same");
    };
    const Time ours = bestTime([] {}, compare, runs);
    // A ratio above 1 means that cmp was faster.
    std::printf("cmp %.2f s, ours %.2f s: %.2f (target 1)\n", theirs.seconds, ours.seconds,
        ours.seconds / theirs.seconds);
}
