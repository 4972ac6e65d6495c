/*
 * Puts small catalogs into the database with FindCatalogs, searches them, and compares the names
 * or result codes that come back. Some tests call the helper's find, which returns names, and
 * others the free functions find and findByQuery, whose return codes, sounds or effect on a
 * running search matter. To act inside a running search, duringNextSearch hangs a callback on
 * SearchStarted. The found items and the catalog folders are shared by the whole process, so the
 * test that makes folders clears them before and after.
 */
#include "findcatalogs.h"

#include "catalog/hooks/searches.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/sounds.h"
#include "search/findsource.h"
#include "search/found/founditems.h"
#include "search/query/searchselection.h"

#include <gtest/gtest.h>

namespace {
// Runs `work` once, in the middle of the next search.
void duringNextSearch(QObject *owner, std::function<void()> call)
{
    // The observer is removed before the call, because the call may start searches of its own, and
    // their SearchStarted would run it again.
    const auto once = [owner, call = std::move(call)] {
        Notifications::center().remove(owner);
        call();
    };
    Notifications::center().observe(Notify::SearchStarted, owner, once);
}

// Numbers the names from 0, so manyItems(3, "file ") gives "file 0", "file 1" and "file 2", which
// all have the default size of 1.
std::vector<FindableItem> manyItems(int count, const QString &name)
{
    std::vector<FindableItem> items;
    for (int i = 0; i < count; ++i)
        items.push_back({name + QString::number(i)});
    return items;
}
}

TEST(FindEngine, CombinesConditions)
{
    FindCatalogs catalogs;
    catalogs.add("Disk", {{"a.txt", 10}, {"b.txt", 20}, {"b.jpg", 30}});
    // The text row matches a.txt and b.txt, and the size row matches b.txt (20) and b.jpg (30).
    // AND leaves only b.txt, while OR gives all three in the order of the catalog.
    const findQueryRow text = textRow(FindKind::Name, FindText::EndsWith, ".txt");
    const findQueryRow large = numberRow(FindKind::Size, FindAmount::More, 15);
    // Comparison 7 matches no name, so it empties an AND search but takes nothing away from an OR
    // search.
    const findQueryRow impossible = textRow(FindKind::Name, 7, "a");
    EXPECT_EQ(catalogs.find(queryOf({text, large})), QStringList({"b.txt"}));
    EXPECT_EQ(catalogs.find(queryOf({text, large}, false)), QStringList({"a.txt", "b.txt", "b.jpg"}));
    EXPECT_EQ(catalogs.find(queryOf({text, impossible})), QStringList());
    EXPECT_EQ(catalogs.find(queryOf({text, impossible}, false)), QStringList({"a.txt", "b.txt"}));
    // These call the free find instead of the helper's, since only its return value tells the two
    // refusals apart: -1 without rows, and -50 for a single name row without text.
    EXPECT_EQ(find(queryOf({}), false), -1);
    EXPECT_EQ(find(queryOf({textRow(FindKind::Name, FindText::Is, {})}), false), -50);
}

TEST(FindEngine, SearchesTheChosenPlaces)
{
    FindCatalogs catalogs;
    const CatalogRef plain = catalogs.add("plain", {{"x in plain"}});
    const CatalogRef red = catalogs.add("red", {{"x in red"}});
    const CatalogRef below = catalogs.add("below", {{"x below"}});
    // The folders are in a singleton that outlives this test, so leftovers of other tests must go
    // before new ones are added.
    CatalogFolders::singleton().clear();
    const quint32 folder = CatalogFolders::singleton().add({.label = 2, .name = "red folder"});
    const quint32 inside = CatalogFolders::singleton().add({.parent = folder, .name = "inside"});
    // This places the catalog two levels deep, within "inside" and thus within "red folder". It
    // gets no label of its own.
    below->setPlace(inside, "below.tavrolind7", below->path());
    EXPECT_EQ(red->editFields([](dbmemCatBlock &block, CatalogFields &) {
        block.mTheLabel = 2;
        return 0;
    }),
        0);
    struct Selected : SearchSelection {
        std::vector<pmrToken> selection() override { return tokens; }
        std::vector<pmrToken> tokens;
    };
    const Installed<Selected> selected;
    // The selection overlaps on purpose: the folder already contains the catalog that is also
    // selected by itself, and its item must still be found just once.
    selected->tokens = {dbGetCatFolderToken(folder), dbGetCatalogToken(below->id())};

    findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Contains, "x ")});
    const auto found = [&](qint16 source) {
        // All calls share one query, and each sets its own source first. The names are sorted, so
        // that the order of the catalogs doesn't matter here.
        query.source = source;
        QStringList names = catalogs.find(query);
        names.sort();
        return names.join(", ").toStdString();
    };
    EXPECT_EQ(found(FindSource::All), "x below, x in plain, x in red");
    // "below" counts as unlabelled, because it has no label of its own. The next line finds it
    // too, since it is within a folder with label 2.
    EXPECT_EQ(found(FindSource::NoLabel), "x below, x in plain");
    EXPECT_EQ(found(FindSource::Label1 + 1), "x below, x in red");
    EXPECT_EQ(found(FindSource::FoundItems), "");
    EXPECT_EQ(found(FindSource::CurrentSelection), "x below");
    // Catalog IDs in the query take the place of the selection, which still holds "below". The
    // unknown ID 12345 adds nothing and isn't an error.
    query.catIDList = {red->id(), 12345};
    EXPECT_EQ(found(FindSource::CurrentSelection), "x in red");
    CatalogFolders::singleton().clear();
}

TEST(FindEngine, FindsCatalogs)
{
    FindCatalogs catalogs;
    const CatalogRef disk = catalogs.add("Holidays", {{"holidays.txt"}});
    // Gives the catalog itself a size and a comment, which the metadata conditions below compare.
    EXPECT_EQ(disk->editFields([](dbmemCatBlock &block, CatalogFields &fields) {
        block.mSizeOfVolume = 500;
        fields.insert(CatalogField::Comment, "in the attic");
        return 0;
    }),
        0);
    findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Contains, "holi")});
    EXPECT_EQ(catalogs.find(query), QStringList({"Holidays", "holidays.txt"}));
    // The catalog comes before its items, and its hit must lead back to the catalog and not to the
    // file with a similar name.
    EXPECT_EQ(dbFoundItemsGetItemRealToken(dbGetAllFoundItems().front()), dbGetCatalogToken(disk->id()));
    query.source = FindSource::CatalogMetadata;
    EXPECT_EQ(catalogs.find(query), QStringList({"Holidays"}));
    // The three rows must all match the catalog's own data: the comment regardless of case, the
    // size of 500 from mSizeOfVolume, and the presence of a comment, which needs no text.
    query.rows = {textRow(FindKind::Comment, FindText::Contains, "ATTIC"),
        numberRow(FindKind::Size, FindAmount::Same, 500),
        textRow(FindKind::Comment, FindText::HasComment, {})};
    EXPECT_EQ(catalogs.find(query), QStringList({"Holidays"}));
    // The catalog doesn't meet a condition about content, so with AND this one row removes the
    // only hit.
    query.rows.push_back(textRow(FindKind::Content, FindContent::HasContent, {}));
    EXPECT_EQ(catalogs.find(query), QStringList());
}

TEST(FindEngine, FindsACatalogWhoseNameHasSeparateAccents)
{
    FindCatalogs catalogs;
    // The stored name has a "u" followed by the combining U+0308, but the searches below use the
    // single character U+00FC. Both the lookup by name and the search must treat them as equal.
    const CatalogRef disk = catalogs.add(u"Zu\u0308rich"_qs, {{"file"}});
    EXPECT_EQ(dbGetCatalogIDFromName(u"z\u00FCrich"_qs), disk->id());
    EXPECT_EQ(
        catalogs.find(queryOf({textRow(FindKind::AnyText, FindText::Contains, u"z\u00FCrich"_qs)})).size(),
        1);
}

TEST(FindEngine, ReadsChangesFromOtherComputersFirst)
{
    for (const qint16 source : {FindSource::All, FindSource::CatalogMetadata}) {
        FindCatalogs catalogs;
        const CatalogRef disk = catalogs.add("Disk", {{"file"}});
        CatalogRef elsewhere;
        // Opening the same file again gives a second, independent object, which plays the part of
        // the other computer. Its edit reaches the search only through the saved file.
        ASSERT_EQ(CatalogStorage::open(disk->path(), 0, &elsewhere), 0);
        elsewhere->setPlace(0, "Disk.tavrolind7", disk->path());
        const auto comment = [](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::Comment, "in the attic");
            return 0;
        };
        ASSERT_EQ(elsewhere->editFields(comment), 0);
        ASSERT_EQ(CatalogStorage::save(*elsewhere), 0);
        findQueryRecord query = queryOf({textRow(FindKind::Comment, FindText::Contains, "attic")});
        query.source = source;
        EXPECT_EQ(catalogs.find(query), QStringList("Disk")) << source;
    }
}

TEST(FindEngine, SaysHowManyCatalogsCouldNotBeRead)
{
    FindCatalogs catalogs;
    catalogs.add("Disk", {{"file"}});
    const CatalogRef lost = catalogs.add("Lost", {{"file"}});
    const findQueryRow file = textRow(FindKind::Name, FindText::Is, "file");
    EXPECT_EQ(catalogs.find(file).size(), 2);
    EXPECT_EQ(findUnreadCatalogs(), 0u);

    ASSERT_TRUE(QFile::rename(lost->path(), lost->path() + ".away"));
    // Releases what is in memory, so that the next search has to read the file that was just moved
    // away. Otherwise it could still find the item without the file.
    lsCleanUpMemory(0);
    EXPECT_EQ(catalogs.find(file).size(), 1);
    EXPECT_EQ(findUnreadCatalogs(), 1u);

    ASSERT_TRUE(QFile::rename(lost->path() + ".away", lost->path()));
    // The count belongs to the latest search and isn't a running total: it returns to 0 as soon as
    // the file can be read again.
    EXPECT_EQ(catalogs.find(file).size(), 2);
    EXPECT_EQ(findUnreadCatalogs(), 0u);
}

TEST(FindEngine, HitsOfACatalogKeepTheirOrder)
{
    FindCatalogs catalogs;
    const std::vector<FindableItem> items = manyItems(70'000, "file ");
    catalogs.add("Large", items);
    catalogs.add("Small", {{"other file"}});
    QStringList names = catalogs.find(textRow(FindKind::Name, FindText::Contains, "file"));
    // Where the small catalog's hit comes among the others isn't checked, so it is taken out
    // first. The rest must have exactly the order of the items.
    EXPECT_TRUE(names.removeOne("other file"));
    ASSERT_EQ(names.size(), qsizetype(items.size()));
    for (size_t i = 0; i < items.size(); ++i)
        ASSERT_EQ(names[qsizetype(i)], items[i].path);
}

TEST(FindEngine, ANewSearchReplacesARunningOne)
{
    FindCatalogs catalogs;
    catalogs.add("Disk", manyItems(50'000, "old "));
    catalogs.add("Other", {{"new"}});
    const findQueryRecord old = queryOf({textRow(FindKind::Name, FindText::Contains, "old")});
    QObject owner;
    int nested = 1;
    duringNextSearch(&owner, [&] {
        EXPECT_TRUE(ask<Searches>()->findIsRunning());
        // "l" occurs in every "old" name, so if this search weren't replaced by the next one, its
        // hits would show up in the result.
        findQueryRecord newest = queryOf({textRow(FindKind::Name, FindText::Contains, "l")});
        findByQuery(newest, false);
        newest.rows.front().value = "new";
        findByQuery(newest, false);
        newest.rows.clear(); // the engine has its own copy
        // Unlike findByQuery, which leaves a query waiting, find refuses at once with -1 while a
        // search is running.
        nested = find(old, false);
    });
    // The outer call returns only after the waiting search has run, so its result is that of the
    // newest query, without hits of the old one.
    EXPECT_EQ(catalogs.find(old), QStringList({"new"}));
    EXPECT_EQ(nested, -1);
    EXPECT_FALSE(findIsRunning());
}

TEST(FindEngine, EndsWithASoundUnlessPeopleAreStillTyping)
{
    struct Listener : Sounds {
        explicit Listener(int &count)
            : count(count)
        {
        }
        void playShortSound() override { ++count; }
        int &count;
    };
    FindCatalogs catalogs;
    catalogs.add("Disk", manyItems(3, "file "));
    int sounds = 0;
    const Installed<Listener> listener(sounds);
    const findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Contains, "file")});
    // With false, findByQuery ends silently. The find and the findByQuery with true that follow
    // bring the count to 2.
    findByQuery(query, false);
    EXPECT_EQ(sounds, 0);
    find(query, false);
    findByQuery(query, true);
    EXPECT_EQ(sounds, 2);
}

TEST(FindEngine, StopsAndWaitsForOthers)
{
    FindCatalogs catalogs;
    catalogs.add("Disk", manyItems(50'000, "file "));
    // Matches names such as "file 19": one "f", then "ile", then anything up to a 9.
    const findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Regex, "(f|x)+ile.*9")});
    QObject owner;
    duringNextSearch(&owner, [&] {
        findByQuery(query, false);
        ask<Searches>()->stopFinds(); // also stops the waiting search
    });
    find(query, false);
    EXPECT_FALSE(findIsRunning());

    {
        // A claim occupies the engine as a running search does: a second claim fails,
        // findIsRunning is true and find returns -1. It ends with this block, which lets the
        // waiting search start.
        const FindClaim duplicates;
        EXPECT_TRUE(duplicates);
        EXPECT_FALSE(FindClaim());
        EXPECT_TRUE(findIsRunning());
        EXPECT_EQ(find(query, false), -1);
        EXPECT_EQ(catalogs.find(query), QStringList());
    }
    while (dbFoundItemsGetAmount() == 0)
        RunLoop::runFor(0.01); // the search typed meanwhile comes next
}
