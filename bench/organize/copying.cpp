// bench_copying [FILES [MEGABYTES]]: copies a folder with 10,000 small files and one with 1 GB, compared with
// cp -a, with a warm cache.
#include "filework.h"

#include "organize/copying/filecopymanager.h"

// Fills a volume with a folder of small files and one with a large file, catalogs it, and then
// times cp -a and the copy manager on each folder, three runs apiece. The copy is removed before
// each run, so both write to an empty place.
static void measureCopy(const ItemRef &folder, const QString &source)
{
    constexpr int runs = 3;
    const QTemporaryDir target;
    const QString copy = target.filePath(folder->name());
    const auto clear = [&] { runTool("rm", {"-rf", copy}); };
    TavFileCopyManager &manager = TavFileCopyManager::singleton();
    const auto copyAndWait = [&] {
        manager.copyFiles({folder}, target.path());
        // copyFiles returns before the copying is over. Its progress ID becomes 0 at the end, and
        // events must be processed meanwhile.
        while (manager.progressID() != 0)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    };
    const double theirs = bestTime(
        clear,
        [&] {
            runTool("cp", {"-a", source, copy});
        },
        runs)
                              .seconds;
    const double ours = bestTime(clear, copyAndWait, runs).seconds;
    // diff fails on any difference, which ends the program. The manager's last copy is still there
    // to compare, as clearing comes only before a run.
    runTool("diff", {"-r", source, copy});
    std::printf("%s: cp -a %.3f s, copy %.3f s: %.2f (target 1.50)\n", qPrintable(folder->name()), theirs,
        ours, ours / theirs);
}

int main(int argc, char **argv)
{
    BenchVolume volume;
    const BenchDatabase database(argc, argv);
    const ModelServices services;
    volume.fill("small", QCoreApplication::arguments().value(1, "10000").toInt(), 4'000);
    volume.fill("large", 1, QCoreApplication::arguments().value(2, "1000").toLongLong() * 1'000'000);
    for (const ItemRef &folder : volume.catalog(false)->subNodes())
        measureCopy(folder, volume.path(folder->name()));
}
