// Clearing copies away on a volume that is really catalogued, by several catalogues that overlap.
#include "cataloging/workbench/workbench.h"

#include "catalog/fixtures/samplecatalog.h"
#include "catalog/library/catalogadding.h"
#include "cataloging/modelservices.h"
#include "helper/archives/fixtures/samplearchives.h"
#include "inspector/commands/vextaldelegate.h"
#include "search/duplicates/duplicateitems.h"
#include "search/findduplicates.h"

#include <QDir>
#include <QDirIterator>
#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
class LastCopies : public testing::Test {
protected:
    LastCopies()
    {
        for (const char *file : {"box/a", "box/copies/a", "tin/a"})
            bench.write(file, "the same");
        alerts.button = "Move to Trash";
    }

    // By path, with the first letter of the catalogue.
    void find(const std::vector<CatalogRef> &catalogs, bool sameSize = true)
    {
        dupSearchParamBlock what = {.sameSize = sameSize};
        for (const CatalogRef &catalog : catalogs)
            what.catalogs.push_back(catalog->id());
        findDuplicatesSearch(what);
    }
    static ItemList heads() { return DuplicateItems::singleton().root()->subNodes(); }
    static ItemList twins()
    {
        ItemList all;
        for (const ItemRef &head : heads())
            all += head->subNodes();
        return all;
    }
    static ItemList ofCatalog(const CatalogRef &catalog)
    {
        ItemList all = heads() + twins();
        all.removeIf([&](const ItemRef &item) { return item->itemID() != catalog->id(); });
        return all;
    }
    void trash(const ItemList &items) { VXVextalDelegate::sharedDelegate().deleteItems(items, true); }
    QStringList onDisk() const
    {
        QStringList paths;
        for (QDirIterator file(bench.path(), QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
            paths << QDir(bench.path()).relativeFilePath(file.next());
        paths.sort();
        return paths;
    }

    Workbench bench;
    const ModelServices services;
    AnsweredAlerts alerts;
};
}

TEST_F(LastCopies, OneFileOfEachGroupStaysHoweverManyCataloguesListIt)
{
    const CatalogRef box = bench.catalog(bench.request("box")), all = bench.catalog(),
                     copies = bench.catalog(bench.request("box/copies"));
    find({box, all, copies});
    ASSERT_EQ(heads().size(), 1);
    ASSERT_EQ(twins().size(), 5);
    trash(twins());
    EXPECT_EQ(onDisk().size(), 1);
    EXPECT_THAT(alerts.shown.value(0).information.toStdString(), HasSubstr("2 duplicates stay"));
    trash(twins());
    find({box, all, copies});
    trash(twins());
    EXPECT_EQ(onDisk().size(), 1);
}

TEST_F(LastCopies, FilesStayWhenTheOthersOfTheirGroupAreNotThereAsCatalogued)
{
    const CatalogRef box = bench.catalog(bench.request("box")), tin = bench.catalog(bench.request("tin"));
    bench.write("box/b", "1");
    find({box, tin});
    QFile::remove(bench.path("box/a"));
    bench.write("box/copies/a", "changed since");
    trash({heads()[0]->subNodes().last()});
    EXPECT_THAT(onDisk(), Contains("tin/a"));
    trash(twins()); // also the one that is no copy any more
    EXPECT_THAT(onDisk(), ElementsAre("box/b", "box/copies/a", "tin/a"));
}

// As on a stick that has no upper and lower case, which was catalogued before and after a name was changed.
TEST_F(LastCopies, StayWhenTheirTwinIsTheSameFileUnderAnotherName)
{
    struct OneFile : platform::FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            const int answer = FileLayer::look(folder, path, flags, wanted, found);
            if (answer == 0 && S_ISREG(found->stx_mode))
                found->stx_ino = 1;
            return answer;
        }
    };
    const CatalogRef box = bench.catalog(bench.request("box")), tin = bench.catalog(bench.request("tin"));
    find({box, tin});
    OneFile disk;
    platform::setFileLayer(&disk);
    trash(twins());
    platform::setFileLayer(nullptr);
    EXPECT_EQ(onDisk().size(), 3);
}

TEST_F(LastCopies, StayInACloudStoreToo)
{
    const CatalogRef box = bench.catalog(bench.request("box"));
    NewCatalog stored;
    stored.data = sampleItems({{"a", 8}});
    stored.fields = {{CatalogField::Name, "Bucket"}, {CatalogField::BackblazeId, "bucket"}};
    stored.block.mNumberOfFiles = 1;
    quint32 id = 0;
    ASSERT_EQ(lsAddNewCatalog(std::move(stored), &id), 0);
    const CatalogRef bucket = CatalogList::singleton().find(id);
    find({box, bucket});
    trash(ofCatalog(bucket));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(), HasSubstr("?"));

    QFile::remove(bench.path("box/a"));
    QFile::remove(bench.path("box/copies/a"));
    trash(ofCatalog(bucket));
    ASSERT_EQ(alerts.shown.size(), 2);
    EXPECT_THAT(alerts.shown[1].message.toStdString(), HasSubstr("stay in the cloud store"));
}

// By way of the other catalogue, the files of all rows that are left would go.
TEST_F(LastCopies, ChoosingAllOfOneCatalogueLeavesTheFilesOfTheOther)
{
    const CatalogRef all = bench.catalog(), box = bench.catalog(bench.request("box"));
    find({all, box});
    trash(ofCatalog(box));
    EXPECT_EQ(onDisk().size(), 3);
    trash(heads() + twins()); // a whole group goes when people choose it
    EXPECT_EQ(onDisk().size(), 0);
}

TEST_F(LastCopies, FoldersThatHoldTheOnlyOtherCopyStay)
{
    bench.write("a/a/file", "1");
    const CatalogRef all = bench.catalog();
    dupSearchParamBlock what = {.catalogs = {all->id()}, .foldersOnly = true};
    findDuplicatesSearch(what);
    ASSERT_EQ(heads().size(), 1);
    trash(heads()); // the outer one, and with it the other
    EXPECT_THAT(onDisk(), Contains("a/a/file"));
    trash(twins());
    EXPECT_FALSE(onDisk().contains("a/a/file"));
}

TEST_F(LastCopies, FilesStayWhenTheirCopyGoesWhilePeopleAreAsked)
{
    find({bench.catalog(bench.request("box"))});
    alerts.meanwhile = [&] { QFile::remove(bench.path("box/a")); };
    trash(twins());
    EXPECT_THAT(onDisk(), Contains("box/copies/a"));
}

TEST_F(LastCopies, AnEmptiedFolderIsNoCopy)
{
    for (const char *file : {"one/trip/photo", "two/trip/photo"})
        bench.write(file, "12345");
    const CatalogRef all = bench.catalog();
    dupSearchParamBlock what = {.catalogs = {all->id()}, .foldersOnly = true};
    findDuplicatesSearch(what);
    ASSERT_EQ(twins().size(), 1);
    QFile::remove(bench.path("one/trip/photo"));
    trash(twins());
    EXPECT_THAT(onDisk(), Contains("two/trip/photo"));
}

TEST_F(LastCopies, WhatLiesInTheTrashIsNoCopy)
{
    bench.write(".Trash-7/files/b", "thrown away");
    bench.write("tin/b", "thrown away");
    catSettingsBlock request = bench.request();
    request.ignoreInvisibles = false;
    find({bench.catalog(request)});
    ItemList ofTin = heads() + twins();
    ofTin.removeIf([](const ItemRef &item) { return !item->currentPath(false).endsWith("tin/b"); });
    ASSERT_EQ(ofTin.size(), 1);
    trash(ofTin);
    EXPECT_THAT(onDisk(), Contains("tin/b"));
}

TEST_F(LastCopies, ALinkAndItsFileBothGo)
{
    ASSERT_TRUE(QFile::link(bench.path("tin/a"), bench.path("tin/0")));
    catSettingsBlock request = bench.request("tin");
    request.ignoreAliases = false;
    const CatalogRef tin = bench.catalog(request);
    ItemList both;
    for (quint32 id = 1; id <= pathsOf(tin).size(); ++id)
        both << VextalItem::itemWithCatItem(tin->id(), id);
    ASSERT_EQ(both.size(), 2);
    trash(both);
    EXPECT_THAT(onDisk(), ElementsAre("box/a", "box/copies/a"));
}

TEST_F(LastCopies, AnArchiveKeepsWhatPeopleRemoveFromItsCatalog)
{
    const QByteArray bag = zipOf({{"b", "12"}, {"c", "123"}});
    bench.write("all/bag.zip", bag);
    bench.write("all/a/b", "12"); // the archive's is its twin
    bench.write("all/d/c", "123"); // the twin of the archive's
    catSettingsBlock request = bench.request("all");
    request.zipArchives = true;
    find({bench.catalog(request)}, true);
    ASSERT_EQ(heads().size(), 2);
    ASSERT_EQ(twins().size(), 2);
    ItemList chosen = heads() + twins();
    chosen.removeIf([](const ItemRef &item) {
        return item->currentPath(false).endsWith("a/b")
            || (item->name() == "c" && item->fileIsInsideArchive());
    });
    ASSERT_EQ(chosen.size(), 2);
    bench.write("all/bag.zip", zipOf({{"b", "12"}}));
    trash(chosen);
    EXPECT_THAT(onDisk(), Contains("all/d/c")) << "the archive is another one now";
    bench.write("all/bag.zip", bag);
    trash(chosen);
    EXPECT_THAT(onDisk(), Contains("all/a/b"));
    EXPECT_FALSE(onDisk().contains("all/d/c"));
    EXPECT_THAT(onDisk(), Contains("all/bag.zip"));
}
