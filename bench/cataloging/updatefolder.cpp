// Updates one folder of a catalog: an unchanged tree of 100,000 files, compared with the time that `find`
// takes to print their sizes and dates; and 10,000 new files in a catalog of a million, whose files
// milliontree.h makes.
#include "milliontree.h"
#include "runs.h"

#include "catalog/items/vextalitem.h"
#include "cataloging/folders/folderupdater.h"
#include "cataloging/modelservices.h"
#include "platform/system/childprocess.h"

#include <cstdio>

namespace {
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
        if (!file.open(QFile::WriteOnly) || !file.resize(number))
            qFatal("cannot write into %s", qPrintable(folder));
    }
}

void measureUnchanged(const QString &tree)
{
    constexpr int folders = 1000, filesInEach = 100;
    for (int folder = 0; folder < folders; ++folder)
        writeFiles(tree + QString::asprintf("/%02d/%02d", folder / 50, folder % 50), filesInEach);
    catSettingsBlock request = requestFor(tree);
    const ItemRef top =
        VextalItem::itemWithCatalog(waitForCatalog(caPBCatalog(request), folders * filesInEach));
    const double find = bestOf([&] {
        platform::ChildProcess::start("find", {tree, "-printf", "%s %T@ %p\\n"}, 0)->wait(600'000);
    });
    std::printf("find, 100,000 files                      %6.3f s\n", find);
    std::printf(
        "unchanged tree of 100,000 files          %6.3f s (target: as find)\n", bestOf([&] { update(top); }));
}

void measureAdding(const QString &tree)
{
    constexpr int added = 10'000;
    const QString folder = tree + "/added";
    QDir(folder).removeRecursively();
    catSettingsBlock request = requestFor(tree);
    request.photoMeta = request.videoMeta = request.audioMeta = false;
    const quint32 catalog = waitForCatalog(caPBCatalog(request), MillionTree::files);
    writeFiles(folder, added);
    const double seconds = secondsOf([=] { update(VextalItem::itemWithCatalog(catalog)); });
    const quint64 files = CatalogList::singleton().find(catalog)->block().mNumberOfFiles;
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
    measureUnchanged(tree.path());
    measureAdding(MillionTree::path());
}
