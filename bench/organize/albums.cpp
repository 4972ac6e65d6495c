// bench_albums [ITEMS]: adds 100,000 items from four catalogs to an album, and opens the album after a
// restart with new item IDs.
#include "organize/albums/albumsmanager.h"

#include "catalog/database/catalogupdate.h"
#include "catalog/database/database.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "core/base/runloop.h"

#include "../timing.h"

#include <QCoreApplication>
#include <QTemporaryDir>

// Times two jobs of the albums manager: adding all files of four catalogs to a new album, and
// opening the album when its items have got other IDs. A restart is imitated by loading the albums
// again and updating each catalog with data that has additional folders in front. The albums are
// filled first, because the second part opens one of them.
static constexpr quint32 folderSize = 500;

// Cameras repeat names, so each folder has the same ones.
static ItemData photos(quint32 count, quint32 firstFolder)
{
    ItemData data;
    memNewDynArrayOf<ItemRecord>(data.items, count);
    memNewFlexDynArray(data.fields, 0);
    const auto add = [&](quint32 parent, const QByteArray &name, quint32 flags) {
        const ItemRecord record = {.id = data.nextItemID(),
            .parent = parent,
            .sizeLow = 1000,
            .flags = flags,
            .created = 30'000'000};
        memAppendItem(data.items, &record);
        memAddFlexDataAtEnd(data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
        return record.id;
    };
    // Here count is the number of photos, and the folders come on top: 1,200 photos give folders
    // with 500, 500 and 200. Each folder is added before its photos, which need its ID as their
    // parent. Taking off the smaller number keeps the unsigned rest from wrapping around.
    for (quint32 left = count, number = firstFolder; left > 0; left -= std::min(left, folderSize), ++number) {
        const quint32 folder = add(0, "DCIM " + QByteArray::number(number), ItemFlag::Folder);
        for (quint32 photo = 0; photo < std::min(left, folderSize); ++photo)
            add(folder, "IMG_" + QByteArray::number(photo) + ".jpg", 0);
    }
    return data;
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    constexpr int catalogs = 4;
    // The division drops the remainder, so 10 items become 2 for each catalog.
    const quint32 count = application.arguments().value(1, "100000").toUInt() / catalogs;
    const QTemporaryDir folder;
    VXCoreDatabase database;
    const Installed<VXAlbumsManager> albums;
    database.initWithPath(folder.path(), true).logFailure("initWithPath");
    while (!database.doneLoading())
        RunLoop::runFor(0.005);

    ItemList items;
    std::vector<quint32> ids;
    for (int i = 0; i < catalogs; ++i) {
        NewCatalog made;
        made.data = photos(count, 1000);
        made.fields = {{CatalogField::Name, "Disk " + QByteArray::number(i)}};
        // The new element receives the ID through its address, which is good only for this call,
        // as the vector may move its elements when it grows.
        if (lsAddNewCatalog(std::move(made), &ids.emplace_back()) != 0)
            qFatal("no room for a catalog");
        items += VextalItem::itemWithCatalog(ids.back())->allFiles();
    }

    pmrToken album;
    // Runs before the timed step, so that the items go into a new album.
    const auto makeAlbum = [&] { albums->newAlbum({}, 0, {}, &album).logFailure("newAlbum"); };
    const auto add = [&] { albums->addItems(items, album.catID).logFailure("addItems"); };
    std::printf(
        "adding %lld items: %.3f s (target 2)\n", qint64(items.size()), bestTime(makeAlbum, add, 3).seconds);

    qsizetype shown = 0;
    quint32 folders = 0; // more folders come first each time, so that all IDs change
    const auto restart = [&] {
        albums->load();
        // The ID from before loading may no longer fit, so it is taken from the loaded list.
        album.catID = albums->completeAlbumList().first()->itemID();
        for (const quint32 id : ids) {
            ++folders;
            NewCatalog fresh;
            // With 25,000 photos and folders at 1, the data has 25,500 photos in DCIM 999 to DCIM
            // 1049. The old folders keep their names and photos but come after 501 new items. The
            // number rises for each catalog and each restart, so no update repeats the one before.
            fresh.data = photos(count + folders * folderSize, 1000 - folders);
            lsDoAnUpdate(std::move(fresh), id).logFailure("lsDoAnUpdate");
        }
    };
    const auto open = [&] { shown = VextalItem::itemWithPMRToken(album)->subNodes().size(); };
    const double seconds = bestTime(restart, open, 3).seconds;
    std::printf("opening it with new IDs: %.3f s (target 2), %lld shown\n", seconds, qint64(shown));
}
