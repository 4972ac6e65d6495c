/*
 * Tests the queue of VXImportManager for folders to catalog and files to import: order, waiting,
 * messages and the choice of a format. The tests fill the queue and then either call
 * doPeridicalTasks() for a single turn or let the event loop run until the manager has done it by
 * itself. Instead of real importers they use readLetter(), which writes each attempt to the list
 * tried and picks its outcome from the file name. That list is shared by all tests, so each one
 * that looks at it has to clear it first.
 */
#include "importers/importmanager.h"

#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/workbench/answeredquestions.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/text/common.texts.h"

#include <QTemporaryFile>
#include <QTest>

namespace {
// Global because the readers are plain functions and have no object to keep it in.
QStringList tried; // "format path folder"

// This format accepts ".txt" files whose names start with its letter.
template <char letter>
ImportOutcome readLetter(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const QString name = QFileInfo(request.path).fileName();
    // Noted before any decision, so attempts that end in a refusal are listed too.
    tried << QString("%1 %2 %3%4")
                 .arg(letter)
                 .arg(name)
                 .arg(request.targetFolder)
                 .arg(request.ignoresInvisible ? " visible" : "");
    // Goes on to the refusal below, as the name starts with "s". The manager must notice the
    // cancelled progress and not ask the next format.
    if (name == "stopped.txt")
        progress.cancel();
    // The text is what the alert shows when a person chose this format, as in the case "d.csv"
    // below.
    if (name.front() != letter)
        return {ImportOutcome::OtherFormat, QString("no %1").arg(letter)};
    // Success without a single item, which the manager has to report as "nothing".
    if (name.contains("empty"))
        return {};
    if (name.contains("broken"))
        return {ImportOutcome::Trouble};
    // A name with "cut" delivers its item and still ends in Trouble, which stands for a file that
    // breaks off halfway.
    ListedItem item;
    item.name = name;
    volumes.volume(name).addFile(item);
    return name.contains("cut") ? ImportOutcome{ImportOutcome::Trouble} : ImportOutcome();
}

ImportFormat format(ReadForeignFile read)
{
    return {.name = Text::Name,
        .title = Text::Name,
        .suffixes = {"txt"},
        .canIgnoreInvisible = true,
        .read = read};
}
}

TEST(ImportManager, StartsOneOfEachKindAtATimeTheOldestFirst)
{
    Workbench bench;
    bench.write("first/");
    bench.write("second/");
    const quint32 folder = lsCreateNewCatalogFolder(0, "Shelf");
    tried.clear();
    VXImportManager manager({format(readLetter<'a'>), format(readLetter<'b'>)});
    // An empty path must not use up a turn or hold up the queue: the single call of
    // doPeridicalTasks() below still has to start "first".
    manager.addPathForCataloging({}, 0);
    manager.addPathForCataloging(bench.path("first"), folder);
    manager.addPathForCataloging(bench.path("second"), 0);
    bench.write("a1.txt");
    bench.write("a2.txt");
    manager.importFile(bench.path("a1.txt"), folder);
    manager.importFile(bench.path("a2.txt"), 0);
    {
        // While this scope lives, the manager does nothing on its own, so the one call below is
        // the only turn. It may start one folder and one file, but not the second of either kind.
        const RunLoop::ModalScope dialog;
        manager.doPeridicalTasks();
        const CatalogingOutcome first = bench.waitForEnd();
        EXPECT_EQ(CatalogList::singleton().find(first.catalog)->block().mCatFolderID, folder);
        RunLoop::runFor(0.3); // the timer is paused
        EXPECT_EQ(tried, QStringList(QString("a a1.txt %1").arg(folder)));
    }
    // The scope has ended, and the timer works off the rest without further calls.
    EXPECT_TRUE(QTest::qWaitFor([&] { return manager.isIdle(); }, 60'000));
    EXPECT_EQ(bench.waitForEnd().sourcePath, bench.path("second"));
    // One attempt for each file, since format "a" accepts both and "b" is never asked.
    EXPECT_EQ(tried.size(), 2);
}

TEST(ImportManager, MessagesWaitUntilAllFoldersHaveBeenStarted)
{
    Workbench bench;
    bench.write("there/");
    VXImportManager manager({});
    for (const char *folder : {"gone", "there", "lost"})
        manager.addPathForCataloging(bench.path(folder), 0);
    manager.doPeridicalTasks();
    manager.doPeridicalTasks();
    // "gone" does not exist, but its message has to wait: an alert now would keep the remaining
    // folders from starting.
    EXPECT_TRUE(bench.alerts.isEmpty());
    EXPECT_EQ(bench.waitForEnd().sourcePath, bench.path("there"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !bench.alerts.isEmpty(); }, 60'000));
    // Both missing folders share one alert.
    EXPECT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.contains(bench.path("gone")));
    EXPECT_TRUE(bench.alerts[0].information.contains(bench.path("lost")));
}

TEST(ImportManager, FoldersCatalogedTogetherStartWithTheOptionsOfTheLastOne)
{
    Workbench bench;
    bench.prefer("catalogAskSettings", true);
    for (const char *folder : {"first/", "second/", "later/"})
        bench.write(folder);
    // Read before anything is edited, as the usual value to compare with.
    const bool usual = Prefs::catalogZipArchives.get();
    QList<bool> offered;
    const Installed<AnsweredQuestions> people;
    // Notes the value the settings start with, then sets the opposite of the usual one. It is not
    // toggled, so each edit leaves the same value behind.
    people->onEditSettings = [&](catSettingsBlock &settings) {
        offered << settings.zipArchives;
        settings.zipArchives = !usual;
        return true;
    };
    VXImportManager manager({});
    // Two folders wait in the queue together, and "later" is added only after both have ended.
    for (const QStringList &together : {QStringList{"first", "second"}, {"later"}}) {
        for (const QString &folder : together)
            manager.addPathForCataloging(bench.path(folder), 0);
        // One turn starts one folder, and its end is awaited before the next turn.
        for (int run = 0; run < together.size(); ++run) {
            manager.doPeridicalTasks();
            bench.waitForEnd();
        }
    }
    // "first" is offered the usual value, "second" the one edited for "first", and "later" the
    // usual one again, because edits last only as long as the queue they were made in.
    EXPECT_EQ(offered, QList({usual, !usual, usual}));
}

TEST(ImportManager, WaitsForTheDatabase)
{
    tried.clear();
    VXImportManager manager({format(readLetter<'a'>), format(readLetter<'b'>)});
    // The name starts with "a", so the first format accepts it and a single attempt is enough.
    QTemporaryFile file(QDir::tempPath() + "/aXXXXXX.txt");
    ASSERT_TRUE(file.open());
    manager.importFile(file.fileName(), 0);
    // No workbench exists yet. The turn must leave the file in the queue instead of trying or
    // dropping it.
    manager.doPeridicalTasks();
    EXPECT_TRUE(tried.isEmpty());
    // From here on there is a database, and the manager has to come back to the file by itself.
    const Workbench bench;
    EXPECT_TRUE(QTest::qWaitFor([&] { return tried.size() == 1; }, 60'000));
}

TEST(ImportManager, TriesFormatsInOrderAndReportsFailuresOnce)
{
    Workbench bench;
    bench.prefer("ImporterIgnoreInvisibleItemsCheckbox", true);
    bench.write("folder.txt/");
    // Not among the formats of the manager, so it is used only where a case passes it. It reads
    // "c.csv" although its suffix is txt: a chosen format is not checked against the suffix.
    const ImportFormat chosen = format(readLetter<'c'>);
    const struct {
        QString file;
        // The expected attempts in order. " visible" appears only with the chosen format: the
        // preference for invisible items does not affect files that go through the walk.
        QStringList tried;
        int catalogs = 0;
        // Empty means that no alert may appear.
        QString alert = {}; // a part of its text
        const ImportFormat *format = nullptr;
    } cases[] = {
        {"a.txt", {"a a.txt 0"}, 1},
        {"b.txt", {"a b.txt 0", "b b.txt 0"}, 1},
        {"x.txt", {"a x.txt 0", "b x.txt 0"}, 0, "its format is not known"},
        {"stopped.txt", {"a stopped.txt 0"}},
        {"a empty.txt", {"a a empty.txt 0"}, 0, "nothing"},
        {"a cut.txt", {"a a cut.txt 0"}, 1, "Only part of it"},
        {"a broken.txt", {"a a broken.txt 0"}, 0, "incomplete and could not be read"},
        {"a.csv", {}},
        {"folder.txt", {}},
        {"c.csv", {"c c.csv 0 visible"}, 1, {}, &chosen},
        {"d.csv", {"c d.csv 0 visible"}, 0, "no c", &chosen},
        {"missing", {}, 0, "not", &chosen},
    };
    tried.clear();
    VXImportManager manager({format(readLetter<'a'>), format(readLetter<'b'>)});
    for (const auto &test : cases) {
        // "folder.txt" was made as a folder above, and "missing" must stay missing.
        if (test.file != "missing" && test.file != "folder.txt")
            bench.write(test.file);
        // Catalogs of earlier cases stay in the list, so only the difference counts.
        const auto catalogsBefore = CatalogList::singleton().all().size();
        manager.importFile(bench.path(test.file), 0, test.format);
        manager.doPeridicalTasks();
        // Empties the list for the next case while comparing.
        EXPECT_EQ(std::exchange(tried, {}), test.tried);
        EXPECT_EQ(CatalogList::singleton().all().size() - catalogsBefore, test.catalogs)
            << qPrintable(test.file);
        const QList<Alert> alerts = std::exchange(bench.alerts, {});
        // The comparison turns into 0 or 1, so a failure that is reported twice fails here.
        EXPECT_EQ(alerts.size(), !test.alert.isEmpty()) << qPrintable(test.file);
        EXPECT_TRUE(alerts.isEmpty() || alerts[0].message.contains(test.alert))
            << qPrintable(alerts[0].message);
        // The progress window has to be gone after every outcome, including Stop and failures.
        EXPECT_FALSE(VXModalProgress::sharedProgress().isVisible());
    }
}
