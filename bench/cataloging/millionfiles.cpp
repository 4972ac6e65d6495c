// Catalogs a million files and updates the catalog, compared with the time that `find` takes to print their
// sizes and dates. milliontree.h tells where the files are.
#include "milliontree.h"
#include "runs.h"

#include "catalog/storage/catalogstorage.h"
#include "platform/system/childprocess.h"
#include "platform/system/memory.h"

#include <cstdio>
#include <sys/resource.h>

namespace {
constexpr int files = MillionTree::files;

quint32 catalog(const QString &tree, bool readsMedia)
{
    catSettingsBlock request = requestFor(tree);
    if (!readsMedia)
        request.photoMeta = request.videoMeta = request.audioMeta = false;
    return waitForCatalog(caPBCatalog(request), files);
}

double update(quint32 id, int count = files)
{
    return bestOf([=] {
        lsCleanUpMemory(0); // so that the catalog is read from its file, too
        waitForCatalog(caDoUpdate(id, true, false), quint64(count));
    });
}

// From then on, the items aren't in the order in which the files are found.
void addFileTo(const QString &tree)
{
    QFile file(tree + "/A new file.txt");
    if (!file.open(QFile::WriteOnly))
        qFatal("the tree can't be changed");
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
        (double(usage.ru_maxrss) * 1024 - double(before)) / files);

    report("new catalog, names and dates", bestOf([&] { catalog(tree, false); }), 1.0 / 3);
    report("update, names and dates", update(namesOnly), 1);
    report("update, default settings", update(catalog(tree, true)), 2);
    addFileTo(tree);
    report("update after a new file", update(namesOnly, files + 1), 1);
    QFile::remove(tree + "/A new file.txt");
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    measure(MillionTree::path());
}
