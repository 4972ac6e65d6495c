// bench_removing [ITEMS]: how long the main thread is busy while people remove 26,000 items from a catalog
// with a million, while Undo restores them, and while Redo removes them again.
#include "../screenless.h"
#include "../timing.h"
#include "catalog/database/database.h"
#include "catalog/fixtures/standins.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "inspector/commands/itemdeleting.h"
#include "organize/albums/albumsmanager.h"
#include "support/alertanswers.h"

#include <cstdio>

static constexpr quint32 photos = 1'000'000;
static constexpr quint32 folderSize = 40; // each folder has this many items, including itself
static constexpr int thumbnailSize = 1100;

static NewCatalog journey(const QString &folder)
{
    NewCatalog catalog;
    catalog.fields = {{CatalogField::Name, "Journey"}, {CatalogField::VolumeName, "Journey"}};
    catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(folder, true);
    memNewDynArrayOf<ItemRecord>(catalog.data.items, photos);
    memNewFlexDynArray(catalog.data.fields, 0);
    // All photos share these bytes, but the store gets them once per photo: 975,000 times 1100
    // bytes, or about 1.07 GB per catalog.
    const QByteArray thumbnail(thumbnailSize, 't');
    const auto add = [&](quint32 id, quint32 field, const QByteArray &value) {
        memAddFlexDataAtEnd(catalog.data.fields, id, field, quint64(value.size()), value.constData());
    };
    iptcFullData iptc{.rating = 3};
    for (quint32 id = 1; id <= photos; ++id) {
        // The items 1, 41, 81 and so on are folders, which makes 25,000 folders and 975,000
        // photos. A million is a multiple of 40, so the last folder is also full.
        const bool isFolder = id % folderSize == 1;
        ItemRecord record;
        record.id = id;
        // Finds the folder by division without remainder: item 100 gives 99 / 40 * 40 + 1 = 81,
        // and item 40 gives 1. The folder always comes before its photos.
        record.parent = isFolder ? 0 : (id - 1) / folderSize * folderSize + 1;
        record.flags = isFolder ? quint32(ItemFlag::Folder) : quint32(ItemFlag::HasBlocks);
        // A folder holds 39 photos, because it is itself one of its 40 items. Its size below is
        // the sum of theirs, 195,000,000 bytes.
        record.type = isFolder ? folderSize - 1 : 0;
        record.setSize(isFolder ? 5'000'000 * (folderSize - 1) : 5'000'000);
        memAppendItem(catalog.data.items, &record);
        add(id, ItemField::Name, (isFolder ? "Day " : "IMG_") + QByteArray::number(id));
        // Folders have only a name, with neither a caption nor a thumbnail.
        if (isFolder)
            continue;
        iptc.texts[IptcText::Caption] = "Photo " + QString::number(id);
        add(id, ItemField::Iptc, iptc.encode());
        catalog.blocks->dbBlockStoreAddBlock(id, BlockType::Thumbnail, thumbnail);
    }
    return catalog;
}

static void measure(const char *what, const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    // Two clocks run side by side: the timer counts the time that passes, including any waiting,
    // and the other counts what this thread does. The target is for the second.
    const double before = threadMilliseconds();
    work();
    RunLoop::runFor(0.01); // what others do when they hear of it
    std::printf("  %-8s %.2f s, main thread %.2f s (target: 1)\n", what, double(timer.elapsed()) / 1e3,
        (threadMilliseconds() - before) / 1e3);
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const qsizetype count = argc > 1 ? atoi(argv[1]) : 26'000;
    const QTemporaryDir folder;
    VXCoreDatabase database;
    const Installed<VXAlbumsManager> albums;
    database.initWithPath(folder.path(), true).logFailure("initWithPath");
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    const Installed<MediumAt> medium(folder.path());
    // Answers each alert with its second button, so the removal goes on without a person. It has
    // to be in place before the first call of askAndDeleteItems().
    const Installed<AlertAnswers> yes([](const Alert &) { return AlertAnswer::SecondButton; });

    // Each round gets a new catalog, because the last Redo of the round before leaves its items
    // removed.
    for (const bool areScattered : {true, false}) {
        quint32 catalog = 0;
        if (lsAddNewCatalog(journey(folder.path()), &catalog) != 0)
            qFatal("no room for the catalog");
        const ItemList all = VextalItem::itemWithCatalog(catalog)->allFiles();
        // Rounding down keeps the last index within the list. With 975,000 files and 26,000 to
        // remove, the step is 37 and the last index 25,999 * 37 = 961,963. The count has to be at
        // least 1 and at most the number of files.
        const qsizetype step = areScattered ? all.size() / count : 1;
        ItemList chosen;
        for (qsizetype i = 0; chosen.size() < count; i += step)
            chosen << all[i];
        std::printf("%lld items %s\n", qint64(count), areScattered ? "here and there" : "side by side");
        UndoManager &history = UndoManager::singleton();
        measure("removing", [&] { askAndDeleteItems(chosen, false); });
        // Redo needs the Undo before it. Each pair ends with the items removed, just as it began,
        // so the second pair repeats the same work.
        for (int i = 0; i < 2; ++i) {
            measure("Undo", [&] { history.undo(); });
            measure("Redo", [&] { history.redo(); });
        }
    }
}
