/*
 * Runs a smart folder manager on real query files and checks the files, the stored queries and the
 * names under the root item. load decides where the searches live: in the database folder if that
 * has a SmartFolders folder, otherwise in the application support folder, where it also installs
 * default searches. Tests that want the first case therefore call share before load. Writing a
 * query file directly plays the part of another computer. The last two tests run default searches
 * on small catalogs.
 */
#include "search/smartfolders/smartfoldersmanager.h"

#include "catalog/fixtures/samplelibrary.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/preferences/coreprefs.h"
#include "search/findcatalogs.h"
#include "search/query/findqueryxml.h"
#include "search/smartfolders/defaultsearches.h"
#include "support/filecontent.h"

#include <QDir>
#include <gmock/gmock.h>
#include <optional>

namespace {

class SmartFolders : public testing::Test {
protected:
    SmartFolders()
    {
        // Runs after manager is constructed but before a test calls load, so that load finds
        // neither files nor an installed count from an earlier test.
        QDir(dataFolder()).removeRecursively();
        installed.reset();
    }
    static QString dataFolder() { return tavLogAppSupportFolderPath() + "/SmartFolders"; }
    void share() const { QDir().mkpath(shared()); }
    QString shared() const { return library.path("Shared.Database.Information/SmartFolders"); }
    static QString searchFor(const QString &text)
    {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
        findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, text);
        return findQueryAsXMLString(query);
    }
    ItemRef add(const QString &name, const QString &query = searchFor("x"), quint32 group = 0)
    {
        pmrToken added;
        EXPECT_EQ(manager.addSmartFolder(name, query, group, &added), 0);
        return VextalItem::itemWithPMRToken(added);
    }
    static QStringList shown()
    {
        return namesOf(VextalItem::itemCreateMetaItem(ItemClass::SmartFoldersRoot)->subNodes());
    }

    const Pref<int> installed{"InstalledDefaultSmartFolders", 0};
    SampleLibrary library;
    VXSmartFoldersManager manager;
};

}

TEST_F(SmartFolders, HaveTheConditionsThatTwoComputersAddAtTheSameTime)
{
    const auto searchForAll = [](const QStringList &texts) {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
        for (const QString &text : texts)
            findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, text);
        return findQueryAsXMLString(query);
    };
    share();
    manager.load();
    // The start of a three-way merge: lake and boat are what the user saw, ours is added here, and
    // the file meanwhile has lake and theirs. Compared with what was seen, boat was removed
    // elsewhere, so the save gives lake, ours, theirs. Undo then takes back only ours.
    const QString shown = searchForAll({"lake", "boat"});
    const pmrToken folder = add("Trips", shown)->token();
    writeFile(shared() + "/Trips.query", searchForAll({"lake", "theirs"}).toUtf8());
    ASSERT_EQ(manager.saveSmartFolder(folder, searchForAll({"lake", "boat", "ours"}), shown), 0);
    EXPECT_EQ(manager.query(folder), searchForAll({"lake", "ours", "theirs"}));
    UndoManager::singleton().undo();
    EXPECT_EQ(manager.query(folder), searchForAll({"lake", "theirs"}));
}

TEST_F(SmartFolders, TheDefaultOnesReplaceNothing)
{
    QDir().mkpath(dataFolder());
    writeFile(dataFolder() + "/Five Stars.query", "mine");
    manager.load();
    EXPECT_EQ(contentOf(dataFolder() + "/Five Stars.query"), "mine");
    const ItemList defaults = VextalItem::itemCreateMetaItem(ItemClass::SmartFoldersRoot)->subNodes();
    ASSERT_EQ(defaults.size(), 6);
    for (const ItemRef &item : defaults) {
        const QString text = manager.query(item->token());
        const std::optional<findQueryRecord> query = findNewQueryFromXMLString(text);
        // This file holds "mine", which is no search, so it can't be parsed like the others.
        if (item->name() == "Five Stars")
            continue;
        ASSERT_TRUE(query) << qPrintable(item->name());
        EXPECT_FALSE(query->rows.empty());
        EXPECT_EQ(findQueryAsXMLString(*query), text) << qPrintable(item->name());
    }

    EXPECT_EQ(defaults.first()->pleaseDelete(), 0);
    manager.load();
    EXPECT_EQ(shown().size(), 5) << "a deleted item came back";
}

TEST_F(SmartFolders, AreInTheDatabaseFolderIfItHasAFolderForThem)
{
    share();
    manager.load();
    EXPECT_EQ(shown(), QStringList());
    // An existing but empty folder in the database stays empty: no defaults are installed there,
    // and the count remains 0.
    EXPECT_EQ(installed.get(), 0);
    add("Everybody's");
    EXPECT_TRUE(QFile::exists(shared() + "/Everybody's.query"));

    QDir(shared()).removeRecursively(); // this folder is shared, so the program must not recreate it
    pmrToken added;
    EXPECT_NE(manager.addSmartFolder("Lost", searchFor("x"), 0, &added), 0);
    EXPECT_FALSE(QFile::exists(shared()));
}

TEST_F(SmartFolders, ComeBackWithTheirDiskIfTheDatabaseIsReloadedWhileItIsAway)
{
    const QString database = CatalogFolders::singleton().databasePath(), away = database + " away";
    Prefs::databaseFolder.set(database);
    share();
    manager.load();
    add("Everybody's");
    // Renaming the folder imitates the disk going away. After the load in between has found
    // nothing, refresh alone must find the folder again.
    ASSERT_TRUE(QDir().rename(database, away));
    manager.load();
    EXPECT_EQ(shown(), QStringList());
    ASSERT_TRUE(QDir().rename(away, database));
    manager.refresh();
    EXPECT_EQ(shown(), QStringList("Everybody's"));
    Prefs::databaseFolder.reset();
}

TEST_F(SmartFolders, KeepTheirLabelWhenTheirSearchIsSaved)
{
    share();
    manager.load();
    const ItemRef item = add("a/b");
    // A slash can't be part of a file name, so it is stored as a colon and turned back for
    // display.
    const QString path = shared() + "/a:b.query";
    EXPECT_EQ(item->setLabelIndex(3), 0);
    // Another computer changes the label, and this one hasn't noticed yet.
    writeFile(path, contentOf(path).replace("<labelIndex>3<", "<labelIndex>5<"));
    // Three labels compete: 3 was set here, 5 is in the file, and 9 is mere text to search for.
    // The save must keep the file's 5 and replace just the conditions.
    EXPECT_EQ(manager.saveSmartFolder(item->token(), searchFor("<labelIndex>9</labelIndex>")), 0);
    EXPECT_TRUE(contentOf(path).contains("<VextalQuery>\n<labelIndex>5</labelIndex>\n<numParams>"));

    pmrToken copies[2];
    for (pmrToken &copy : copies)
        EXPECT_EQ(manager.duplicateSmartFolder(item->token(), &copy), 0);
    EXPECT_EQ(shown(), QStringList({"a/b", "a/b copy", "a/b copy 1"}));
    EXPECT_EQ(VextalItem::itemWithPMRToken(copies[1])->currentLabelIndex(), 5);
    EXPECT_EQ(manager.query(copies[1]), manager.query(item->token()));
}

TEST_F(SmartFolders, GetTheirOldConditionsBackAfterUndo)
{
    share();
    manager.load();
    UndoManager &history = UndoManager::singleton();
    const pmrToken folder = add("Sea", searchFor("sea"))->token();
    ASSERT_EQ(manager.saveSmartFolder(folder, searchFor("lake")), 0);
    ASSERT_EQ(manager.setLabel(folder, 3), 0);
    // The first undo must already bring back "sea", although the label was set after the save, so
    // setting a label may not come between as an undo step of its own.
    for (int round = 0; round < 2; ++round) {
        history.undo();
        EXPECT_TRUE(manager.query(folder).contains("sea"));
        history.redo();
        EXPECT_TRUE(manager.query(folder).contains("lake"));
    }
    EXPECT_EQ(VextalItem::itemWithPMRToken(folder)->currentLabelIndex(), 3);

    // The file no longer holds the "lake" that was saved here, so undo must leave the other
    // computer's condition in place.
    writeFile(shared() + "/Sea.query", searchFor("another computer's").toUtf8());
    history.undo();
    EXPECT_TRUE(manager.query(folder).contains("another computer's"));
}

TEST_F(SmartFolders, AcceptOnlyFilesThatContainASearch)
{
    share();
    manager.load();
    const QString file = library.path("from elsewhere.QUERY");
    const QByteArray good = searchFor("x").toUtf8();
    // The last one is refused for its size alone: 2 << 20 adds 2,097,152 spaces, which XML allows
    // after the root element.
    const QByteArray bad[] = {"", "select * from photos", "<VextalQuery></VextalQuery>", good.left(100),
        good + QByteArray(2 << 20, ' ')};
    pmrToken added;
    for (const QByteArray &text : bad) {
        writeFile(file, text);
        EXPECT_NE(manager.addCopy(file, 0, &added), 0) << text.left(100).constData();
    }
    EXPECT_EQ(shown(), QStringList());
    writeFile(file, good);
    // The extension is accepted in capitals and left out of the name.
    EXPECT_EQ(manager.addCopy(file, 0, &added), 0);
    EXPECT_EQ(shown(), QStringList("from elsewhere"));

    // Another program's file in the folder is listed, but never overwritten.
    writeFile(shared() + "/sql.query", "select * from photos");
    manager.refresh();
    const ItemRef other = VextalItem::itemCreateMetaItem(ItemClass::SmartFoldersRoot)
                              ->findItemByName("sql", ItemClass::SmartFoldersRoot);
    ASSERT_TRUE(other);
    // Saving and labelling both write to the file, so both must fail when it holds no search that
    // could be kept.
    EXPECT_NE(manager.saveSmartFolder(other->token(), searchFor("x")), 0);
    EXPECT_NE(other->setLabelIndex(2), 0);
    EXPECT_EQ(contentOf(shared() + "/sql.query"), "select * from photos");
}

TEST_F(SmartFolders, DisappearFromTheListWhenTheirFilesAreDeleted)
{
    share();
    manager.load();
    add("one");
    add("two");
    manager.monitorChangesToFolder(shared());
    QFile::remove(shared() + "/one.query");
    // No refresh is called; the change must arrive through the run loop. This waits for about 100
    // x 0.1 = 10 seconds at most and ends as soon as one name is gone; the check after it decides.
    for (int i = 0; i < 100 && shown().size() > 1; ++i)
        RunLoop::runFor(0.1);
    EXPECT_EQ(shown(), QStringList("two"));
}

static findQueryRecord defaultSearch(const QString &name)
{
    const auto all = defaultSearches();
    const auto search = std::ranges::find(all, name, [](const auto &entry) { return entry.first; });
    return search == all.end() ? findQueryRecord() : search->second;
}

TEST(DefaultSmartFolders, FindUnopenedArchives)
{
    FindCatalogs disks;
    // Case doesn't matter, and the last extension decides: b.tar.gz counts, d.gz.txt doesn't. A
    // file merely named zip has no extension.
    disks.add("Disk", {{"a.ZIP"}, {"b.tar.gz"}, {"c.iso"}, {"d.gz.txt"}, {"zip"}});
    EXPECT_EQ(disks.find(defaultSearch("Archives")), QStringList({"a.ZIP", "b.tar.gz", "c.iso"}));
}

TEST(DefaultSmartFolders, LargeFilesIncludeNoFoldersOrDisks)
{
    FindCatalogs disks;
    constexpr quint64 large = 3'000'000'000;
    const CatalogRef disk =
        disks.add("Disk", {{"films/", large}, {"films/long.mov", large}, {"films/short.mov", 5}});
    // The folder and the disk get the same size as long.mov, 3,000,000,000, so size alone can't
    // keep them out; short.mov fails by its size of 5.
    ASSERT_EQ(disk->editFields([](dbmemCatBlock &block, CatalogFields &) {
        block.mSizeOfVolume = large;
        return 0;
    }),
        0);
    EXPECT_EQ(disks.find(defaultSearch("Media Files Above 1 GB")), QStringList("long.mov"));
}
