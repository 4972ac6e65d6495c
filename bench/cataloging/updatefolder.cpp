// Updates one folder of a catalog: unchanged files, compared with the time that `find` takes to print their
// sizes and dates; and 10,000 new files in a catalog of a million, whose files milliontree.h makes.
#include "milliontree.h"
#include "runs.h"

#include "catalog/items/vextalitem.h"
#include "cataloging/folders/folderupdater.h"
#include "cataloging/modelservices.h"
#include "platform/system/childprocess.h"

#include <cstdio>

namespace {
// Times VXFolderUpdater on folders already in a catalog, first with nothing changed and then with
// files added and removed again. Both measurements catalog a tree through runs.h and then call
// update, which ends the program on any error, so a time is printed only for updates that worked.
// The small tree is temporary, while the one from MillionTree is kept between runs and has to be
// left as it was found.
void update(const ItemRef &folder)
{
    if (const Result error = VXFolderUpdater::updateFolder(folder))
        qFatal("the folder was not updated: %d", int(error));
}

void writeFiles(const QString &folder, int count)
{
    QDir().mkpath(folder);
    for (int number = 0; number < count; ++number) {
        QFile file(folder + QString::asprintf("/file %05d.dat", number));
        // File 7 gets 7 bytes, so sizes differ within a folder without any data being written.
        if (!file.open(QFile::WriteOnly) || !file.resize(number))
            qFatal("cannot write into %s", qPrintable(folder));
    }
}

void measureUnchanged(const char *what, const ItemRef &folder, const QString &path)
{
    const double find = bestOf([&] {
        platform::ChildProcess::start("find", {path, "-printf", "%s %T@ %p\\n"}, 0)->wait(600'000);
    });
    const double seconds = bestOf([&] { update(folder); });
    std::printf("%-40s %6.3f s  %5.3f of find (target for 100,000: 0.05)\n", what, seconds, seconds / find);
}

void measureTree(const QString &tree)
{
    constexpr int folders = 1000, filesInEach = 100;
    // Folder 123 becomes "/02/23"; 1,000 folders of 100 files make 100,000.
    for (int folder = 0; folder < folders; ++folder)
        writeFiles(tree + QString::asprintf("/%02d/%02d", folder / 50, folder % 50), filesInEach);
    catSettingsBlock request = requestFor(tree);
    const quint32 catalog = waitForCatalog(caPBCatalog(request), folders * filesInEach);
    // The files of a folder that changed in the minute of the last update or later are compared, too.
    CatalogList::singleton()
        .find(catalog)
        ->editFields([](dbmemCatBlock &block, CatalogFields &) {
            // The tree was made moments ago, so without a later date its folders would count as
            // recently changed and their files would be compared.
            block.mCatalogUpdated += 3600;
            return 0;
        })
        .logFailure("dating the last update");
    measureUnchanged("100,000 unchanged files", VextalItem::itemWithCatalog(catalog), tree);
}

void measureInMillion(const QString &tree)
{
    constexpr int added = 10'000;
    const QString folder = tree + "/added";
    // An interrupted run can leave this folder in the kept tree, and the count of files would then
    // be wrong.
    QDir(folder).removeRecursively();
    catSettingsBlock request = requestFor(tree);
    request.photoMeta = request.videoMeta = request.audioMeta = false;
    const quint32 catalog = waitForCatalog(caPBCatalog(request), MillionTree::files);
    // A department has 500 folders of 100 files, which gives the 50,000 in the label.
    const ItemRef department = VextalItem::itemWithCatalog(catalog)->subNodes().first();
    measureUnchanged("50,000 unchanged files in a million", department, department->POSIXPath());
    writeFiles(folder, added);
    // Timed once and not as the best of several, because a second update would find the files
    // already in the catalog.
    const double seconds = secondsOf([=] { update(VextalItem::itemWithCatalog(catalog)); });
    const quint64 files = CatalogList::singleton().find(catalog)->block().mNumberOfFiles;
    // Removed before the count is checked, so that the kept tree is clean even if the program ends
    // there. The last update below relies on the files being gone.
    QDir(folder).removeRecursively();
    if (files != MillionTree::files + added)
        qFatal("%llu files", files);
    std::printf("10,000 files come to a million           %6.3f s (target 2)\n", seconds);
    std::printf("they go again                            %6.3f s\n",
        secondsOf([=] { update(VextalItem::itemWithCatalog(catalog)); }));
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    const ModelServices services;
    const QTemporaryDir tree;
    measureTree(tree.path());
    measureInMillion(MillionTree::path());
}
