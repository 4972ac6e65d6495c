/*
 * Checks that loading a catalog pushes others out of memory once a limit for all of them is
 * reached. Four catalogs with about 12 MB of text each share a limit of 30 MB, so two fit at a
 * time, but not three. The one that is in use must stay, and the expected strings, with one digit
 * for each catalog, show which other one goes after each load.
 */
#include "catalog/fixtures/samplecatalog.h"

#include "catalog/storage/memorybudget.h"

#include <gtest/gtest.h>

TEST(MemoryBudget, UnloadsUnusedCatalogsToMakeRoom)
{
    constexpr int count = 4;
    constexpr quint64 megabyte = 1 << 20;
    SharedFolder shared;
    std::vector<CatalogRef> catalogs;
    for (int i = 0; i < count; ++i) {
        const QString name = QString("%1.tavrolind7").arg(i);
        const CatalogRef catalog = shared.create(name, sampleItems({{"one", 1}}), false);
        setComment(catalog, "one", QByteArray(12 * megabyte, 'c'));
        ASSERT_EQ(CatalogStorage::save(*catalog), 0);
        catalogs.push_back(shared.open(name));
        CatalogList::singleton().add(catalogs.back());
    }
    const auto loaded = [&] {
        QByteArray text;
        for (const CatalogRef &catalog : catalogs)
            text += catalog->isLoaded() ? '1' : '0';
        return text;
    };
    ItemData data;
    MemoryBudget::setLimit(30 * megabyte);
    // `use` lives until the end of the test, which is why the first digit below stays 1.
    const CatalogInUse use(catalogs[0], CatalogUse::Show);
    ASSERT_EQ(catalogs[0]->load(&data), 0);
    ASSERT_EQ(catalogs[1]->load(&data), 0);
    EXPECT_EQ(loaded(), "1100");
    EXPECT_EQ(MemoryBudget::memoryOf(*catalogs[1]), data.count() * 36 + memGetFlexCount(data.fields));

    // A third 12 MB would make 36, and catalog 0 is in use, so catalog 1 has to go.
    ASSERT_EQ(catalogs[2]->load(&data), 0);
    EXPECT_EQ(loaded(), "1010");

    // Unsaved edits are saved before they leave memory.
    ASSERT_EQ(setComment(catalogs[2], "one", QByteArray(12 * megabyte, 'd')), 0);
    ASSERT_EQ(catalogs[3]->load(&data), 0);
    EXPECT_EQ(loaded(), "1001");
    EXPECT_EQ(comment(shared.open("2.tavrolind7"), "one").first(3), "ddd");

    // A new catalog counts too, and stays in memory.
    catalogs.push_back(shared.create("new.tavrolind7", data, false));
    CatalogList::singleton().add(catalogs.back());
    lsMemoryQuotaCatalogLoaded(catalogs.back()->id());
    EXPECT_EQ(loaded(), "10001");

    lsCleanUpMemory(0);
    EXPECT_EQ(loaded(), "10000");
    CatalogList::singleton().clear();
    lsSetupMemoryQuota();
}
