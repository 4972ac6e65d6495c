// bench_renaming [FILES]: renames 10,000 photos with a template. Measures how long people wait while they
// type, for the files themselves, and for Undo.
#include "catalog/database/database.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "mediatools/renaming/batchrename.h"
#include "mediatools/renaming/newnames.h"

#include "../timing.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

// Gives the same folder for every volume number, so that the items of the made-up catalog belong
// to the files in the temporary folder.
struct MountedAt : Volumes {
    explicit MountedAt(QString path)
        : path(std::move(path))
    {
    }
    QString mountedPath(quint32) override { return path; }
    const QString path;
};

// Builds a catalog directly from records instead of cataloging a folder, and creates a file of the
// same name for each item. Returns an empty list if a file can't be created.
static ItemList photosIn(const QString &folder, quint32 count)
{
    NewCatalog made;
    made.fields = {{CatalogField::Name, "Disk"}, {CatalogField::VolumeName, "Disk"}};
    memNewDynArrayOf<ItemRecord>(made.data.items, count);
    memNewFlexDynArray(made.data.fields, 0);
    for (quint32 number = 0; number < count; ++number) {
        const QByteArray name = "IMG_" + QByteArray::number(number) + ".jpg";
        const ItemRecord record = {.id = made.data.nextItemID(), .created = 30'000'000};
        memAppendItem(made.data.items, &record);
        memAddFlexDataAtEnd(
            made.data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
        // Opening the file for writing is enough to create it. It stays empty, as renaming needs
        // only its name, and is closed at the end of each round.
        QFile file(folder + '/' + name);
        if (!file.open(QFile::WriteOnly))
            return {};
    }
    quint32 catalog = 0;
    // The catalog is moved away here, so all records and fields must have been added before. Its
    // number is then used to get the items.
    lsAddNewCatalog(std::move(made), &catalog).logFailure("lsAddNewCatalog");
    return VextalItem::itemWithCatalog(catalog)->subNodes();
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir library, disk;
    VXCoreDatabase database;
    database.initWithPath(library.path(), true).logFailure("initWithPath");
    // Loading goes on in the run loop, and the catalog may be added only after it is done.
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    const Installed<MountedAt> volume(disk.path());
    const ItemList items = photosIn(disk.path(), application.arguments().value(1, "10000").toUInt());
    printf("%lld photos\n", items.size());

    const auto isWanted = [] { return true; };
    std::optional<NewNames> names;
    const QString text = "Trip [exif-year]-[exif-month] [exif-model] [index]";
    // Needs names to be filled, which begin does. So the first keystroke has to be measured before
    // the next one.
    const auto check = [&] { names->willCreateDuplicates(text, "0001", isWanted); };
    // Replaces the object, so that each run of the first keystroke starts without anything that an
    // earlier check has left in it. The next keystroke is measured without this step and finds the
    // object already used.
    const auto begin = [&] { names.emplace(items); };
    printf("first keystroke %.1f ms, ", bestTime(begin, check).seconds * 1000);
    printf("next one %.1f ms\n", bestTime([] {}, check).seconds * 1000);

    // Renaming can't be repeated for a better time: a second run would start from files that
    // already have the new names, and the single Undo below would take back only the last one.
    constexpr int once = 1;
    const auto nothing = [] {};
    const double renaming = bestTime(
        nothing, [&] { renameInBatch(items, text, "0001"); }, once)
                                .seconds;
    // Takes back the renaming measured just above, so nothing that can be undone may come between
    // the two.
    const double undoing = bestTime(
        nothing, [] { UndoManager::singleton().undo(); }, once)
                               .seconds;
    printf("renaming %.2f s, Undo %.2f s\n", renaming, undoing);
    // Undo must have given the first file its old name back, otherwise the exit status is 1.
    return QFile::exists(disk.filePath("IMG_0.jpg")) ? 0 : 1;
}
