#include "findcatalogs.h"

#include "catalog/changes/removeditems.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/containers.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "search/duplicates/duplicateitems.h"
#include "search/findduplicates.h"
#include "support/alertanswers.h"

#include <QCoreApplication>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

namespace {
class DuplicateItemsTest : public testing::Test {
protected:
    DuplicateItemsTest()
    {
        for (const auto &name : {Notify::DuplicatesStart, Notify::DuplicatesDone, Notify::DuplicatesChanged})
            Notifications::center().observe(name, &m_observer, [this, name] { heard << name.text; });
    }

    void find(dupSearchParamBlock what = {})
    {
        what.catalogs = {disk->itemID(), tape->itemID()};
        findDuplicatesSearch(what);
    }
    // Each group, with its duplicates in parentheses.
    static std::string shown()
    {
        QStringList groups;
        for (const ItemRef &head : DuplicateItems::singleton().root()->subNodes()) {
            const QStringList twins = namesOf(head->subNodes());
            EXPECT_EQ(head->canExpand(), !twins.isEmpty());
            EXPECT_EQ(isContainer(*head), head->isFolder() && !twins.isEmpty()); // a file contains nothing
            groups << head->name() + (twins.isEmpty() ? QString() : '(' + twins.join(' ') + ')');
        }
        return groups.join(' ').toStdString();
    }
    void remove(const ItemRef &catalog, const QString &path)
    {
        heard.clear();
        ASSERT_EQ(itemAt(catalog, path)->pleaseDelete(), 0);
    }
    bool hearsChange()
    {
        return QTest::qWaitFor([&] { return heard.contains(Notify::DuplicatesChanged.text); }, 30'000);
    }

    static void update(const ItemRef &catalog)
    {
        const auto renew = [](dbmemCatBlock &, CatalogFields &fields) {
            UpdateMark::renew(fields);
            return 0;
        };
        ASSERT_EQ(CatalogList::singleton().find(catalog->itemID())->editFields(renew), 0);
        Notifications::center().post(Notify::CatalogUpdated, catalog->token());
    }

    FindCatalogs engines;
    SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a"}, {"b"}, {"box/c"}, {"only"}});
    const ItemRef tape = library.add("Tape", {{"a"}, {"b"}, {"c"}, {"copy/a"}, {"copy/b"}});
    QStringList heard;

private:
    QObject m_observer;
};
}

TEST_F(DuplicateItemsTest, AreGroupsThatFollowTheDatabase)
{
    find();
    EXPECT_EQ(heard, (QStringList{Notify::DuplicatesStart.text, Notify::DuplicatesDone.text}));
    EXPECT_EQ(shown(), "a(a a) b(b b) c(c)");
    const ItemRef root = DuplicateItems::singleton().root();
    EXPECT_EQ(root->name(), "Duplicates");

    const quint32 first = itemAt(tape, "a")->itemSubID();
    const RemovedItems removed(tape->itemID(), {first});
    remove(tape, "a");
    EXPECT_EQ(shown(), "a(a) b(b b) c(c)");
    RemovedItems::Restored restored;
    ASSERT_EQ(removed.bringBack(&restored), 0);
    ASSERT_NE(removed.saveRestored(restored).first()->itemSubID(), first);
    EXPECT_TRUE(hearsChange());
    EXPECT_EQ(shown(), "a(a a) b(b b) c(c)");
    remove(tape, "a");
    remove(tape, "copy"); // there is no notification about the folder's contents
    EXPECT_TRUE(hearsChange());
    EXPECT_EQ(shown(), "a b(b) c(c)");
    remove(disk, "b"); // a group disappears with its first item
    EXPECT_EQ(shown(), "a c(c)");

    find({.uniqueOnly = true});
    EXPECT_EQ(shown(), "a only b");
    EXPECT_EQ(root->name(), "Unique files");
}

TEST_F(DuplicateItemsTest, AreForgottenWhenACatalogIsUpdatedThatTheyDependOn)
{
    const ItemRef other = library.add("Other", {{"x"}});
    for (const bool uniqueOnly : {false, true}) {
        findDuplicatesSearch(
            {.catalogs = {disk->itemID(), tape->itemID(), other->itemID()}, .uniqueOnly = uniqueOnly});
        const std::string all = shown();
        update(other);
        EXPECT_EQ(shown(), uniqueOnly ? "" : all);
        heard.clear();
        update(tape);
        EXPECT_EQ(shown(), "");
        EXPECT_EQ(hearsChange(), !uniqueOnly);
    }
}

TEST_F(DuplicateItemsTest, NothingIsListedFromCatalogsUpdatedDuringTheSearch)
{
    const dupSearchParamBlock what = {.catalogs = {disk->itemID(), tape->itemID()}};
    DuplicateItems &items = DuplicateItems::singleton();
    for (const bool isUpdated : {false, true}) {
        items.duplicateItemsPrepare(what);
        UnseenProgress progress;
        DuplicateSearch search(what);
        ASSERT_EQ(search.run(progress), 0);
        if (isUpdated)
            update(tape);
        EXPECT_EQ(items.duplicateItemsDone(search.takeGroups(), what), !isUpdated);
        EXPECT_EQ(shown(), isUpdated ? "" : "a(a a) b(b b) c(c)");
    }
}

TEST_F(DuplicateItemsTest, AnUpdateStopsTheSearchWithAMessage)
{
    QString message;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        message = alert.message;
        return AlertAnswer::FirstButton;
    });
    const CatalogRef catalog = CatalogList::singleton().find(tape->itemID());
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    ASSERT_GT(CatalogStorage::unload(*catalog), 0u);
    std::optional lock = CatalogStorage::lockFile(*catalog); // makes the search wait for the items
    QTimer::singleShot(0, qApp, [&] {
        Notifications::center().post(Notify::CatalogUpdated, tape->token());
        lock.reset();
    });
    find();
    EXPECT_FALSE(lock);
    EXPECT_EQ(shown(), "");
    EXPECT_EQ(message, "The search for duplicates ended early.");
}

TEST_F(DuplicateItemsTest, ASearchWaitsForAnotherThatIsJustEnding)
{
    {
        const FindClaim other;
        find();
        EXPECT_TRUE(heard.isEmpty());
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.contains(Notify::DuplicatesDone.text); }, 30'000));
    EXPECT_EQ(shown(), "a(a a) b(b b) c(c)");
}

TEST_F(DuplicateItemsTest, PeopleAreToldIfChecksumsAreMissing)
{
    QString information;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        information = alert.information;
        return AlertAnswer::FirstButton;
    });
    find({.key = DuplicateKey::Isrc});
    EXPECT_EQ(information, "");
    find({.key = DuplicateKey::Md5});
    EXPECT_TRUE(information.startsWith("No checksums are stored")) << information.toStdString();

    storeField(itemAt(disk, "a"), ItemField::Checksum, "0123456789abcdef");
    information.clear();
    find({.key = DuplicateKey::Md5});
    EXPECT_EQ(information, "");
    find({.uniqueOnly = true, .key = DuplicateKey::Md5}); // could make people think that they have no backup
    EXPECT_TRUE(information.contains("they may have copies")) << information.toStdString();
}
