/*
 * Stores hits in the list of found items, by searching or directly with fdNewFound, and reads them
 * back as the children of a found set. The tests then rename, delete, restore or update the
 * original items and check that the hits follow. Many of these changes reach the list through
 * notifications, some of them only later, so the fixture records what it hears and hears() waits
 * for it. The list is shared by the whole process, which is why findNames empties it first.
 */
#include "findcatalogs.h"

#include "catalog/changes/removeditems.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "search/found/foundlist.h"

#include <QTest>
#include <gtest/gtest.h>

class FoundItems : public testing::Test {
protected:
    FoundItems()
    {
        // Each observer copies its name, since the loop variable is gone by the time a
        // notification arrives.
        for (const NotificationName &name : std::initializer_list<NotificationName>{
                 Notify::NewFounds, Notify::ClearedFounds, Notify::BulkChangeDone})
            Notifications::center().observe({name}, &m_observer, [this, name] { heard << name.text; });
    }

    static void findNames(const QString &text)
    {
        dbFoundItemsDeleteAll();
        find(queryOf({textRow(FindKind::Name, FindText::Contains, text)}), false);
    }
    static std::string found()
    {
        // Sorted by character, so capitals come first: "Extra a1 a2 a3".
        QStringList names = namesOf(VextalItem::itemWithFoundSet(0)->subNodes());
        names.sort();
        return names.join(' ').toStdString();
    }
    void add(const QString &path, float similarity = 0) const
    {
        ASSERT_EQ(fdNewFound(disk->itemID(), itemAt(disk, path)->itemSubID(), similarity), 0);
    }
    bool hears(const NotificationName &name) const
    {
        // Runs the event loop for up to 30 seconds, so that delayed work can finish. A
        // notification heard earlier satisfies it at once, so clear `heard` before waiting for a
        // second one of the same name.
        return QTest::qWaitFor([&] { return heard.contains(name.text); }, 30'000);
    }

    FindCatalogs engines;
    SampleLibrary library;
    // Both catalogs are made from `library` while the fixture is constructed, so it must be
    // declared before them.
    const ItemRef disk = library.add("Disk", {{"a1", 10}, {"box/a2", 20}, {"box/b", 30}});
    const ItemRef other = library.add("Extra", {{"a3", 40}});
    QStringList heard;

private:
    QObject m_observer;
};

TEST_F(FoundItems, HaveTheValuesOfTheirOriginalItems)
{
    add("box/a2", 0.5);
    add("box");
    fdAddOneCatalog(disk->itemID());
    const ItemRef set = VextalItem::itemWithFoundSet(0);
    const ItemList hits = set->subNodes();
    ASSERT_EQ(namesOf(hits), QStringList({"a2", "box", "Disk"}));
    EXPECT_TRUE(hits[0]->isFoundCatalogItem() && hits[0]->sameItem(*itemAt(disk, "box/a2")));
    EXPECT_EQ(hits[0]->size(), 20u);
    EXPECT_EQ(hits[0]->fileName(), "a2");
    // The path is that of the original item, although the parent of the hit is the found set.
    EXPECT_EQ(hits[0]->itemPathInCatalog(), "/Disk/box/");
    EXPECT_EQ(hits[0]->catalogName(), "Disk");
    EXPECT_EQ(hits[0]->similarity(), 0.5f);
    EXPECT_EQ(hits[0]->parent(), set);
    // The hit of a folder is still a folder but can't be expanded, so its contents don't appear
    // below it in the set.
    EXPECT_TRUE(hits[1]->isFolder() && !hits[1]->canExpand() && !hits[1]->similarity());
    EXPECT_TRUE(hits[2]->isFoundCatalog() && hits[2]->sameItem(*disk));
    EXPECT_TRUE(VextalItem::itemWithPMRToken(hits[0]->token())->sameItem(*hits[0]));

    dbFoundItemsDeleteAll();
    // Hits that someone still holds keep their names after the list was emptied, but their tokens
    // no longer lead to a real item.
    EXPECT_EQ(hits[0]->copyWithParent({})->name(), "a2");
    EXPECT_TRUE(VextalItem::itemWithPMRToken(hits[0]->token())->realToken().isNull());
    add("a1");
    // IDs go on rising after the list is emptied, so an old token can't suddenly mean a new hit.
    EXPECT_GT(dbGetAllFoundItems().front(), hits[2]->itemSubID());
}

TEST_F(FoundItems, DuplicatesAreSkippedAndTheListIsLimited)
{
    add("a1");
    add("a1");
    fdAddOneCatalog(disk->itemID());
    fdAddOneCatalog(disk->itemID());
    add("a1");
    // Only a repetition of the hit just before is skipped. The second a1 and the second Disk are
    // dropped, but the last a1 comes after Disk and is kept.
    EXPECT_EQ(found(), "Disk a1 a1");
    EXPECT_EQ(fdNewFound(disk->itemID(), 99), Result::NotFound);

    FoundList small;
    EXPECT_TRUE(small.add({1, {}, {{4, 0}}, "a"}, 1));
    EXPECT_FALSE(small.lacksSome());
    small.clear();
    // With a limit of 2, only the first two of the three hits are stored, and the list notes that
    // some are missing. The second numbers are where the names start in "xyz": 0 is "x" and 1 is
    // "y". IDs continue after clear(): "a" had 1, so "x" gets 2 and "y" gets 3.
    EXPECT_FALSE(small.add({1, {}, {{1, 0}, {2, 1}, {3, 2}}, "xyz"}, 2));
    EXPECT_TRUE(small.lacksSome());
    EXPECT_EQ(small.count(), 2u);
    EXPECT_EQ(small.partOf(3)->name(3), "y");
}

TEST_F(FoundItems, ASetReadsOnlyNewHitsDuringASearch)
{
    const ItemRef set = VextalItem::itemWithFoundSet(0);
    dbFoundItemsSearchStarted();
    add("a1");
    add("box");
    ASSERT_TRUE(hears(Notify::NewFounds));
    set->appendNewSubNodes();
    const ItemList first = set->subNodes();
    EXPECT_FALSE(first[0]->sameItem(*first[1]));

    EXPECT_EQ(dbFoundItemsRemoveItem(first[0]->itemSubID()), 0);
    EXPECT_EQ(dbFoundItemsRemoveItem(first[0]->itemSubID()), Result::NotFound);
    // Removing a hit from the list doesn't replace this call: the set has already read its
    // children and is told separately.
    set->removeChild(*first[0]);
    add("box/b");
    dbFoundItemsSearchDone();
    set->appendNewSubNodes();
    // The second call must add nothing, because the set remembers how far it has read.
    set->appendNewSubNodes();
    EXPECT_EQ(namesOf(set->subNodes()), QStringList({"box", "b"}));
    // Appending keeps the existing objects instead of making new ones for the same hits.
    EXPECT_EQ(set->subNodes()[0], first[1]);
    EXPECT_EQ(namesOf(set->reloadSubNodes()), QStringList({"box", "b"}));
}

TEST_F(FoundItems, FollowRenamingAndDeleting)
{
    findNames("a");
    EXPECT_EQ(found(), "Extra a1 a2 a3");
    // Looks up the hit by the token of its original item, then renames through the hit. The other
    // catalog is renamed directly, and both ways must show in the found names.
    const ItemRef hit =
        VextalItem::itemWithFoundItem(0, FoundList::singleton().hitOf(itemAt(disk, "a1")->token()));
    ASSERT_EQ(hit->renameTo("new", false), 0);
    ASSERT_EQ(other->renameTo("More", false), 0);
    EXPECT_EQ(hit->name(), "new");
    EXPECT_EQ(found(), "More a2 a3 new");

    QObject view;
    QList<pmrToken> deleted;
    Notifications::center().observe(
        Notify::ItemDeleted, &view, [&](const pmrToken &item) { deleted << item; });
    ASSERT_EQ(dbDeleteCatalogItems(disk->itemID(), {hit->realToken().catItemID}), 0);
    EXPECT_TRUE(deleted.contains(hit->token()));
    EXPECT_EQ(found(), "More a2 a3");

    // Only the folder is deleted, but a2 is inside it, so its hit must disappear as well.
    ASSERT_EQ(dbDeleteCatalogItems(disk->itemID(), {itemAt(disk, "box")->itemSubID()}), 0);
    ASSERT_TRUE(hears(Notify::BulkChangeDone));
    EXPECT_EQ(found(), "More a3");

    // The folder's BulkChangeDone is still recorded and would end the next wait too early.
    heard.clear();
    CatalogList::singleton().remove(other->itemID());
    Notifications::center().post(Notify::ItemDeleted, other->token());
    ASSERT_TRUE(hears(Notify::BulkChangeDone));
    EXPECT_EQ(dbFoundItemsGetAmount(), 0u);
}

TEST_F(FoundItems, ComeBackWithTheirItemsUnlessThereWasAnotherSearch)
{
    for (const bool searchesAgain : {false, true}) {
        heard.clear();
        findNames("a");
        const std::vector<quint32> items = {
            itemAt(disk, "a1")->itemSubID(), itemAt(disk, "box")->itemSubID()};
        // Must be made before the items are deleted, since it is what brings them back.
        const RemovedItems removed(disk->itemID(), items);
        ASSERT_EQ(dbDeleteCatalogItems(disk->itemID(), items), 0);
        ASSERT_TRUE(hears(Notify::BulkChangeDone));
        EXPECT_EQ(found(), "Extra a3");
        // A new search replaces the list, so the restored items no longer belong in it, even
        // though they would match.
        if (searchesAgain)
            findNames("a");

        heard.clear();
        RemovedItems::Restored restored;
        ASSERT_EQ(removed.bringBack(&restored), 0);
        removed.saveRestored(restored);
        EXPECT_EQ(found(), searchesAgain ? "Extra a3" : "Extra a1 a2 a3");
        EXPECT_TRUE(searchesAgain || hears(Notify::BulkChangeDone)) << "windows must show them";
    }
}

TEST_F(FoundItems, AreRemovedWhenTheIDsOfTheirItemsChange)
{
    Notifications &center = Notifications::center();
    const auto giveNewIDs = [&] {
        const auto edit = [](dbmemCatBlock &block, CatalogFields &) {
            // A changed mCatalogUpdated marks the IDs in the catalog as new. The CatalogUpdated
            // posted before this leaves the hits alone, and the same notification afterwards
            // removes them.
            block.mCatalogUpdated += 3600;
            return 0;
        };
        EXPECT_EQ(CatalogList::singleton().find(disk->itemID())->editFields(edit), 0);
    };
    findNames("a2");
    center.post(Notify::CatalogUpdated, other->token());
    center.post(Notify::CatalogUpdated, disk->token()); // all IDs are the same
    EXPECT_EQ(found(), "a2");
    giveNewIDs();
    center.post(Notify::CatalogUpdated, disk->token());
    EXPECT_EQ(found(), "");
    EXPECT_EQ(heard.count(Notify::ClearedFounds.text), 1);

    // A worker still has the old version of the catalog.
    dbFoundItemsSearchStarted();
    center.post(Notify::CatalogUpdated, disk->token());
    add("a1");
    // The hit was stored before this change and no notification follows, so the end of the search
    // must notice that its ID is outdated.
    giveNewIDs();
    dbFoundItemsSearchDone();
    EXPECT_EQ(found(), "");

    // Another computer has updated it.
    findNames("a");
    giveNewIDs();
    center.post(Notify::CatalogDataChanged, disk->token());
    ASSERT_TRUE(hears(Notify::BulkChangeDone));
    // Only the hits of the changed catalog are gone. Those of the other one stay.
    EXPECT_EQ(found(), "Extra a3");
}

TEST_F(FoundItems, ASearchWaitsForTheDatabase)
{
    findNames("a");
    ASSERT_EQ(library.database->reloadDatabaseFolder(), 0);
    ASSERT_FALSE(library.database->doneLoading());
    EXPECT_EQ(dbFoundItemsGetAmount(), 0u);
    const findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Is, "a3")});
    // While the database is loading, find refuses with -1, but findByQuery keeps the query and
    // runs it once loading is done.
    EXPECT_EQ(find(query, false), -1);
    findByQuery(query, false);
    // Hits can arrive before the search is over, so this also waits for its end before comparing
    // the names.
    ASSERT_TRUE(QTest::qWaitFor([] { return dbFoundItemsGetAmount() > 0 && !findIsRunning(); }, 30'000));
    EXPECT_EQ(found(), "a3");
}
