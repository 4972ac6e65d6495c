// Items that aren't in a catalog themselves.
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/captureitem.h"
#include "catalog/items/collectionitem.h"
#include "catalog/items/itemgetters.h"
#include "catalog/records/exifrecord.h"
#include "core/feedback/panelprogress.h"

#include <gtest/gtest.h>

// A collection gathers the files below its sources that belong to a class and makes its name from
// the sources and the class.
TEST(Collections, ContainEachFileOfAClassOnce)
{
    const SampleLibrary library;
    const ItemRef shelf = library.addFolder("Shelf");
    const ItemRef disk = library.add("Disk", {{"a.jpg"}, {"Rome/b.jpg"}, {"Rome/notes.txt"}}, shelf);
    library.add("Card", {{"c.jpg"}, {"song.mp3"}}, shelf);
    const ItemRef rome = itemAt(disk, "Rome");
    // In the third case Rome lies inside Disk, so b.jpg is reached through both sources but listed
    // once. It comes before a.jpg because Rome is the first source. Without sources the name has
    // no middle part.
    const struct {
        ItemList sources;
        FileClass type;
        const char *name;
        QStringList files;
    } cases[] = {
        {{shelf}, FileClass::Photos, "Collection – 2 Catalogs – Photos", {"a.jpg", "b.jpg", "c.jpg"}},
        {{rome}, FileClass::All, "Collection – Rome – All files", {"b.jpg", "notes.txt"}},
        {{rome, disk}, FileClass::Photos, "Collection – Disk (2) – Photos", {"b.jpg", "a.jpg"}},
        {{}, FileClass::Songs, "Collection – Songs", {}},
    };
    for (const auto &[sources, type, name, files] : cases) {
        const ItemRef collection = VextalCollectionItem::VextalCollectionItemFromItems(sources, type);
        EXPECT_EQ(collection->name(), name);
        QStringList found = namesOf(collection->subNodes());
        // Cases with several sources stay unsorted, since there the order of the sources is part
        // of what is checked.
        if (sources.size() == 1)
            found.sort(); // catalogs are in the order of the library
        EXPECT_EQ(found, files);
        EXPECT_FALSE(collection->isCatalogItem() || collection->canDelete() || collection->isEditable());
        // A collection isn't even the same item as itself, so code can't use sameItem to find one
        // again.
        EXPECT_FALSE(collection->sameItem(*collection));
    }
}

TEST(CameraFiles, HaveTheValuesForNameTemplates)
{
    // The two dates differ in each part, so a value taken from the wrong one is noticed.
    const QDateTime created({2024, 5, 6}, {7, 8, 9}), captured({2023, 1, 2}, {3, 4, 5});
    // The first file has all values, and its capture date and model are used. The second lacks
    // them, so the creation date and the name of the device take their places, while the maker
    // stays empty.
    const struct {
        CameraFile file;
        const char *date, *maker, *model, *milliseconds;
    } cases[] = {
        {{"a.jpg", {}, created, captured, "Maker", "Model", "Device", 7}, "2023-01-02 03:04:05", "Maker",
            "Model", "07"},
        {{.name = "b.jpg", .created = created, .camera = "Device"}, "2024-05-06 07:08:09", "", "Device",
            "00"},
    };
    for (const auto &[file, date, maker, model, milliseconds] : cases) {
        const VextalItemCapture item(file);
        const auto part = [&](ExifTag::Code code) { return item.exifTag(code); };
        EXPECT_EQ(item.name(), file.name);
        EXPECT_FALSE(item.isFolder());
        // The parts are joined into one text so that a single comparison covers the whole date.
        // The seconds have a method of their own and aren't read through exifTag.
        EXPECT_EQ(part(ExifTag::Year) + '-' + part(ExifTag::Month) + '-' + part(ExifTag::Day) + ' '
                + part(ExifTag::Hour) + ':' + part(ExifTag::Minute) + ':'
                + item.EXIFCaptureDateSecondsString(),
            date);
        EXPECT_EQ(itemText(item, u"EXIFCameraMaker"), maker);
        EXPECT_EQ(itemText(item, u"EXIFCameraModel"), model);
        // The number is padded to two digits: 7 becomes 07, and a file without a value gives 00.
        EXPECT_EQ(item.EXIFCaptureDateMillisecondsString(), milliseconds);
    }
}
