// Measures building listed catalogs with a million files in 10,000 folders, on one disk and on 2,000: folder
// by folder, and alternating between folders, whose own lines come after their files.
#include "runs.h"

#include "cataloging/listedhandover.h"
#include "core/feedback/progress.h"

#include <cstdio>

namespace {
// Times two stages separately: filling ListedVolumes with files in memory, and saving them as
// catalogs through addListedVolumes. Four lists combine one or 2,000 disks with files that come
// folder by folder or in turn. Each list starts with new volumes, and the program ends if a save
// fails or doesn't give one catalog per disk.
constexpr int files = 1'000'000, folders = 10'000;

struct List {
    const char *name;
    int disks;
    bool takesTurns;
};

void fill(const List &list, ListedVolumes &volumes)
{
    ListedItem item;
    item.size = 1000;
    item.modified = 1;
    for (int i = 0; i < files; ++i) {
        // File 12,345 belongs to folder 2,345 when the folders take turns, and otherwise to folder
        // 12,345 / 100 = 123.
        const int folder = list.takesTurns ? i % folders : i / (files / folders);
        ListedCatalog &disk = volumes.volume("Disk " + QString::number(folder % list.disks));
        // Folder 2,345 is "Day 23/Cam 2345"; with 2,000 disks it is on Disk 345.
        const QString path = QString("Day %1/Cam %2").arg(folder / 100).arg(folder);
        item.name = "A001_C" + QString::number(i) + ".mov";
        disk.addFile(item, disk.folderOfPath(path, '/'));
    }
    ListedItem described;
    described.comment = "What it holds";
    // Runs only for lists that take turns. It must form the same disks, days and names as above,
    // so that each line describes a folder that already has files.
    for (int folder = 0; list.takesTurns && folder < folders; ++folder) {
        ListedCatalog &disk = volumes.volume("Disk " + QString::number(folder % list.disks));
        described.name = "Cam " + QString::number(folder);
        disk.addFolder(described, disk.folder("Day " + QString::number(folder / 100)));
    }
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    for (const List &list : {List{"one disk", 1, false}, List{"one disk, in turn", 1, true},
             List{"2,000 disks", 2000, false}, List{"2,000 disks, in turn", 2000, true}}) {
        UnseenProgress progress;
        ListedVolumes volumes(0);
        const double filling = secondsOf([&] { fill(list, volumes); });
        const double saving = secondsOf([&] {
            const ListedOutcome outcome = addListedVolumes(volumes, true, progress);
            if (!outcome.failures.empty() || outcome.catalogs.size() != size_t(list.disks))
                qFatal("the catalogs were not saved");
        });
        std::printf("%-22s listed in %6.2f s, saved in %6.2f s\n", list.name, filling, saving);
    }
}
