/*
 * Checks three imports: a Pellimor catalog built byte by byte, a folder of existing catalogs that
 * is copied into the database, and a Canister export that is read back. The first and the last
 * compare the resulting tree and fields with the input, the second looks at the files and catalogs
 * in the target database. Input that is damaged or partly unreadable must yield what can still be
 * read, together with the outcome Trouble.
 */
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "export/lists/canisterexporter.h"
#include "importers/fileimport.h"
#include "importers/folders/folders.h"
#include "importers/foreignfile.h"
#include "importers/macdatabases.h"
#include "support/fuzz.h"

#include <QDir>

namespace {
ImportFormat formatWith(ReadForeignFile read)
{
    return {.name = Text::Name, .title = Text::Name, .read = read};
}

// A Pascal string: padded("Disk", 32) is the byte 4, the four letters and 27 zeros. The text must
// be shorter than size, as the rest is cut off while the first byte keeps the full length.
QByteArray padded(const QByteArray &text, qsizetype size)
{
    return (char(text.size()) + text).leftJustified(size, '\0', true);
}

// The fields add up to 2 + 2 + 4 + 32 + 5 * 4 = 60 bytes if creator and type have four bytes each.
// Another length would shift the records behind it.
QByteArray record(quint16 flags, quint32 parent, const QByteArray &name, quint32 kilobytes,
    const QByteArray &creator, const QByteArray &type)
{
    return ByteWriter(ByteReader::BigEndian)
        .u16(flags)
        .zeros(2)
        .u32(parent)
        .bytes(padded(name, 32))
        .u32(2'000'000'000)
        .u32(2'100'000'000)
        .u32(kilobytes)
        .bytes(creator)
        .bytes(type)
        .result();
}

QByteArray pellimorFile()
{
    constexpr quint16 folder = 1 << 15, alias = 1 << 14, invisible = 1 << 13, inArchive = 1 << 12;
    QByteArray header(2192, '\0');
    const auto put = [&](qsizetype at, const QByteArray &bytes) { header.replace(at, bytes.size(), bytes); };
    put(0, QByteArray::fromHex("00000001"));
    put(12, padded("Disk", 32));
    put(44, padded("Disk", 32));
    put(76, padded("M\x9Fll", 32));
    put(112, QByteArray::fromHex("0000100000000800773594017735943d"));
    // Four files and two folders, together the six records that follow the blank one.
    put(128, QByteArray::fromHex("00040002"));
    put(134, padded("Box 7", 256));
    put(390, QByteArray::fromHex("0003"));
    // Parents are positions counted from the blank record 0: "in it" lies in record 1, Archive,
    // and a/b in record 3, Photos. The fifth record names itself, so following its parents would
    // not end.
    return header + QByteArray(60, '\0') + record(folder, 0, "Archive", 2, "ZIP!", QByteArray(4, '\0'))
        + record(inArchive | 5, 1, "in it", 5'000'000, "ttxt", "TEXT")
        + record(folder, 0, "Photos", 1, QByteArray(4, '\0'), QByteArray(4, '\0'))
        + record(alias, 3, "a/b", 1, "8BIM", "JPEG") + record(0, 5, "its own folder", 1, "8BIM", "JPEG")
        + record(invisible, 0, "hidden", 0, "8BIM", "JPEG");
}
}

TEST(PellimorCatalog, HasItsFoldersArchivesAndTexts)
{
    ForeignFile file("Disk", pellimorFile());
    EXPECT_EQ(file.read(readPellimorCatalog).kind, ImportOutcome::Trouble); // one record is its own parent
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &disk = file.catalogs[0];
    // A folder has the sum of its contents: Archive gets 5'000'000 * 1024 = 5120000000, more than
    // 32 bits hold, and not its own 2 kilobytes. The record that is its own parent is missing.
    EXPECT_EQ(disk.tree(),
        QStringList({"Archive/ 5120000000", "Archive/in it 5120000000", "Photos/ 1024", "Photos/a/b 1024",
            "hidden 0"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Müll");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Box 7");
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 4096u * 1024);
    EXPECT_EQ(disk.catalog.block.mFreeSpaceOnVolume, 2048u * 1024);
    // Both dates in the header leave 21 when divided by 60, but the catalog's must be a whole
    // minute.
    EXPECT_EQ(disk.catalog.block.mVolumeCreated % 60, 0u);
    EXPECT_EQ(disk.catalog.block.mTheLabel, 3);
    const ItemRecord packed = disk.record("Archive/in it");
    EXPECT_EQ(packed.flags, ItemFlag::Archive | 4u | 5u << ItemFlag::LabelShift);
    EXPECT_EQ(packed.type, fileCode("TEXT"));
    EXPECT_EQ(packed.created, convMacTime2TamblorTime(2'000'000'000));
    EXPECT_EQ(disk.record("Photos/a/b").flags, ItemFlag::Alias);
    EXPECT_EQ(disk.record("hidden").flags, ItemFlag::Invisible);

    // Of the 420 bytes behind the header 220 remain: the blank record, two whole ones and 40 bytes
    // of the third, hence two items.
    file.write(pellimorFile().chopped(200)); // cut off within a record
    EXPECT_EQ(file.read(readPellimorCatalog).kind, ImportOutcome::Trouble);
    EXPECT_EQ(file.catalogs.at(0).tree().size(), 2);
    file.write(MacBytes(pellimorFile().first(2192 + 60)).u32(128, 0)); // an empty disk
    EXPECT_EQ(file.read(readPellimorCatalog).kind, ImportOutcome::Imported);
    EXPECT_EQ(file.catalogs.size(), 1u);
    file.write("some text");
    EXPECT_EQ(file.read(readPellimorCatalog).kind, ImportOutcome::OtherFormat);
}

TEST(PellimorCatalog, SurvivesAnyBytes)
{
    ForeignFile file("Disk");
    const QByteArray sound = pellimorFile();
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        file.write(fuzzer.damaged(sound).toByteArray());
        // The outcome does not matter here. The test passes when read() returns without a crash.
        file.read(readPellimorCatalog);
    }
}

TEST(PellimorDatabase, IsImportedWithItsFoldersAndReplacesNothing)
{
    Workbench bench;
    const CatalogRef disk = bench.catalog();
    bench.write("photo.jpg");
    const CatalogRef other = bench.catalog();
    const QTemporaryDir old;
    // The %1 belongs to the folder's name and must survive: a path used as a format for
    // QString::arg() would lose it.
    const QString shelf = old.filePath("Shelf/Box %1");
    QDir().mkpath(shelf);
    ASSERT_TRUE(QFile::copy(disk->path(), shelf + "/One.tavrolind7"));
    ASSERT_TRUE(QFile::copy(disk->path(), old.filePath("Top.tavrolind7")));
    ASSERT_TRUE(QFile::copy(disk->path(), old.filePath("Plain")));
    // Following this link would draw the whole file system into the import.
    ASSERT_TRUE(QFile::link("/", old.filePath("Root")));
    QDir().mkpath(old.filePath("Shared.Database.Information"));
    for (const QString &other : {old.filePath("Shared.Database.Information/Keywords"), shelf + "/folder.png"})
        ASSERT_EQ(feSaveFile(other, "no catalog"), 0);
    const ImportFormat format = formatWith(copyPellimorDatabase);
    const QString target = bench.database.path();
    const auto import = [&](const QString &folder, quint32 targetFolder = 0) {
        QString message;
        EXPECT_TRUE(importFileAs(format, {folder, targetFolder}, &message));
    };
    constexpr quint32 deletedMeanwhile = 99;
    import(old.path(), deletedMeanwhile);
    EXPECT_TRUE(bench.alerts.isEmpty());
    const CatalogRef copy = CatalogList::singleton().findByPath(target + "/Shelf/Box %1/One.tavrolind7");
    ASSERT_TRUE(copy);
    EXPECT_NE(copy->block().mCatFolderID, 0u);
    EXPECT_FALSE(QFileInfo::exists(target + "/Root"));
    EXPECT_TRUE(QFileInfo::exists(target + "/Shelf/Box %1/folder.png"));

    const auto catalogs = CatalogList::singleton().all().size();
    for (const QString &changed : {shelf + "/One.tavrolind7", old.filePath("Plain")}) {
        QFile::remove(changed);
        ASSERT_TRUE(QFile::copy(other->path(), changed));
    }
    // The first round adds the two changed catalogs under the names One 1 and Plain 1. The second
    // finds them there already and must add nothing, so the count is the same.
    for (int again = 0; again < 2; ++again) {
        import(old.path());
        EXPECT_EQ(CatalogList::singleton().all().size(), catalogs + 2);
        EXPECT_TRUE(QFileInfo::exists(target + "/Shelf/Box %1/One 1.tavrolind7"));
        EXPECT_TRUE(QFileInfo::exists(target + "/Plain 1"));
    }
    // Its ending promises a catalog, so it is reported, unlike folder.png, which is copied without
    // an alert.
    ASSERT_EQ(feSaveFile(shelf + "/Broken.tavrolind7", "no catalog"), 0);
    import(old.path());
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains("Broken.tavrolind7"));
    import(QFileInfo(target).path());
    // The folder just imported contains the target database itself, which brings the second alert.
    EXPECT_EQ(bench.alerts.size(), 2);
}

TEST(Canister, AnExportCanBeImportedAgain)
{
    Workbench bench;
    bench.write("Photos/2024/a:b.jpg");
    bench.write("Photos/.hidden/x.jpg");
    bench.write("notes.txt");
    bench.setModified("notes.txt", 1'000'000'000);
    const quint32 id = bench.catalog()->id();
    // A slash cannot be in a file name, so the folder of this catalog is called Jan:Feb. In the
    // same way, the colon in a:b.jpg comes back as a slash.
    ASSERT_EQ(dbSetCatalogName(id, "Jan/Feb"), 0);
    const CatalogRef disk = CatalogList::singleton().find(id);
    const QTemporaryDir folder;
    const QString base = folder.filePath("Canister/Catalogs");
    ASSERT_TRUE(QDir().mkpath(base));
    UnseenProgress progress;
    ASSERT_EQ(TavCanisterExporter(progress).exportCatalogs({disk->id()}, base), 0);

    const auto read = [&](const QString &path) {
        ListedVolumes volumes(0);
        const ImportOutcome outcome = readCanister({path}, volumes, progress);
        EXPECT_EQ(outcome.kind, volumes.isEmpty() ? ImportOutcome::OtherFormat : ImportOutcome::Imported);
        return volumes.isEmpty() ? ForeignCatalog() : ForeignCatalog{volumes.all()[0]->take()};
    };
    const QString volume = base + "/Jan:Feb";
    // Choosing a folder deep inside must give the whole volume with the same paths, as if its top
    // had been chosen.
    for (const QString &chosen : {volume, volume + "/Photos/2024"}) {
        const ForeignCatalog found = read(chosen);
        QStringList tree = found.tree();
        tree.sort();
        EXPECT_EQ(tree, QStringList({"Photos/ 0", "Photos/2024/ 0", "Photos/2024/a/b.jpg 0", "notes.txt 0"}));
        EXPECT_EQ(found.text(CatalogField::Name), disk->name());
        EXPECT_EQ(found.record("notes.txt").modified, recordAt(disk, "notes.txt").modified);
        EXPECT_EQ(found.catalog.block.mVolumeType, quint32(VolumeType::Canister));
    }
    // The folder above the volumes belongs to none of them, so it gives no volume and the outcome
    // OtherFormat.
    EXPECT_TRUE(read(base).tree().isEmpty());
}

TEST(Canister, AnUnreadableFolderDoesNotAffectTheOthers)
{
    Workbench bench;
    for (const char *file : {"a/one", "b/two", "c/three"})
        bench.write(QString("Canister/Catalogs/Disk/") + file);
    // Refuses to open b alone. It stays in the tree without its file, while a and c are read in
    // full, although c is the folder that was chosen.
    bench.beforeFolder([](const QString &inside) { return inside.endsWith("Disk/b") ? EACCES : 0; });
    UnseenProgress progress;
    ListedVolumes volumes(0);
    const ImportOutcome outcome = readCanister({bench.path("Canister/Catalogs/Disk/c")}, volumes, progress);
    EXPECT_EQ(outcome.kind, ImportOutcome::Trouble);
    QStringList tree = ForeignCatalog{volumes.all()[0]->take()}.tree();
    tree.sort();
    EXPECT_EQ(tree, QStringList({"a/ 0", "a/one 0", "b/ 0", "c/ 0", "c/three 0"}));
}
