// Exports a million items with path, size and both dates as text and as XML, compared with the time that
// `find` takes to print the same. ../cataloging/milliontree.h tells where the files are.
#include "../cataloging/milliontree.h"
#include "../cataloging/runs.h"

#include "export/lists/textlist.h"
#include "export/lists/xmllist.h"
#include "platform/system/childprocess.h"
#include "platform/system/memory.h"

#include <cstdio>

namespace {
struct MemoryWatch : UnseenProgress {
    // Memory is only looked at when the export reports progress. A peak between two reports stays
    // unseen.
    void setDone(quint64) override { most = std::max(most, platform::residentMemory()); }
    quint64 most = 0;
};

void measure(const QString &tree)
{
    const double find = bestOf([&] {
        // The doubled backslashes leave \t and \n for find, which turns them into tabs and line
        // ends itself.
        platform::ChildProcess::start("find", {tree, "-printf", "%p\\t%s\\t%t\\t%c\\n"}, 0)->wait(600'000);
    });
    std::printf("%-8s %6.2f s\n", "find", find);

    catSettingsBlock request = requestFor(tree);
    // None of the four exported parts comes from the metadata inside photos, videos or audio
    // files, so the cataloging need not read it.
    request.photoMeta = request.videoMeta = request.audioMeta = false;
    const quint32 catalog = waitForCatalog(caPBCatalog(request), MillionTree::files);
    ListSettings settings;
    settings.dateForm = 7;
    for (const ListPart::Code part : {ListPart::Path, ListPart::Size, ListPart::Created, ListPart::Modified})
        settings.parts.set(part);
    const QTemporaryDir folder;
    const auto report = [&](const char *what, const QString &file, double target, const auto &write) {
        MemoryWatch progress;
        // Taken before the first run, so the difference printed below covers all runs of this
        // export.
        const quint64 before = platform::residentMemory();
        const double seconds = bestOf([&] {
            // Each run has to write the list anew, without a file from the run before.
            QFile::remove(folder.filePath(file));
            // Catalogs that could not be read also end the program. Otherwise a shorter list would
            // look like a fast export.
            if (const ListOutcome outcome = write(progress);
                outcome.result != Result::Ok || !outcome.unreadCatalogs.isEmpty())
                qFatal("the export ended with %d", outcome.result);
        });
        // Both memory values become signed before the subtraction. If the most seen is less than
        // the value before, the result is then a negative number and not a huge one.
        std::printf("%-8s %6.2f s  %5.2f of find (target %.2f)  %lld MB written, %lld MB more memory\n", what,
            seconds, seconds / find, target, QFileInfo(folder.filePath(file)).size() >> 20,
            (qint64(progress.most) - qint64(before)) >> 20);
    };
    report("text", "list.txt", 0.5, [&](Progress &progress) {
        return exportManyCatalogs({catalog}, settings, folder.filePath("list.txt"), progress);
    });
    // The exporter gets the path without a suffix, while report() removes and measures list.xml.
    // Both names have to stay in step with the suffix that the exporter adds.
    report("XML", "list.xml", 1, [&](Progress &progress) {
        return exportCatalogsToXML({catalog}, settings, folder.filePath("list"), progress);
    });
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    measure(MillionTree::path());
}
