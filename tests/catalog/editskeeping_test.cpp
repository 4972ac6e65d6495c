#include "catalog/contents/itemvalues.h"
#include "catalog/fixtures/testdatabase.h"
#include "unreliabledisk.h"

#include <QTest>
#include <filesystem>
#include <gtest/gtest.h>

namespace {
// Somebody comments on a file and gives it a label, the database goes away, and the program quits.
class EditsKeeping : public testing::Test {
protected:
    static constexpr int label = 4;

    void SetUp() override
    {
        test.make("one.tavrolind7");
        test.open();
        const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
        ASSERT_EQ(setComment(catalog, "readme.txt", "mine"), 0);
        ASSERT_EQ(setLabel(catalog, "readme.txt", label), 0);
        rename("", "../renamed");
        ASSERT_TRUE(test.database->mayQuit());
        test.database.reset();
    }
    void rename(const QString &from, const QString &to) const
    {
        std::filesystem::rename(test.path(from).toStdString(), test.path(to).toStdString());
    }
    // Opens the catalog as on another computer.
    CatalogRef openedElsewhere(const QString &database) const
    {
        const QString path = test.path(database + "/one.tavrolind7");
        CatalogRef catalog;
        EXPECT_EQ(CatalogStorage::open(path, 0, &catalog), 0);
        catalog->setPlace(0, "one.tavrolind7", path);
        return catalog;
    }
    bool hasLabel(const QString &database) const
    {
        const CatalogRef catalog = openedElsewhere(database);
        ItemData data;
        return catalog->load(&data) == 0 && labelOf(*data.recordAt(0)) == label;
    }

    TestDatabase test;
};
}

TEST_F(EditsKeeping, LeavesNewerTextsOfOthersAlone)
{
    rename("../renamed", "");
    const CatalogRef theirs = openedElsewhere("");
    ASSERT_EQ(setComment(theirs, "readme.txt", "theirs"), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    test.open();
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel(""); }, 30'000));
    EXPECT_EQ(comment(openedElsewhere(""), "readme.txt"), "theirs");
}

TEST_F(EditsKeeping, FindsARenamedDatabaseButIgnoresItsCopies)
{
    using std::filesystem::copy_options;
    std::filesystem::copy(
        test.path("../renamed").toStdString(), test.path("../copy").toStdString(), copy_options::recursive);
    test.open("../copy");
    constexpr int longEnough = 300; // milliseconds
    EXPECT_FALSE(QTest::qWaitFor([&] { return hasLabel("../copy"); }, longEnough));
    test.open("../renamed");
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel("../renamed"); }, 30'000));
    EXPECT_EQ(comment(openedElsewhere("../renamed"), "readme.txt"), "mine");
}

// The server can hang in the middle of a save. Whoever reads the catalog next may finish that save.
TEST(KeptChanges, AreNewerThanTheLastSaveWhereverThatEnded)
{
    bool isSaved = false;
    for (int calls = 0; !isSaved; ++calls) {
        SCOPED_TRACE(calls);
        TestDatabase test;
        test.make("one.tavrolind7");
        test.open();
        const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
        ASSERT_EQ(setComment(catalog, "readme.txt", "first"), 0);
        {
            UnreliableDisk disk(test.path());
            disk.failAfter(calls, UnreliableDisk::Failure::PowerCut);
            isSaved = CatalogStorage::save(*catalog) == 0;
        }
        ASSERT_EQ(setComment(catalog, "readme.txt", "second"), 0);
        ASSERT_TRUE(CatalogStorage::keepEdits(*catalog));
        test.open();
        const CatalogRef found = CatalogList::singleton().find(test.id("one.tavrolind7"));
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return comment(found, "readme.txt") == "second" && !found->needsSave(); }, 30'000));
    }
}
