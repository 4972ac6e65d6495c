/*
 * Checks that the database readers cope with deep nesting, cut-off data and random damage. A table
 * pairs each reader with a function that builds its format with a given number of nested folders
 * and one file in the innermost. The tests run through this table, and read() reduces a result to
 * its outcome and the number of items in all catalogs, so the same limits can be applied to all
 * formats.
 */
#include "importers/macdatabases.h"

#include "importers/binary/binary.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

namespace {
struct Database {
    const char *name;
    ReadDatabase read;
    QByteArray (*withFolders)(int depth); // nested folders with a file in the last one
};

// Serves formats in which a folder precedes its contents and tells their number. Each folder given
// here has a count of 1, so the next record lies inside it.
QByteArray nested(int depth, const QByteArray &folder, const QByteArray &file)
{
    return folder.repeated(depth) + file;
}

// Folder i + 1 has folder i as its parent, and 0 stands for the top level.
QByteArray nestedRecall(int depth)
{
    QByteArray items;
    for (int i = 0; i < depth; ++i)
        items += recalledFolder("f", quint32(i + 1), quint32(i));
    return diskRecall(
        {recalledDisk("Disk", "Disk", quint32(depth + 1), items + recalledFile("a", quint32(depth)))});
}

QByteArray nestedRuns(int depth)
{
    QByteArray file = catFinderHeader("Disk");
    for (int i = 0; i < depth; ++i) {
        // A folder stores the offset of its contents, which here start right after its own record.
        // The record is built once with 0 to learn its length, as the offset takes four bytes
        // whatever its value. The first one, at 46, is 25 bytes long and so points to 71.
        const auto folder = [&](quint32 place) {
            return catFinderRecord(quint32(i), "f", 1, catFinderTag(6, place) + catFinderTag(8, 1));
        };
        file += folder(quint32(file.size() + folder(0).size()));
    }
    return file + catFinderRecord(quint32(depth), "a", 0, catFinderTag(8, 1));
}

QByteArray nestedChains(int depth)
{
    QByteArray file = wizardHeader("Disk", wizardPlace(0));
    for (int i = 0; i < depth; ++i)
        file += wizardEntry(2, "f", 0, wizardPlace(quint32(i + 1)));
    return file + wizardEntry(1, "a", 0, 0, 1);
}

QByteArray nestedObjects(int depth)
{
    NeometricTrees trees(1);
    // One folder more than the depth, because the outermost is the root of the tree and not an
    // item.
    for (int i = 0; i <= depth; ++i)
        trees.beginFolder("f", 1);
    trees.file("a", 1);
    for (int i = 0; i <= depth; ++i)
        trees.endFolder();
    return trees.result({"Disk"}, {"/Volumes/Disk"}, {""});
}

const Database databases[] = {
    {"DiskTracker 1", readDiskTracker1,
        [](int depth) {
            return diskTracker1({{"Disk", "", "", 1, nested(depth, folderOf1("f", 1), fileOf1("a", 1))}});
        }},
    {"DiskTracker 2", readDiskTracker2,
        [](int depth) {
            const QByteArray folder = entryOf2("f", 1, 0x8000, moreData({{1, "comment"}}), 1);
            return diskTracker2({diskOf2("Disk", "", 1, nested(depth, folder, entryOf2("a", 1)))});
        }},
    {"CatFinder", readCatFinder, nestedRuns},
    {"Disk Recall", readDiskRecall, nestedRecall},
    {"Catalogue", readCatalogue,
        [](int depth) {
            return catalogueHeader("Disk") + nested(depth, catalogueFolder("f", 1), catalogueFile("a", 1));
        }},
    {"Disk Wizard", readDiskWizard, nestedChains},
    {"Neometric", readNeometricCatalog, nestedObjects},
};

struct Read {
    ImportOutcome::Kind kind;
    quint64 items = 0;
};

Read read(const Database &database, QByteArrayView bytes)
{
    ListedVolumes volumes(0);
    UnseenProgress progress;
    Read result{database.read(bytes, {}, volumes, progress).kind};
    for (const auto &catalog : volumes.all())
        result.items += catalog->take().data.count();
    return result;
}
}

TEST(MacDatabases, FoldersCanBeNestedToAnyDepth)
{
    constexpr int depth = 100'000;
    for (const Database &database : databases) {
        const Read whole = read(database, database.withFolders(depth));
        EXPECT_EQ(whole.kind, ImportOutcome::Imported) << database.name;
        EXPECT_EQ(whole.items, quint64(depth) + 1) << database.name;
    }
}

TEST(MacDatabases, TruncationIsAlwaysNoticed)
{
    constexpr int depth = 4;
    for (const Database &database : databases) {
        const QByteArray whole = database.withFolders(depth);
        for (qsizetype length = 0; length < whole.lastIndexOf('a'); ++length) {
            // A copy ends at the cut, while a view would still have the rest of the data behind
            // it.
            const QByteArray cut(whole.constData(), length);
            const Read part = read(database, cut);
            EXPECT_LE(part.items, quint64(depth)) << database.name << " at " << length;
            // A partial result is fine as long as the reader reports trouble. Losing items
            // silently is not.
            const bool isTold = part.items == 0 || part.kind == ImportOutcome::Trouble;
            EXPECT_TRUE(isTold) << database.name << " at " << length;
        }
    }
}

TEST(MacDatabases, DamagedOnesDoNotGrowWithoutLimit)
{
    constexpr int depth = 12;
    std::vector<QByteArray> sound;
    // Keeps the order of the table, since one index selects both the bytes and their reader.
    for (const Database &database : databases)
        sound.push_back(database.withFolders(depth));
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const quint32 which = fuzzer.upTo(quint32(sound.size()));
        const QByteArrayView bytes = fuzzer.damaged(sound[which]);
        // Damaged counts and links may claim far more, but an item must cost at least one byte of
        // input.
        EXPECT_LE(read(databases[which], bytes).items, quint64(bytes.size())) << databases[which].name;
    }
}
