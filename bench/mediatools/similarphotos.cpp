// bench_similarphotos FOLDER: alters copies of the photos in the folder and catalogs them. How many of them
// does a search for the original find, and how many other photos? How long does the first search take on one
// core and on all, and how long does one over 100,000 stored prints take?
#include "../cataloging/runs.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogadding.h"
#include "core/base/parallel.h"
#include "core/feedback/job.h"
#include "core/preferences/preferences.h"
#include "mediatools/similarity/similarphotos.h"
#include "search/found/foundpart.h"

#include <QImage>

namespace {
// One way to change a photo, with the percentage of such copies that a search should find. The
// function is a plain pointer, so the lambdas in the table can't capture anything. The quality is
// that of the saved JPEG, and 90 unless the table gives another.
struct Alteration {
    const char *name;
    double wanted; // percent
    QImage (*alter)(const QImage &);
    int quality = 90;
};

// The longer side gets the given length and the other follows: 4000 by 3000 becomes 160 by 120 for
// a side of 160.
QImage scaledTo(const QImage &photo, int side)
{
    return photo.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

// Works on its own copy, as QImage separates the shared pixels at the first scanLine call, so the
// other alterations still see the unchanged photo. The pixels must have 32 bits, which alterPhotos
// ensures.
QImage brighter(QImage photo)
{
    for (int y = 0; y < photo.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(photo.scanLine(y));
        for (int x = 0; x < photo.width(); ++x) {
            // Whole numbers, rounded down and capped: 100 becomes 120, while 220 would be 264 and
            // becomes 255.
            const auto more = [](int part) { return qMin(255, part * 6 / 5); };
            line[x] = qRgb(more(qRed(line[x])), more(qGreen(line[x])), more(qBlue(line[x])));
        }
    }
    return photo;
}

// The position in this table is the number of the alteration in the file names and in
// measureRates. The original must stay first, since measureRates searches only for copies with the
// number 0.
const Alteration alterations[] = {
    {"original", 100, [](const QImage &photo) { return photo; }},
    {"scaled to 160 pixels", 98, [](const QImage &photo) { return scaledTo(photo, 160); }},
    {"scaled to 320 pixels", 98, [](const QImage &photo) { return scaledTo(photo, 320); }},
    {"JPEG quality 15", 98, [](const QImage &photo) { return photo; }, 15},
    {"a fifth brighter", 98, [](const QImage &photo) { return brighter(photo); }},
    {"cropped to 90 %", 98,
        [](const QImage &photo) {
            // Cuts a twentieth off each side. With a width of 4000, the copy starts at 200 and is
            // 3600 wide.
            const int w = photo.width(), h = photo.height();
            return photo.copy(w / 20, h / 20, w * 9 / 10, h * 9 / 10);
        }},
    {"mirrored", 80, [](const QImage &photo) { return photo.mirrored(true, false); }},
    {"cropped to 80 %", 80,
        [](const QImage &photo) { return photo.copy(0, 0, photo.width() * 4 / 5, photo.height() * 4 / 5); }},
};
constexpr size_t kinds = std::size(alterations);

// Saves the copies as "PHOTO-ALTERATION.jpg", both as numbers. Returns the number of photos.
size_t alterPhotos(const QString &from, const QString &to)
{
    const QFileInfoList files = QDir(from).entryInfoList({"*.jpg", "*.jpeg", "*.png", "*.webp"}, QDir::Files);
    std::atomic<size_t> photos = 0;
    // Each part takes every n-th file, where n is the number of cores. With 8 cores, part 3 takes
    // the files 3, 11, 19 and so on, so no file is handled twice and no lock is needed.
    runInParallel(std::thread::hardware_concurrency(), [&](size_t part) {
        for (auto i = qsizetype(part); i < files.size(); i += std::thread::hardware_concurrency()) {
            const QImage photo = QImage(files[i].filePath()).convertToFormat(QImage::Format_RGB32);
            if (photo.isNull())
                continue;
            // Taken only after the photo could be read, so unreadable files leave no gaps, and
            // main can expect exactly this many photos times the number of alterations. The
            // counter is atomic, so no two threads get the same number, but the numbers don't
            // follow the order of the files.
            const size_t number = photos++;
            for (size_t kind = 0; kind < kinds; ++kind) {
                alterations[kind].alter(photo).save(
                    to + QString("/%1-%2.jpg").arg(number).arg(kind), "jpg", alterations[kind].quality);
            }
        }
    });
    return photos;
}

struct Search {
    std::vector<quint32> hits;
    int thumbnails = 0; // thumbnails that the search has read
};

// Searches one catalog for pictures like the reference and waits for the result. With 0 threads it
// uses all cores.
Search search(quint32 catalog, const QImage &reference, int threads = 0)
{
    Search done;
    std::atomic<int> thumbnails = 0;
    PictureTask task = *SimilarPhotos{.reference = reference}.task();
    task.threads = threads;
    // Wraps the task's own function to count the thumbnails. The capture copies that function
    // before the assignment replaces it, otherwise the wrapper would call itself. It asks wasRead
    // only after the call, as looking is what may read the picture. The counter is atomic because
    // several threads can look at once.
    task.look = [&, look = task.look](WalkedPicture &picture) {
        const PictureNews news = look(picture);
        thumbnails += picture.wasRead();
        return news;
    };
    task.found = [&](FoundPart &&part) {
        for (const FoundHit &hit : part.hits)
            done.hits.push_back(hit.item);
    };
    const std::vector<PictureSource> sources = {PictureSource(CatalogList::singleton().find(catalog))};
    UnseenProgress progress;
    if (runJob(progress, [&](Progress &unseen) { return walkPictures(sources, task, unseen); }))
        qFatal("the search failed");
    done.thumbnails = thumbnails;
    return done;
}

// Searches for each original once and sorts the hits by the photo and alteration in their file
// names. Only alterPhotos may have named the files, as names without a hyphen would have no second
// part.
void measureRates(const ItemList &items, size_t photos)
{
    std::map<quint32, std::pair<size_t, size_t>> nameOf; // photo and alteration, by item
    for (const ItemRef &item : items) {
        // "12-3.jpg" loses its last four characters and splits into photo 12 and alteration 3.
        const QStringList parts = item->name().chopped(4).split('-');
        nameOf[item->itemSubID()] = {parts[0].toUInt(), parts[1].toUInt()};
    }
    size_t found[kinds] = {}, strangers = 0;
    for (const ItemRef &item : items) {
        const auto [photo, kind] = nameOf[item->itemSubID()];
        if (kind != 0)
            continue;
        // itemID serves as the number of the catalog here, while hits are compared by itemSubID.
        // The original is in the catalog too, so it should find itself, which is what the first
        // row shows.
        for (const quint32 hit : search(item->itemID(), item->thumbnail()).hits) {
            // A hit from the same photo counts for its alteration. From other photos only the
            // originals count, so that one wrong match isn't counted again for each of its altered
            // copies.
            const auto [other, alteration] = nameOf[hit];
            if (other == photo)
                ++found[alteration];
            else if (alteration == 0)
                ++strangers;
        }
    }
    for (size_t kind = 0; kind < kinds; ++kind) {
        printf("%-22s %5.1f %% found (target: %.0f)\n", alterations[kind].name,
            100.0 * double(found[kind]) / double(photos), alterations[kind].wanted);
    }
    // Each original could find all others but itself, so a pair counts once in each direction.
    // With 100 photos that makes 9,900 possible hits, and 5 wrong ones are about 0.05 %.
    printf("%-22s %5.3f %% found (target: 0.05)\n", "pairs of others",
        100.0 * double(strangers) / double(photos * (photos - 1)));
}

void measureFirstSearch(const ItemRef &one)
{
    const QImage reference = one->thumbnail();
    // Has to be off for both timings, so that the second can't gain from what the first has
    // stored. It is reset below because the later measurements run in the same process.
    VXPrefsManager::singleton().setValue(false, "useStoredSimilarImageData");
    const auto time = [&](int threads) {
        return secondsOf([&] { search(one->itemID(), reference, threads); });
    };
    const double single = time(1), all = time(0);
    VXPrefsManager::singleton().setValue({}, "useStoredSimilarImageData");
    printf("first search: %.2f s on one core, %.2f s on all, %.1f times as fast (target: 5)\n", single, all,
        single / all);
}

// Fills a catalog with 100,000 items that borrow their details from the cataloged photos in turn.
// With 800 of those, each one's details appear 125 times, so many hits are normal. The list must
// not be empty, as its size is the divisor.
void measureStoredPrints(const ItemList &items)
{
    constexpr quint32 count = 100'000;
    NewCatalog made;
    made.fields = {{CatalogField::Name, "Prints"}, {CatalogField::VolumeName, "Prints"}};
    made.blocks = BLOBWriterRef::dbBlockStoreOpen(QDir::tempPath(), false);
    memNewDynArrayOf<ItemRecord>(made.data.items, count);
    memNewFlexDynArray(made.data.fields, 0);
    for (quint32 number = 0; number < count; ++number) {
        const ItemRecord record = {.id = made.data.nextItemID(), .flags = ItemFlag::HasBlocks};
        memAppendItem(made.data.items, &record);
        const QByteArray name = QByteArray::number(number) + ".jpg";
        const QByteArray details = items[number % items.size()]->storedField(ItemField::Details);
        memAddFlexDataAtEnd(
            made.data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
        memAddFlexDataAtEnd(
            made.data.fields, record.id, ItemField::Details, quint64(details.size()), details.constData());
        // This text is no picture, so a search can find the item only by its stored details. The
        // printed number of thumbnails read tells whether it tried to use them anyway.
        made.blocks->dbBlockStoreAddBlock(record.id, BlockType::Thumbnail, "a thumbnail");
    }
    quint32 catalog = 0;
    lsAddNewCatalog(std::move(made), &catalog).logFailure("lsAddNewCatalog");
    const QImage reference = items.first()->thumbnail();
    Search done;
    const double seconds = bestOf([&] { done = search(catalog, reference); });
    printf("%u stored prints: %.2f s (target: 1), %zu hits, %d thumbnails read\n", count, seconds,
        done.hits.size(), done.thumbnails);
}
}

int main(int argc, char **argv)
{
    if (argc < 2)
        qFatal("which folder has the photos?");
    const QString folder = QDir(argv[1]).absolutePath();
    const BenchDatabase bench(argc, argv);
    const QTemporaryDir disk;
    const size_t photos = alterPhotos(folder, disk.path());
    catSettingsBlock request = requestFor(disk.path());
    // Waits for all altered copies: 50 photos with 8 alterations each make 400 files. Only the
    // temporary folder is cataloged, not the one with the user's photos.
    const quint32 catalog = waitForCatalog(caPBCatalog(request), photos * kinds);
    const ItemList items = VextalItem::itemWithCatalog(catalog)->subNodes();
    printf("%zu photos, %lld files\n", photos, items.size());
    measureFirstSearch(items.first());
    measureRates(items, photos);
    measureStoredPrints(items);
}
