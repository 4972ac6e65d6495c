/*
 * Checks the names that NameTemplate makes from a template, a file's metadata, its position and a
 * start number. Placeholders are filled in, characters that a file name can't have are replaced,
 * and the file's own extension is added at the end. If nothing usable remains, the file keeps its
 * name.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/captureitem.h"
#include "catalog/items/nametemplate.h"

#include <gtest/gtest.h>

TEST(NameTemplates, MakeNamesThatFilesCanHave)
{
    const QDateTime captured({2024, 5, 6}, {7, 8, 9});
    // The values look like placeholders themselves but must not be filled in again: the maker
    // becomes "AC-DC [index]". A model of only periods leaves no name.
    const CameraFile photo{
        .name = "a:[exif].tar.JPG", .captured = captured, .maker = "AC/DC\n[index]", .model = ".."};
    const CameraFile bare{.name = "notes"}, hidden{.name = ".notes"};
    const struct {
        const char *text;
        CameraFile file;
        quint32 index;
        // The start's length sets the least number of digits: "001" with index 9 gives 010. The
        // text "abc" counts as zero with three digits, so index 1 gives 001.
        const char *start, *name;
    } cases[] = {
        {"Trip_[index]", photo, 0, "001", "Trip_001.JPG"},
        {"Trip_[index]", bare, 9, "001", "Trip_010"},
        {"[index]", bare, 9, "1", "10"},
        {"[index]", bare, 2, "0100", "0102"},
        {"[index]", bare, 1, "abc", "001"},
        {"[index]", bare, 1, "٠٠٥", "006"},
        {"[index]", bare, 1, "20261231001", "20261231002"},
        {"[name] 1:2/3", photo, 0, "", "a:[exif].tar 1.2-3.JPG"},
        {"[exif-year][exif-year2]-[exif-month]-[exif-day] [exif-hour][exif-minute][exif-seconds]", photo, 0, "",
            "202424-05-06 070809.JPG"},
        {"[exif-maker]", photo, 0, "", "AC-DC [index].JPG"},
        {"[INDEX] [[name]", bare, 0, "1", "[INDEX] [notes"},
        {"[exif-model]", photo, 0, "", "a:[exif].tar.JPG"},
        {"[xmp-headline]", bare, 0, "", "notes"},
        {"", bare, 0, "", "notes"},
        {"...And [name]", bare, 0, "", "And notes"}, // otherwise, the file would be hidden
        {": [index]", photo, 0, "1", "1.JPG"},
        {"...", photo, 0, "", "a:[exif].tar.JPG"},
        {"[name] 2", hidden, 0, "", ".notes 2"},
    };
    for (const auto &[text, file, index, start, name] : cases)
        EXPECT_EQ(NameTemplate(text).newItemName(VextalItemCapture(file), index, start), name) << text;
}

TEST(NameTemplates, GiveFoldersNoExtension)
{
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"Trip.2024/a.jpg"}});
    // A file would get the part after the period back as its extension.
    EXPECT_EQ(NameTemplate("[name]").newItemName(*itemAt(disk, "Trip.2024"), 0, ""), "Trip");
}
