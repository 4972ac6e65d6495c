// Fills the list of places from a million photos taken at 5,000 places, compared with just going through all
// fields of the same photos.
#include "online/places/placesofitems.h"
#include "../timing.h"
#include "catalog/database/database.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/library/catalogadding.h"
#include "core/base/runloop.h"
#include "online/places/placesengine.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <cstdio>
#include <random>

namespace {
// Adds 20 catalogs of made-up photos to a new database, then times a bare walk through all fields,
// collecting the places, and adding them to an empty and to a full list. The walk is the
// yardstick: the last line tells how many times as long filling the empty list takes. The steps
// depend on their order, since the full list is the one that the step before has left.
constexpr quint32 catalogs = 20, itemsEach = 50'000, placeCount = 5000;

void addCatalog(quint32 number)
{
    // Seeding with the catalog's number gives every catalog different photos but the same ones in
    // each run.
    std::mt19937 random(number);
    NewCatalog catalog;
    catalog.fields = {{CatalogField::Name, "Disk " + QByteArray::number(number)}};
    catalog.block.mNumberOfFiles = itemsEach;
    memNewDynArrayOf<ItemRecord>(catalog.data.items, itemsEach);
    memNewFlexDynArray(catalog.data.fields, 0);
    // Items and their fields are appended in the order of rising IDs.
    for (quint32 id = 1; id <= itemsEach; ++id) {
        const ItemRecord record = {.id = id};
        memAppendItem(catalog.data.items, &record);
        const QByteArray name = "IMG_" + QByteArray::number(quint32(random() % 1'000'000)) + ".jpg";
        memAddFlexDataAtEnd(catalog.data.fields, id, ItemField::Name, quint64(name.size()), name.constData());
        // The numbers are the same in all catalogs, so the million photos share at most 5,000
        // places. City and sublocation use the same number and therefore don't multiply the
        // places.
        const QString place = QString::number(quint32(random() % placeCount));
        iptcFullData iptc = {.subLocation = "Harbour " + place};
        iptc.texts[IptcText::City] = "City " + place;
        iptc.texts[IptcText::Country] = "Country";
        iptcCompressAndSaveData(iptc, id, catalog.data.fields);
        exifDataRecord exif = {1, false, TMTime(30'000'000 + random() % 5'000'000)};
        exif.exifStrings = {"", "Maker of cameras", "Model 7", "Darkroom 12.0 beta"};
        exifCompressAndSaveData(exif, id, catalog.data.fields);
    }
    quint32 id = 0;
    if (lsAddNewCatalog(std::move(catalog), &id) != 0)
        qFatal("no room for the catalogs");
}

double report(const char *what, const Time &time)
{
    // Prints milliseconds but returns seconds, which main needs for the ratio.
    std::printf("  %-24s %7.1f ms (%6.1f ms of processor)\n", what, time.seconds * 1e3, time.processor * 1e3);
    return time.seconds;
}
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    VXCoreDatabase database;
    database.initWithPath(folder.path(), true).logFailure("initWithPath");
    // Catalogs are added only after loading has ended, and the run loop keeps turning until then.
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    for (quint32 number = 1; number <= catalogs; ++number)
        addCatalog(number);

    // The sum has no meaning of its own. As the exit code depends on it, the compiler can't drop
    // the walk.
    quint64 fields = 0;
    const double walk = report("bare walk",
        bestTime([] {},
            [&] {
                dbWalkThroughAllCatNames([&](const CatalogSnapshot &, const flexRecord &field) {
                    fields += field.field;
                    return true;
                });
            }));
    UnseenProgress progress;
    QList<TavOnePlace> places;
    report("collecting",
        bestTime([] {}, [&] { places = placesOfItems(CatalogList::singleton().all(), progress); }));
    TavPlacesEngine &engine = TavPlacesEngine::singleton();
    // Goes to bestTime as the step before the timed one, so that filling begins with an empty
    // list.
    const auto empty = [&] {
        engine
            .change([](TavPlacesEngine::Places &list) {
                list.clear();
                return true;
            })
            .ignore("the next figure would tell");
    };
    // Collects the places again as part of the timed work, so this figure includes what the one
    // above measures alone.
    const double filling = report("filling an empty list", bestTime(empty, [&] {
        engine.addPlacesNoDuplicate(placesOfItems(CatalogList::singleton().all(), progress));
    }));
    // Nothing is cleared here, so the list already has every place and the time goes into finding
    // duplicates.
    report("filling a full one",
        bestTime([] {},
            [&] { engine.addPlacesNoDuplicate(placesOfItems(CatalogList::singleton().all(), progress)); }));
    std::printf(
        "  %lld places, %.1f times the walk (goal: 2)\n", qint64(engine.placesList().size()), filling / walk);
    // Gives the exit code 1 if the walk has met no fields.
    return fields == 0;
}
