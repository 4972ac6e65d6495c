#include "findcatalogs.h"

#include "catalog/contents/failedchecks.h"
#include "catalog/entries/itemreads.h"
#include "catalog/hooks/volumes.h"
#include "catalog/records/id3record.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"
#include "search/duplicates/duplicatesearch.h"
#include "support/filecontent.h"

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>
#include <gtest/gtest.h>

namespace {
class DuplicateSearchTest : public testing::Test {
protected:
    // The names in each group with the first letters of their catalogs, and bars between groups.
    std::string find(dupSearchParamBlock what)
    {
        for (const CatalogRef &catalog : CatalogList::singleton().all())
            what.catalogs.push_back(catalog->id());
        UnseenProgress progress;
        DuplicateSearch search(what);
        EXPECT_EQ(search.run(progress), Result::Ok);
        const DuplicateGroups groups = search.takeGroups();
        EXPECT_EQ(search.found(), groups.count());
        QStringList texts;
        size_t at = 0;
        for (size_t group = 0; group < groups.count(); ++group) {
            QStringList names;
            for (size_t left = groups.sizes.empty() ? 1 : groups.sizes[group]; left > 0; --left) {
                const DuplicateMember &member = groups.members[at++];
                names << CatalogList::singleton().find(member.catalog)->name().first(1)
                        + dbGetCatItemString(member.catalog, member.item, ItemString::Name);
            }
            texts << names.join(' ');
        }
        EXPECT_EQ(at, groups.members.size());
        return texts.join(" | ").toStdString();
    }

    FindCatalogs catalogs;
};

class ConnectedDisk : public Volumes {
public:
    QString mountedPath(quint32 catalog) override { return catalog == shelved ? QString() : m_disk.path(); }
    quint32 shelved = 0;
    QTemporaryDir m_disk;
};

const QDateTime dayOne = civil(2020, 1, 1), dayTwo = civil(2020, 1, 2);
}

TEST_F(DuplicateSearchTest, ComparesTheChosenValues)
{
    const QMap<quint32, QByteArray> sum = {
        {ItemField::Checksum, "0123456789abcdef"}, {ItemField::Isrc, "DE1"}};
    catalogs.add("A",
        {{"one.jpg", 5, 0, sum, dayOne, dayOne}, {"two", 5, 0, {}, dayOne, dayOne}, {"box/", 9},
            {"box/only.txt", 7}, {"README", 1}, {"box/three.mov", 3}});
    catalogs.add("B",
        {{"one.jpg", 5, 0, {}, dayOne, dayOne}, {"two", 5, 0, {}, dayTwo, dayOne}, {"box/", 9},
            {"box/ONLY.TXT", 7, 0, sum, dayOne, dayOne}, {"README.md", 1}, {"box/three.mov", 4},
            {"one.jpg ", 5}, {"box/one.jpg", 5, 0, {}, dayOne, dayOne}});
    using Key = DuplicateKey;
    const struct {
        dupSearchParamBlock what;
        std::string found;
    } cases[] = {
        {{}, "Aone.jpg Bone.jpg Bone.jpg | Atwo Btwo | Athree.mov Bthree.mov"},
        {{.sameSize = true}, "Aone.jpg Bone.jpg Bone.jpg | Atwo Btwo"},
        {{.sameSize = true, .sameCreationDate = true}, "Aone.jpg Bone.jpg Bone.jpg"},
        {{.sameModificationDate = true}, "Aone.jpg Bone.jpg Bone.jpg | Atwo Btwo | Athree.mov Bthree.mov"},
        {{.key = Key::NameNoExtension, .minSize = 1},
            "Aone.jpg Bone.jpg Bone.jpg  Bone.jpg | Atwo Btwo | AREADME BREADME.md | Athree.mov Bthree.mov"},
        {{.key = Key::Md5}, "Aone.jpg BONLY.TXT"},
        {{.key = Key::Md5, .sameSize = true}, ""},
        {{.key = Key::Isrc}, "Aone.jpg BONLY.TXT"},
        {{.fileKind = DuplicateKind::Photos}, "Aone.jpg Bone.jpg Bone.jpg"},
        {{.fileKind = DuplicateKind::Movies}, "Athree.mov Bthree.mov"},
        {{.fileKind = DuplicateKind::Media}, "Aone.jpg Bone.jpg Bone.jpg | Athree.mov Bthree.mov"},
        {{.fileKind = DuplicateKind::Audio}, ""},
        {{.minSize = 4}, "Aone.jpg Bone.jpg Bone.jpg | Atwo Btwo"},
        {{.foldersOnly = true}, "Abox Bbox"},
        {{.uniqueOnly = true}, "Aonly.txt | AREADME | BONLY.TXT | BREADME.md | Bone.jpg "},
        // A file without a value to compare has no duplicates, and is listed only if something else was
        // compared.
        {{.uniqueOnly = true, .key = Key::Md5}, ""},
        {{.uniqueOnly = true, .key = Key::Md5, .minSize = 7}, "Aonly.txt | BONLY.TXT"},
    };
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(find(cases[i].what), cases[i].found) << "case " << i;
}

TEST_F(DuplicateSearchTest, TakesArchivesForFilesEvenIfTheirContentsAreListed)
{
    constexpr quint32 archive = ItemFlag::Archive | ItemFlag::ArchiveFile;
    catalogs.add("A", {{"old.zip/", 5, archive}, {"only.zip/", 6, archive}, {"trip/", 7}});
    catalogs.add("B", {{"old.zip/", 5, archive}, {"trip/", 7}});
    EXPECT_EQ(find({}), "Aold.zip Bold.zip");
    EXPECT_EQ(find({.uniqueOnly = true}), "Aonly.zip");
    EXPECT_EQ(find({.foldersOnly = true}), "Atrip Btrip");
}

TEST_F(DuplicateSearchTest, ComparesNamesInAnyEncoding)
{
    catalogs.add("A", {{"K\u00f6ln", 1}, {"Koeln", 1}, {"\u65e5\u672c\u8a9e", 1}});
    catalogs.add("B", {{"Ko\u0308ln", 1}, {"k\u00f6ln", 1}, {"\u65e5\u672c\u8a9e", 1}});
    const CatalogRef old = catalogs.add("C", {{"K?ln", 1, 0, {}}});
    ASSERT_EQ(old->edit([](Catalog::Edit &edit) {
        edit.block.mMoreFlags &= ~quint32(CatalogFlag::Utf8);
        return memChangeFlexData(edit.data.fields, 1, ItemField::Name, 4, "K\x9aln");
    }),
        0);
    EXPECT_EQ(find({}), "AK\u00f6ln BKo\u0308ln CK\u00f6ln | A\u65e5\u672c\u8a9e B\u65e5\u672c\u8a9e");
}

TEST_F(DuplicateSearchTest, ComparesTheIdentifiersOfBroadcastWaves)
{
    const auto tags = [](const QString &comment) {
        mp3CompressedTags song;
        song.comment = comment;
        return QMap<quint32, QByteArray>{{ItemField::Id3, song.encode()}};
    };
    catalogs.add("A",
        {{"a.wav", 1, 0, tags("Take 1\nUnique-ID: X1\n")}, {"b.wav", 1, 0, tags("Unique-ID: X2\n")},
            {"c.wav", 1, 0, tags("Take 1\n")}, {"d.wav", 1, 0, tags("Unique-ID: X1\nTake 2\n")},
            {"e.wav", 1, 0, tags("Take 1\n")}});
    EXPECT_EQ(find({.key = DuplicateKey::Bext}), "Aa.wav Ad.wav");
}

// Enough files for several threads, which then split catalogs between them.
TEST_F(DuplicateSearchTest, FindsAllDuplicatesAmongManyFiles)
{
    constexpr int files = 9000, catalogsWithAll = 3;
    std::vector<FindableItem> items;
    for (int i = 0; i < files; ++i)
        items.push_back({"file " + QString::number(i), quint64(i % 3)});
    for (int i = 0; i < catalogsWithAll; ++i)
        catalogs.add("disk " + QString::number(i), items);
    catalogs.add("empty", std::vector<FindableItem>());
    catalogs.add("lonely", {{"lonely", 1}, {"file 8999", 7}});

    dupSearchParamBlock what = {.sameSize = true};
    for (const CatalogRef &catalog : CatalogList::singleton().all())
        what.catalogs.push_back(catalog->id());
    UnseenProgress progress;
    DuplicateSearch twins(what);
    ASSERT_EQ(twins.run(progress), Result::Ok);
    const DuplicateGroups groups = twins.takeGroups();
    ASSERT_EQ(groups.sizes, std::vector<quint32>(files, catalogsWithAll));
    for (size_t i = 0; i < groups.members.size(); ++i)
        ASSERT_EQ(groups.members[i].item, i / catalogsWithAll + 1);

    EXPECT_EQ(find({.uniqueOnly = true, .sameSize = true}), "llonely | lfile 8999");

    progress.cancel();
    DuplicateSearch stopped(what);
    EXPECT_EQ(stopped.run(progress), Result::Cancelled);
    EXPECT_EQ(stopped.takeGroups().count(), 0u);
}

// This must work even if the volumes aren't mounted.
TEST_F(DuplicateSearchTest, CountsAFileInSeveralCatalogsOnce)
{
    constexpr MacSeconds year = 365 * 24 * 3600;
    struct Place {
        QByteArray folder, serial = "one";
        MacSeconds formatted = 30 * year;
    };
    const auto add = [&](const QString &name, const Place &place, const std::vector<FindableItem> &items) {
        const auto put = [&](dbmemCatBlock &block, CatalogFields &fields) {
            block.mMoreFlags |= place.folder.isEmpty() ? 0 : quint32(CatalogFlag::FolderCatalog);
            block.mVolumeCreated = place.formatted;
            block.mCatalogCreated = block.mCatalogUpdated = 0;
            fields.insert(CatalogField::VolumeName, "Disk");
            fields.insert(CatalogField::FolderPath, place.folder);
            fields.insert(CatalogField::DiskId, "copied with all files");
            fields.insert(CatalogField::SerialNumber, place.serial);
            return 0;
        };
        EXPECT_EQ(catalogs.add(name, items)->editFields(put), 0);
    };
    add("Volume", {}, {{"photos/"}, {"photos/trip/"}, {"photos/trip/a"}, {"photos/b"}, {"c"}});
    add("Folder", {"photos:trip"}, {{"a"}, {"new"}});
    add("Parent", {"photos"}, {{"trip/"}, {"trip/a"}, {"b"}});
    EXPECT_EQ(find({}), "");
    EXPECT_EQ(find({.uniqueOnly = true}), "Va | Vb | Vc | Fnew");
    EXPECT_EQ(find({.foldersOnly = true}), "");

    add("Mirror", {{}, "one", 40 * year}, {{"photos/"}, {"photos/b"}});
    add("Clone", {{}, "two"}, {{"c"}});
    EXPECT_EQ(find({}), "Vb Mb | Vc Cc");

    // Only an older entry has a checksum, which no longer counts if the file has changed.
    const QMap<quint32, QByteArray> sum = {{ItemField::Checksum, "0123456789abcdef"}};
    const Place place = {"sums", "three", 50 * year};
    add("Latest", place, {{"same", 5, 0, {}, dayOne, dayOne}, {"edited", 5, 0, {}, dayOne, dayTwo}});
    add("Older", place, {{"same", 5, 0, sum, dayOne, dayOne}, {"edited", 5, 0, sum, dayOne, dayOne}});
    add("Backup", {{}, "four", 60 * year}, {{"copy", 5, 0, sum, dayOne, dayOne}});
    EXPECT_EQ(find({.key = DuplicateKey::Md5}), "Lsame Bcopy");
}

// People wipe a disk if this list is empty. A renamed folder whose old catalog remains isn't a second copy.
TEST_F(DuplicateSearchTest, FilesOfAFolderThatIsGoneAreNoCopies)
{
    Installed<ConnectedDisk> volumes;
    const auto add = [&](const QString &name, const QByteArray &folder) {
        const CatalogRef catalog = catalogs.add(name, {{"a", 5}, {"b of " + name, 5}});
        EXPECT_EQ(catalog->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
            block.mMoreFlags |= folder.isEmpty() ? 0 : quint32(CatalogFlag::FolderCatalog);
            fields.insert(CatalogField::FolderPath, folder);
            return 0;
        }),
            0);
        return catalog->id();
    };
    add("Renamed", "old name");
    add("Volume", {});
    EXPECT_EQ(find({.uniqueOnly = true, .sameSize = true}), "Va | Vb of Volume");
    EXPECT_EQ(find({}), "Ra Va");

    volumes->shelved = add("Shelf", "on the shelf");
    EXPECT_EQ(find({.uniqueOnly = true, .sameSize = true}), "Vb of Volume | Sb of Shelf");

    QDir(volumes->m_disk.path()).mkdir("new name");
    catalogs.add("Disk", {{"old name/", 0}, {"old name/c", 5}, {"new name/", 0}, {"new name/d", 5}});
    catalogs.add("New", {{"c", 5}, {"d", 5}});
    EXPECT_EQ(find({.uniqueOnly = true, .sameSize = true}), "Vb of Volume | Sb of Shelf | Nc");
}

// As in backups that share unchanged files.
TEST_F(DuplicateSearchTest, AFileWithTwoNamesHasNoCopy)
{
    Installed<ConnectedDisk> volumes;
    const QDir disk(volumes->m_disk.path());
    for (const char *folder : {"today", "yesterday"})
        disk.mkdir(folder);
    for (const char *file : {"today/linked", "today/copied", "yesterday/copied"})
        writeFile(disk.filePath(file), "text");
    std::filesystem::create_hard_link(
        disk.filePath("today/linked").toStdString(), disk.filePath("yesterday/linked").toStdString());
    const CatalogRef catalog = catalogs.add("Disk",
        {{"today/", 0}, {"today/copied", 4}, {"today/linked", 4}, {"yesterday/", 0}, {"yesterday/copied", 4},
            {"yesterday/linked", 4}});
    EXPECT_EQ(find({.uniqueOnly = true}), "Dlinked");
    EXPECT_EQ(find({}), "Dcopied Dcopied | Dlinked Dlinked");
    volumes->shelved = catalog->id();
    EXPECT_EQ(find({.uniqueOnly = true}), "") << "only the disk can tell";
}

// Their disks are in the cupboard, so only the catalogs can tell. Each file is named after its content.
TEST_F(DuplicateSearchTest, OnlyFilesThatCatalogsStillExpectAreCopies)
{
    struct Listing {
        const char *name;
        int year;
        std::vector<QString> files;
        const char *folder = "", *disk = "one", *serial = "one";
        int formatted = 1;
        QString damaged = {};
    };
    const struct {
        const char *what;
        std::vector<Listing> catalogs;
        std::string unique, twins;
    } cases[] = {
        {"renamed", {{"Old", 5, {"1.a", "2.a"}}, {"New", 6, {"1.b", "2.a"}}}, "N1.b | N2.a", ""},
        {"moved out of a cataloged folder",
            {{"Old", 5, {"1.a"}, "Slides"}, {"New", 6, {"Board/", "Board/1.a"}}}, "N1.a", ""},
        {"moved into a folder that was cataloged later",
            {{"Old", 5, {"Slides/", "Slides/1.a"}}, {"New", 6, {"1.a"}, "Board"}}, "N1.a", "O1.a N1.a"},
        {"deleted, with a copy elsewhere",
            {{"Old", 5, {"1.a"}}, {"New", 6, {"2.a"}}, {"Backup", 4, {"1.b"}, "", "two", "two"}},
            "N2.a | B1.b", ""},
        {"not in the newer catalog, which may leave out some files",
            {{"Old", 5, {"1.a"}}, {"New", 6, {"2.a"}}}, "O1.a | N2.a", ""},
        {"on a disk that was erased",
            {{"Old", 5, {"1.a"}}, {"New", 7, {"2.a"}, "", "two", "one", 6},
                {"Backup", 4, {"1.b"}, "", "three", "two"}},
            "N2.a | B1.b", ""},
        {"cloned", {{"Old", 5, {"1.a"}}, {"New", 6, {"1.a"}, "", "one", "two"}}, "", "O1.a N1.a"},
        {"copied on the same disk", {{"Old", 5, {"1.a"}}, {"New", 6, {"1.a", "1.b"}}}, "", "N1.a N1.b"},
        {"damaged", {{"Old", 5, {"1.a"}}, {"New", 6, {"1.a"}, "", "two", "two", 1, "1.a"}}, "O1.a", ""},
        {"damaged, as an older catalog knows",
            {{"Old", 5, {"1.a"}, "", "one", "one", 1, "1.a"}, {"New", 6, {"1.a"}},
                {"Backup", 4, {"1.b"}, "", "two", "two"}},
            "B1.b", ""},
        {"damaged everywhere",
            {{"Old", 5, {"1.a"}, "", "one", "one", 1, "1.a"},
                {"New", 6, {"1.a"}, "", "two", "two", 1, "1.a"}},
            "O1.a | N1.a", ""},
    };
    constexpr MacSeconds year = 365 * 24 * 3600;
    for (const auto &test : cases) {
        CatalogList::singleton().clear();
        for (const Listing &listing : test.catalogs) {
            std::vector<FindableItem> items;
            for (const QString &file : listing.files) {
                const QByteArray content = file.section('/', -1).first(file.endsWith('/') ? 0 : 1).toUtf8();
                ItemDetails details;
                ASSERT_EQ(details.setData(failedFileCheck, file == listing.damaged ? "1" : ""), 0);
                items.push_back({file, 5, ItemFlag::HasDetails,
                    {{ItemField::Checksum, content.repeated(16)}, {ItemField::Details, details.encode()}}});
            }
            const auto put = [&](dbmemCatBlock &block, CatalogFields &fields) {
                block.mMoreFlags |= *listing.folder ? quint32(CatalogFlag::FolderCatalog) : 0;
                block.mVolumeCreated = MacSeconds(listing.formatted) * year;
                block.mCatalogCreated = block.mCatalogUpdated = MacSeconds(listing.year) * year;
                fields.insert(CatalogField::VolumeName, "Disk");
                fields.insert(CatalogField::FolderPath, listing.folder);
                fields.insert(CatalogField::DiskId, listing.disk);
                fields.insert(CatalogField::SerialNumber, listing.serial);
                return 0;
            };
            const QString name = listing.name + (" of " + QString(test.what));
            EXPECT_EQ(catalogs.add(name, items)->editFields(put), 0);
        }
        EXPECT_EQ(find({.uniqueOnly = true, .key = DuplicateKey::Md5}), test.unique) << test.what;
        EXPECT_EQ(find({.key = DuplicateKey::Md5}), test.twins) << test.what;
    }
}
