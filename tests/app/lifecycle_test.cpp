/*
 * Runs the real program as a separate process and ends it in different ways: by script, by signal,
 * by a second start and by taking its display away. A test talks to it through Session, waits for
 * the process to end, and starts it again on the same database folder to see what was kept.
 * Because only the folder outlives a run, the list of its files and the values read after the
 * restart are the evidence.
 */
#include "session.h"

#include "support/pictures.h"

#include <QDBusVariant>
#include <QDir>
#include <QDirIterator>
#include <QTest>
#include <csignal>
#include <gtest/gtest.h>
#include <unistd.h>

// Every file in the database folder, including hidden ones.
static QStringList filesOf(const Session &session)
{
    QStringList names;
    for (QDirIterator walk(
             session.databaseFolder(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         walk.hasNext();)
        names << walk.next();
    // A directory walk has no guaranteed order; sorted lists can be compared directly.
    names.sort();
    return names;
}

// Hard links give 3001 names for the data of one picture, so cataloging takes long enough to be
// interrupted while the folder is quick to make.
static QString manyPhotos(const Session &session)
{
    const QString folder = session.makeFolder("Photos", {});
    EXPECT_TRUE(quarteredPicture(2000, 1500).save(folder + "/first.png"));
    for (int i = 0; i < 3000; ++i)
        EXPECT_EQ(
            ::link(qPrintable(folder + "/first.png"), qPrintable(folder + QString("/%1.png").arg(i))), 0);
    return folder;
}

static void comment(const Session &session, const QString &text)
{
    session.call("RunQuery", {""}); // returns when the database has been read
    // Takes the first file of the first catalog, the same one that firstComment() reads, so a
    // value written here can be found again after a restart.
    const QString file = session.elements(session.elements("", "catalogList").value(0), "allFiles").value(0);
    EXPECT_EQ(
        session.call("SetValue", {file, "comment", QVariant::fromValue(QDBusVariant(text))}), QVariant());
}

static QVariant firstComment(const Session &session)
{
    const QString catalog = session.elements("", "catalogList").value(0);
    return session.call("GetValue", {session.elements(catalog, "allFiles").value(0), "comment"});
}

TEST(Lifecycle, ASecondStartHandsOverToTheFirstAndQuits)
{
    Session session;
    session.start();
    const QString folder = session.makeFolder("Work", {"one.txt"});
    EXPECT_EQ(session.runToEnd(Session::programPath(), {}), 0);
    EXPECT_EQ(session.runToEnd(Session::programPath(), {"Work/"}), 0);
    // The relative "Work/" given to the second start must arrive at the first as the full path
    // without the slash. The 0 is the same result that CatalogDisk gives for success below.
    EXPECT_EQ(session.nextSignal("CatalogingDone").mid(0, 2), QVariantList({folder, 0}));

    // With no reachable bus the program cannot find out whether another one is running, and is
    // expected to end with 1.
    QProcessEnvironment withoutBus;
    withoutBus.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    EXPECT_EQ(session.runToEnd(Session::programPath(), {"--unattended"}, nullptr, withoutBus), 1);

    // SIGKILL leaves no time to save, so the catalog counted after the restart must have been on
    // disk already.
    session.signalProgram(SIGKILL);
    session.waitForEnd();
    session.start();
    EXPECT_EQ(session.get("numCatalogs"), QVariant(1u));
}

TEST(Lifecycle, QuittingDuringARunKeepsTheDatabaseAndLeavesNothingBehind)
{
    Session session;
    session.start();
    session.catalog(session.makeFolder("Work", {"one.txt"}));
    const QString photos = manyPhotos(session);
    // Taken while only "Work" is cataloged. Each interrupted run has to come back to exactly this
    // list, without a partial catalog or a temporary file.
    const QStringList files = filesOf(session);

    // Zero is not the number of a signal, so it can share the list with SIGTERM and SIGHUP.
    constexpr int byScript = 0;
    for (const int way : {byScript, SIGTERM, SIGHUP}) {
        // The text differs in each round, so a comment left over from the round before cannot pass
        // for the new one.
        comment(session, QString::number(way));
        ASSERT_EQ(session.call("CatalogDisk", {photos}), QVariant(0));
        // A second process shows that the cataloging has really begun; quitting earlier would test
        // nothing.
        ASSERT_TRUE(eventually([&] { return session.processes().size() > 1; }));
        if (way == byScript) {
            session.call("Quit");
            session.nextSignal("AlertShown");
            // Answer 1000 lets the run go on, as the next check shows; after answer 1001 the
            // program quits.
            session.call("AnswerAlert", {1000});
            EXPECT_EQ(session.get("catalogingInProgress"), QVariant(1u));
            session.call("Quit");
            session.nextSignal("AlertShown");
            EXPECT_EQ(session.call("AnswerAlert", {1001}), QVariant());
        } else {
            session.signalProgram(way);
        }
        ASSERT_EQ(session.waitForEnd(), 0) << way;
        // Helpers may need a moment longer than the program itself, so this is polled.
        EXPECT_TRUE(eventually([&] { return session.processes().isEmpty(); })) << way;
        EXPECT_EQ(filesOf(session), files) << way;

        // The program stays running at the end of a round, because the next round begins by
        // writing its comment.
        session.start();
        EXPECT_EQ(session.get("numCatalogs"), QVariant(1u));
        EXPECT_EQ(firstComment(session), QVariant(QString::number(way)));
    }
}

TEST(Lifecycle, QuittingWhileTheDatabaseIsReadOrSearchedLosesNoCatalog)
{
    constexpr uint catalogs = 2000;
    Session session;
    session.start();
    session.catalog(session.makeFolder("Work", {"one.txt"}));
    session.call("Quit");
    ASSERT_EQ(session.waitForEnd(), 0);
    const QString file = QDir(session.databaseFolder()).entryInfoList({"*.tavrolind7"}).value(0).filePath();
    // Starts at 1 because the original counts too: 1999 copies and one original make 2000
    // catalogs.
    for (uint i = 1; i < catalogs; ++i)
        ASSERT_TRUE(QFile::copy(file, session.databaseFolder() + QString("/%1.tavrolind7").arg(i)));
    const QStringList files = filesOf(session);

    for (const bool searching : {false, true}) {
        // Without the cache the start cannot profit from an earlier run and has to read the
        // catalogs themselves.
        QDir(session.path("cache")).removeRecursively();
        session.start({}, searching);
        if (searching)
            session.ask("SimpleFind", {"one", QVariantMap()});
        EXPECT_EQ(session.call("Quit"), QVariant());
        ASSERT_EQ(session.waitForEnd(), 0);
        EXPECT_EQ(filesOf(session), files);

        // An undisturbed start counts the catalogs, which would show any that the interrupted one
        // had lost.
        session.start();
        EXPECT_EQ(session.get("numCatalogs"), QVariant(catalogs));
        session.call("Quit");
        ASSERT_EQ(session.waitForEnd(), 0);
    }
}

TEST(Lifecycle, NothingIsLostWhenTheDisplayGoesAway)
{
    QProcess display;
    // Xvfb picks a free number and writes it to its output once it is ready. Waiting for that line
    // therefore also waits for the server, and "99" with its line break becomes ":99".
    display.start("Xvfb", {"-displayfd", "1"});
    ASSERT_TRUE(display.waitForReadyRead(120'000));
    Session session;
    session.start({"-platform", "xcb", "-display", ':' + display.readLine().trimmed()});
    session.catalog(session.makeFolder("Work", {"one.txt"}));
    comment(session, "last words");
    // The program loses its connection without being asked to quit, yet must save the comment and
    // end with 0.
    display.terminate();
    display.waitForFinished();
    EXPECT_EQ(session.waitForEnd(), 0);

    session.start();
    EXPECT_EQ(firstComment(session), QVariant("last words"));
}
