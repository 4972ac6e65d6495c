// bench_verifying [FILES]: checks 2,000 files of 1 MB, compared with md5sum -c, with a warm cache.
#include "filework.h"

#include "core/feedback/alerts.h"
#include "organize/filecheck/filecheckresults.h"
#include "support/alertanswers.h"

// Catalogs a volume with checksums, then times md5sum -c and the program's own check on the same
// unchanged files. Any failed file or unexpected alert ends the benchmark.
int main(int argc, char **argv)
{
    BenchVolume volume;
    const BenchDatabase database(argc, argv);
    const ModelServices services;
    volume.fill("files", QCoreApplication::arguments().value(1, "2000").toInt(), 1'000'000);
    const ItemRef catalog = volume.catalog(true);
    // The shell gets the two paths as $0 and $1. The list is written after cataloging and beside
    // the folder, so neither the catalog nor the pattern includes it.
    runTool("sh", {"-c", R"(md5sum "$0"/* > "$1")", volume.path("files"), volume.path("sums")});

    // Answers the alert at the end of a check, which would otherwise need a person.
    const Installed<AlertAnswers> answers([](const Alert &alert) {
        if (!alert.message.contains("no changes"))
            qFatal("%s", qPrintable(alert.message));
        return AlertAnswer::FirstButton;
    });
    VXFileCheckResultManager &checks = VXFileCheckResultManager::singleton();
    const double theirs = bestOf([&] { runTool("md5sum", {"--quiet", "-c", volume.path("sums")}); });
    const double ours = bestOf([&] { checks.runFileCheckVerificationForCatalog(catalog); });
    if (!checks.items().isEmpty())
        qFatal("unchanged files have failed");
    std::printf("md5sum -c %.3f s, file check %.3f s: %.2f (target 0.40)\n", theirs, ours, ours / theirs);
}
