/*
 * Each test stores a database folder path in the preferences, often one that's gone, and reads it
 * back to see what the preferences do about it. Reading can ask a question, let people choose a
 * folder, switch the database and announce the change. Alerts, folder chooser, database and
 * program end are replaced by objects that record calls or give prepared answers while an
 * Installed wrapper exists. The preferences are a singleton and outlive each test, so the fixture
 * first brings them to a known state.
 */
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/programend.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/preferences/opendatabase.h"
#include "core/preferences/preferences.h"
#include "support/alertanswers.h"
#include "support/chosenfolder.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

// Records each path it's asked to switch to, even if it then refuses because stays is set.
// hasOpened decides whether quitting counts as quitting a running program or one that's still
// starting.
struct MovedDatabase : OpenDatabase {
    bool changePath(const QString &path) override
    {
        opened << path;
        return !stays;
    }
    bool isOpen() override { return hasOpened; }

    QStringList opened;
    bool stays = false;
    bool hasOpened = true;
};

class DatabaseFolder : public testing::Test {
protected:
    // The order matters. Setting the path replaces what an earlier test left in the singleton, but
    // it may reach the database, so the record is cleared afterwards. Removing the stored value
    // makes the next read start from the default, and observing last keeps all this out of the
    // announced count.
    void SetUp() override
    {
        prefs.prefSetDatabaseFolderPath(volume.path());
        database->opened.clear();
        UserDefaults::standard().remove("dbFolderPath");
        Notifications::center().observe(Notify::DatabaseFolderChanged, &observer, [this] { ++announced; });
        ASSERT_TRUE(volume.isValid());
    }
    // Answers each later question with the button of this index, counted from 0; alerts report it
    // as 1000 plus the index. A second call replaces the first answer, but questions keeps
    // counting. It only fits questions with three buttons about the missing folder.
    void answerWith(int button)
    {
        m_answers.emplace([this, button](const Alert &alert) {
            EXPECT_EQ(alert.buttons.size(), 3);
            EXPECT_TRUE(alert.message.contains(missing()));
            EXPECT_TRUE(RunLoop::isMainThread());
            EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing()); // this must not ask a second time
            ++questions;
            return 1000 + button;
        });
    }
    // Writes the stored value directly, because the proper setter would switch the database and
    // announce it. The loss is noticed at the next read.
    void loseFolder() { prefs.setString(missing(), "dbFolderPath"); }
    QString missing() const { return volume.filePath("gone"); }

    VXPrefsManager &prefs = VXPrefsManager::singleton();
    QTemporaryDir volume;
    QObject observer;
    const Installed<MovedDatabase> database;
    int announced = 0;
    int questions = 0;

private:
    // Empty until answerWith is called, so tests can install their own answers or run as if nobody
    // were there.
    std::optional<Installed<AlertAnswers>> m_answers;
};

TEST_F(DatabaseFolder, IsTheDefaultOneAtFirstAndReadingItOpensNothing)
{
    // No question should come; the answer is here so that one would be counted.
    answerWith(0);
    const QString path = prefs.prefGetDatabaseFolderPath();
    EXPECT_TRUE(path.endsWith("/Tavrolind/Tavrolind Database"));
    EXPECT_TRUE(QDir(path).exists());
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), path);
    EXPECT_TRUE(UserDefaults::standard().hasStored("dbFolderPath"));
    EXPECT_EQ(announced, 1);
    EXPECT_TRUE(database->opened.isEmpty());
    EXPECT_EQ(questions, 0);
}

TEST_F(DatabaseFolder, MovesWithAHomeFolderThatGetsAnotherName)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    const QString home = QFileInfo(standard).path();
    const QByteArray homeBefore = qgetenv("HOME");
    // The default folder's parent plays the home folder. A stored path in "<parent> of anna" then
    // has its counterpart in the default folder, which was determined before HOME changed.
    qputenv("HOME", QFile::encodeName(home));
    const auto found = [&](const QString &formerHome) {
        prefs.setString(formerHome + "/Tavrolind Database", "dbFolderPath");
        return prefs.prefGetDatabaseFolderPath();
    };
    // The counterpart is only used once it contains a catalog, which is created below.
    EXPECT_NE(found(home + " of anna"), standard) << "nothing was copied here";

    const QString catalog = standard + "/Photos.tavrolind7";
    EXPECT_TRUE(QFile(catalog).open(QFile::WriteOnly));
    // This former home isn't beside the present one, so it's no sign of a renamed home folder.
    EXPECT_NE(found(volume.filePath("anna")), standard) << "it may be on a disk that's away";
    EXPECT_EQ(found(home + " of anna"), standard);
    EXPECT_EQ(prefs.getStringForKey("dbFolderPath"), standard);

    QFile::remove(catalog);
    // The checks above are all EXPECT, not ASSERT, so a failure can't skip this and leave the
    // wrong HOME to later tests.
    qputenv("HOME", homeBefore);
}

TEST_F(DatabaseFolder, PeopleCanContinueWithTheDefaultOrLocateIt)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    answerWith(0);
    loseFolder();
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard);
    EXPECT_EQ(database->opened, QStringList(standard));
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard); // doesn't ask again
    EXPECT_EQ(prefs.getStringForKey("dbFolderPath"), missing()) << "the next run needs it";
    prefs.prefSetDatabaseFolderPath(volume.path());
    EXPECT_EQ(prefs.databaseFolderInUse(), volume.path());

    answerWith(1);
    loseFolder();
    // This subfolder marks the chosen folder as one that holds a database.
    ASSERT_TRUE(QDir(volume.path()).mkdir("Shared.Database.Information"));
    const Installed<ChosenFolder> chosen(volume.path());
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), volume.path());

    loseFolder();
    // An empty path means that people pressed Cancel. The default folder exists here, so it's used
    // without another question, which is why the three lost folders lead to exactly three.
    chosen->path = QString();
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard);
    EXPECT_EQ(questions, 3);
    EXPECT_EQ(announced, 4);
}

TEST_F(DatabaseFolder, IsFoundIfPeopleChooseTheFolderAbove)
{
    // A choice is replaced by a folder inside it only if exactly one subfolder holds a database,
    // that one isn't in use already and the chosen folder isn't a database itself. Each step below
    // breaks one of these conditions.
    const QString folder = volume.path(), inside = volume.filePath("My Catalogs");
    const Installed<ChosenFolder> chosen(folder);
    const auto make = [&](const QString &name) {
        ASSERT_TRUE(QDir(folder).mkpath(name + "/Shared.Database.Information"));
    };
    ASSERT_TRUE(QDir(folder).mkpath("Letters"));
    EXPECT_EQ(prefs.chooseDatabaseFolder({}), folder);
    make("My Catalogs");
    EXPECT_EQ(prefs.chooseDatabaseFolder({}), inside);
    prefs.prefSetDatabaseFolderPath(inside);
    EXPECT_EQ(prefs.chooseDatabaseFolder({}), folder) << "they already use the one inside";
    prefs.prefSetDatabaseFolderPath(folder);

    make("Old Catalogs");
    EXPECT_EQ(prefs.chooseDatabaseFolder({}), folder) << "it could be either";
    // Leaves one candidate again, so the next result can only come from the marker in the folder
    // itself.
    ASSERT_TRUE(QDir(volume.filePath("Old Catalogs")).removeRecursively());
    make(".");
    EXPECT_EQ(prefs.chooseDatabaseFolder({}), folder) << "it's a database itself";
}

TEST_F(DatabaseFolder, IsLocatedOnlyWhereCatalogsAre)
{
    const QString home = volume.path(), catalogs = volume.filePath("Documents/My Catalogs");
    ASSERT_TRUE(QDir().mkpath(catalogs) && QFile(catalogs + "/Photos.tavrolind7").open(QFile::WriteOnly));
    loseFolder();
    // Each question takes the next choice. The first can't be read, and the second has its
    // catalogs two levels further down, which is too deep to be found. Both lead to a message and
    // a new question, and the database is switched only for the third.
    QStringList choices = {volume.filePath("unplugged"), home, catalogs}, messages;
    // The braces matter: with QString() this would declare a function.
    const Installed<ChosenFolder> chosen(QString{});
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        EXPECT_TRUE(database->opened.isEmpty());
        // Messages have one button, questions have more.
        if (alert.buttons.size() < 2)
            messages << alert.message;
        else
            chosen->path = choices.takeFirst();
        return AlertAnswer::SecondButton;
    });
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), catalogs);
    EXPECT_EQ(messages,
        QStringList({"Could not read the folder.\n\n" + volume.filePath("unplugged"),
            "There are no catalogs in this folder:\n" + home}));
    EXPECT_EQ(database->opened, QStringList(catalogs));
}

TEST_F(DatabaseFolder, IsAskedForAgainIfPeopleCancelInsteadOfLocatingTheDefaultOne)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    // rmdir only succeeds for an empty folder that exists, so asking for the default path has left
    // one there.
    ASSERT_TRUE(QDir().rmdir(standard));
    prefs.setString(standard, "dbFolderPath");
    const Installed<ChosenFolder> cancelled(QString{});
    int asked = 0;
    const Installed<AlertAnswers> answers([&](const Alert &) {
        EXPECT_FALSE(QFileInfo::exists(standard));
        // First people want to locate the folder, but cancel the chooser. As the missing folder is
        // the default one, there's nothing to fall back on and the question returns. The second
        // answer creates the folder.
        return ++asked == 1 ? AlertAnswer::SecondButton : AlertAnswer::FirstButton;
    });
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard);
    EXPECT_EQ(asked, 2);
    EXPECT_TRUE(QFileInfo::exists(standard)) << "they have decided to begin with an empty one";
}

TEST_F(DatabaseFolder, TheDefaultIsMissedAgainAtTheNextStart)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    ASSERT_TRUE(QDir().rmdir(standard));
    prefs.setString(standard, "dbFolderPath");
    QStringList offered;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        offered = alert.buttons;
        return AlertAnswer::NobodyThere;
    });
    // The path stays as it is, but the folder isn't created: only a given answer may do that.
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard);
    EXPECT_EQ(offered, QStringList({"Begin with Empty Folder", "Locate Folder...", "Quit"}));
    EXPECT_FALSE(QFileInfo::exists(standard)) << "the next start would show an empty library without a word";
}

TEST_F(DatabaseFolder, TheDefaultIsOnlyOfferedIfItIsThere)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    // A link to a missing folder occupies the default path, so that can't be offered. The first
    // button is now the one for locating a folder.
    ASSERT_TRUE(QDir().rmdir(standard) && QFile::link(missing(), standard));
    loseFolder();
    const Installed<ChosenFolder> chosen(QString{});
    QList<QStringList> offered;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        if (!offered.isEmpty())
            chosen->path = volume.path(); // at first, people press Cancel there
        offered << alert.buttons;
        return AlertAnswer::FirstButton;
    });
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), volume.path());
    EXPECT_EQ(offered, QList<QStringList>(2, {"Locate Folder...", "Quit"}));
    // This removes the link, not its target. Later tests need a real folder at this path.
    QFile::remove(standard);
}

TEST_F(DatabaseFolder, TheDefaultCanBeALink)
{
    const QString standard = prefs.prefDefaultDatabaseFolderPath();
    ASSERT_TRUE(QDir().rmdir(standard) && QFile::link(volume.path(), standard));
    loseFolder();
    const Installed<AlertAnswers> answers([](const Alert &) { return AlertAnswer::FirstButton; });
    // The path of the link is kept and not replaced by its target.
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), standard);
    EXPECT_EQ(database->opened, QStringList(standard));
    QFile::remove(standard);
}

TEST_F(DatabaseFolder, StaysInUseIfItComesBackWhileTheQuestionIsOpen)
{
    loseFolder();
    int answer = 0;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        // The alert checks the disk whenever it's asked: once the folder is back, the question is
        // settled. Even the button for the default folder then changes nothing, and the database
        // isn't switched.
        EXPECT_FALSE(alert.isSettled());
        EXPECT_TRUE(QDir().mkpath(missing()));
        EXPECT_TRUE(alert.isSettled());
        return answer;
    });
    for (const int given : {AlertAnswer::NobodyThere, AlertAnswer::FirstButton}) {
        answer = given; // the question closes by itself, unless people are faster
        EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing());
        EXPECT_EQ(database->opened, QStringList());
        // The stored path still points here, so removing the folder is enough to lose it again for
        // the second round.
        EXPECT_TRUE(QDir().rmdir(missing()));
    }
}

TEST_F(DatabaseFolder, StaysTheSameIfTheDatabaseRefusesToClose)
{
    prefs.prefSetDatabaseFolderPath(volume.path());
    database->stays = true;
    // The refusal comes before anything is stored or announced, so only the first change counts.
    prefs.prefSetDatabaseFolderPath(missing());
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), volume.path());
    EXPECT_EQ(announced, 1);
}

TEST_F(DatabaseFolder, OtherThreadsGetTheKnownPathWhileTheMainThreadAsksOnce)
{
    answerWith(0);
    loseFolder();
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this] { EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing()); });
    // The main thread runs no events while it waits here. If the others waited for its answer,
    // this would never end.
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(questions, 0);
    // The question was left to the main thread, and the four requests lead to only one.
    RunLoop::runFor(0.01);
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), prefs.prefDefaultDatabaseFolderPath());
}

TEST_F(DatabaseFolder, AMissingFolderIsKeptIfNobodyIsThereToAsk)
{
    loseFolder();
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing());
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing());
    EXPECT_TRUE(database->opened.isEmpty());
}

TEST_F(DatabaseFolder, QuittingIsTheUsualWayOnceADatabaseIsOpen)
{
    // The exit test at the end needs a process of its own. In this style it starts the program
    // anew instead of continuing a fork, which matters as other tests use threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    struct SavingProgram : ProgramEnd {
        // Only counts and returns, like a program that people decide not to leave.
        void quit() override { ++quits; }
        int quits = 0;
    };
    const Installed<SavingProgram> program;
    answerWith(2);
    loseFolder();
    EXPECT_EQ(prefs.prefGetDatabaseFolderPath(), missing()) << "people may decide to stay";
    EXPECT_EQ(program->quits, 1);
    EXPECT_TRUE(database->opened.isEmpty());

    const auto quitAtStart = [this] {
        database->hasOpened = false;
        // A valid folder is set and read first, so that the loss below is a new one and not the
        // one answered above.
        prefs.prefSetDatabaseFolderPath(volume.path());
        prefs.prefGetDatabaseFolderPath();
        loseFolder();
        prefs.prefGetDatabaseFolderPath();
    };
    // Before a database is open, the third button ends the process with status 253; the quit()
    // above returns and couldn't do that.
    EXPECT_EXIT(quitAtStart(), testing::ExitedWithCode(253), "");
}
