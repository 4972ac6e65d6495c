// A tree of a million files becomes a saved catalogue and is updated, beside the time that `find` takes to
// print their sizes and dates. The tree is made once, in the folder that is named on the command line or as
// "million" in the temporary folder, and stays there.
#include "runs.h"

#include "catalog/storage/catalogstorage.h"
#include "platform/childprocess.h"
#include "platform/memory.h"

#include <cstdio>
#include <random>
#include <sys/resource.h>

namespace {
constexpr int folders = 10'000, filesInEach = 100, files = folders * filesInEach;

void makeTree(const QString &tree)
{
    const char *const suffixes[] = {"dat", "log", "txt", "cpp", "html"};
    std::mt19937 random(1);
    for (int folder = 0; folder < folders; ++folder) {
        const QString path = tree
            + QString::asprintf(
                "/Department %02d/Project %02d/Folder %02d", folder / 500, folder / 20 % 25, folder % 20);
        QDir().mkpath(path);
        for (int number = 0; number < filesInEach; ++number) {
            QFile file(path
                + QString::asprintf(
                    "/Document %06d-%02d.%s", int(random() % 1'000'000), number, suffixes[number % 5]));
            if (file.open(QFile::WriteOnly) && file.resize(qint64(random() % 5'000'000))) // takes no room
                file.setFileTime(
                    QDateTime::fromSecsSinceEpoch(1'300'000'000 + qint64(random() % 400'000'000)),
                    QFile::FileModificationTime);
        }
    }
}

quint32 catalog(const QString &tree, bool readsMedia)
{
    catSettingsBlock request = requestFor(tree);
    if (!readsMedia)
        request.photoMeta = request.videoMeta = request.audioMeta = false;
    return waitForCatalog(caPBCatalog(request), files);
}

double update(quint32 id)
{
    return bestOf([=] {
        lsCleanUpMemory(0); // it is read from its file, too
        waitForCatalog(caDoUpdate(id, true, false), files);
    });
}

void measure(const QString &tree)
{
    const double find = bestOf([&] {
        platform::ChildProcess::start("find", {tree, "-printf", "%s %T@ %p\\n"}, 0)->wait(600'000);
    });
    const auto report = [=](const char *what, double seconds, double target) {
        std::printf("%-40s %6.2f s  %5.2f of find (target %.2f)\n", what, seconds, seconds / find, target);
    };
    std::printf("%-40s %6.2f s\n", "find", find);

    const quint64 before = platform::residentMemory();
    const quint32 namesOnly = catalog(tree, false);
    rusage usage;
    ::getrusage(RUSAGE_SELF, &usage);
    std::printf("%-40s %6.0f bytes a file (target 250)\n", "most memory",
        (double(usage.ru_maxrss) * 1024 - double(before)) / (folders * filesInEach));

    report("new catalogue, names and dates", bestOf([&] { catalog(tree, false); }), 1.0 / 3);
    report("update, names and dates", update(namesOnly), 1);
    report("update, default settings", update(catalog(tree, true)), 2);
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    const QString tree =
        QDir(QCoreApplication::arguments().value(1, QDir::temp().filePath("million"))).absolutePath();
    if (!QDir(tree).exists())
        makeTree(tree);
    measure(tree);
}
