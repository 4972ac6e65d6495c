#include "online/places/placesofitems.h"

#include "catalog/records/iptcplace.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"

#include <QSet>

namespace {
// An item with a place that the thread hadn't seen before.
struct Found {
    quint64 hash;
    QByteArray iptc, exif;
};

// Part of a catalog's items.
struct Stretch {
    CatalogRef catalog;
    size_t part, parts;
    std::vector<Found> found = {};

    void search(QSet<quint64> &known, const Progress &progress);
};

void Stretch::search(QSet<quint64> &known, const Progress &progress)
{
    constexpr int betweenLooks = 4096;
    const CatalogSnapshot snapshot(catalog);
    const ItemData &data = snapshot.data();
    const quint64 count = data.count(), begin = count * part / parts, end = count * (part + 1) / parts;
    const quint32 last = end > begin ? memGetItemID(data.items, end - 1) : 0;
    int looked = 0;
    for (auto field = data.fields.from(memGetItemID(data.items, begin));
         field != data.fields.end() && field->id <= last; ++field) {
        if (field->field != ItemField::Iptc)
            continue;
        if (++looked % betweenLooks == 0 && progress.isCancelled())
            return;
        const quint64 hash = iptcPlaceHash(field->data);
        if (hash == 0 || known.contains(hash))
            continue;
        known << hash;
        const QByteArrayView exif = ItemReader(snapshot, field->id).field(ItemField::Exif);
        found.push_back({hash, field->data.toByteArray(), exif.toByteArray()});
    }
}

std::vector<Stretch> stretchesOf(const CatalogList::List &catalogs)
{
    constexpr quint64 itemsOfStretch = 50'000;
    std::vector<Stretch> stretches;
    for (const CatalogRef &catalog : catalogs) {
        const size_t parts = catalog->block().mNumberOfItems() / itemsOfStretch + 1;
        for (size_t part = 0; part < parts; ++part)
            stretches.push_back({catalog, part, parts});
    }
    return stretches;
}

TavOnePlace placeOf(const Found &item)
{
    const ExifPosition position = exifGetGPSValues(item.exif).value_or(ExifPosition());
    TavOnePlace place = TavOnePlace::of({.position = position});
    for (const auto &[name, code] : placeTexts) {
        if (QString text; iptcGetText(item.iptc, code, &text) == 0)
            place.*name = text;
    }
    return place;
}
}

QList<TavOnePlace> placesOfItems(const CatalogList::List &catalogs, Progress &progress)
{
    std::vector<Stretch> stretches = stretchesOf(catalogs);
    std::atomic<size_t> next = 0;
    size_t items = 0;
    for (const CatalogRef &catalog : catalogs)
        items += catalog->block().mNumberOfItems();
    runInParallel(parallelParts(items), [&](size_t) {
        QSet<quint64> known;
        for (size_t i = next++; i < stretches.size() && !progress.isCancelled(); i = next++) {
            progress.setItemName(stretches[i].catalog->name());
            stretches[i].search(known, progress);
        }
    });

    QSet<quint64> known;
    QList<TavOnePlace> places;
    for (const Stretch &stretch : stretches) {
        for (const Found &item : stretch.found) {
            if (known.contains(item.hash))
                continue;
            known << item.hash;
            places << placeOf(item);
        }
    }
    return places;
}
