/*
 * Runs two instances of the program against one shared database folder and checks that comments
 * accepted by either one end up in the catalog file on the disk. The fixture lets the first
 * program catalog a folder and then points the second at the first one's database. One test
 * follows a fixed script of edits and signals. The other takes random steps and keeps its own
 * record of accepted comments, which it compares with the saved file each time a program ends.
 */
#include "session.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/storage/catalogstorage.h"

#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QDir>
#include <QTest>
#include <csignal>
#include <gtest/gtest.h>
#include <iostream>
#include <random>

// Two real programs, as if on two computers, edit the same catalog in a shared database folder.
namespace {
// A program that ends with this status makes no promise about its comments, so checkEnd() then
// takes over whatever the file holds.
constexpr int statusWithUnsavedChanges = 3;

class Colleague : public Session {
public:
    QString catalogID() const { return get("catalogList").toStringList().value(0); }
    QStringList files() const { return elements(catalogID(), "allFiles"); }
    QString nameOf(const QString &id) const { return call("GetValue", {id, "name"}).toString(); }
    // The call counts as accepted when it returns no value; any valid reply is taken as a refusal.
    bool change(const QString &id, const QString &key, const QString &value) const
    {
        return !call("SetValue", {id, key, QVariant::fromValue(QDBusVariant(value))}).isValid();
    }

    bool isEnding = false;
    // Cleared in checkEnd(), once the comments have moved on to m_expected.
    QMap<QString, QString> comments; // by file name: those it accepted since its start
};

class TwoPrograms : public testing::Test {
protected:
    static constexpr int fileCount = 60;

    // The first program has to catalog the folder before the second switches to its database, and
    // the wait for the signal ensures that the second has loaded it before a test begins.
    void SetUp() override
    {
        QStringList names;
        // Two digits with a leading zero, as in "file 07", keep the names in numerical order.
        for (int i = 0; i < fileCount; ++i)
            names << QString("file %1").arg(i, 2, 10, QChar('0')); // all with the same size and date
        disk = first.makeFolder("Disk", names);
        first.start();
        second.start();
        first.catalog(disk);
        ASSERT_EQ(second.call("SetDatabaseFolderPath", {first.databaseFolder()}), QVariant(0));
        second.nextSignal("DatabaseLoaded");
    }
    QStringList catalogFiles() const { return QDir(first.databaseFolder()).entryList({"*.tavrolind7"}); }
    // By file name. Reads again if the other program renames the catalog at that moment.
    QMap<QString, QString> savedComments() const
    {
        // Reads the file itself rather than asking a program, so it sees what has really been
        // saved. Listing and opening are two steps, and a rename between them makes the open fail,
        // hence the retries.
        CatalogRef catalog;
        ItemData data;
        EXPECT_TRUE(eventually([&] {
            const QString path = first.databaseFolder() + '/' + catalogFiles().value(0);
            if (CatalogStorage::open(path, 0, &catalog) != 0)
                return false;
            catalog->setPlace(0, "any", path);
            return catalog->load(&data) == 0;
        }));
        QMap<QString, QString> found;
        for (const flexRecord &field : data.fields) {
            // Files without a comment don't get into the map, so value() returns an empty string
            // for them.
            if (field.field == ItemField::Comment)
                found.insert(itemName(data, field.id), QString::fromUtf8(field.data));
        }
        return found;
    }

    Colleague first, second;
    QString disk;
};

// Each program comments on its own half of the files, so a file must have the last comment that was accepted.
class TwoProgramsAtRandom : public TwoPrograms {
protected:
    void step(Colleague &one)
    {
        if (one.heardSignal("AlertShown")) // it asks whether to quit during an update
            one.ask("AnswerAlert", {1001});
        while (const auto done = one.heardSignal("CatalogingDone"))
            ++m_counts["updates ended with " + done->value(1).toString()];
        // While one program is ending it gets no more work, but the other goes on editing. The end
        // is checked in the first step that finds the program gone, and it starts again right
        // after.
        if (one.isEnding) {
            if (!one.hasEnded())
                return;
            checkEnd(one);
            return one.start();
        }
        // Of 40 values, 22 lead to a comment, 8 to a rename, 9 to an update and 1 to an end, so a
        // program usually collects a number of comments before it has to save them.
        const int dice = int(m_random() % 40);
        if (dice < 22)
            comment(one);
        else if (dice < 30)
            m_counts["renames"] += one.change(one.catalogID(), "name", "Disk " + QString::number(++m_serial));
        else if (dice < 39)
            update(one);
        else
            end(one);
    }
    void comment(Colleague &one)
    {
        const QStringList files = one.files();
        if (files.isEmpty()) // the other program has renamed the catalog, and this one hasn't noticed yet
            return;
        const QString id = files[m_random() % files.size()], name = one.nameOf(id);
        // The first program takes even last digits and the second odd ones: "file 07" gives 7 % 2
        // = 1, which only matches the second. Files named "added" belong to neither.
        if (!name.startsWith("file ") || name.right(1).toInt() % 2 != (&one == &second))
            return;
        // The serial number makes each text unique, so a comment found in the file can be traced
        // to the one call that set it.
        const QString text = "comment " + QString::number(++m_serial);
        if (!one.change(id, "comment", text))
            return;
        ++m_counts["comments"];
        // An update can change the IDs between two calls of a script. Then it is unknown which file got the
        // comment.
        if (one.nameOf(id) == name && one.call("GetValue", {id, "comment"}) == text)
            one.comments.insert(name, text);
        else
            m_ofUnknownFile << text;
        // Recorded for uncertain comments too.
        m_meantFor.insert(text, name);
    }
    void update(Colleague &one)
    {
        const QString name = "added " + QString::number(m_random() % 8); // sorts first, so all IDs change
        // Removes the file if it is there and creates it otherwise, so the folder differs at each
        // update.
        if (!QFile::remove(disk + '/' + name))
            first.makeFolder("Disk", {name});
        one.call("UpdateCatalog", {one.catalogID()});
    }
    void end(Colleague &one)
    {
        one.isEnding = true;
        if (m_random() % 2)
            one.ask("Quit");
        else
            one.signalProgram(SIGTERM);
    }
    void checkEnd(Colleague &one)
    {
        const int status = one.waitForEnd();
        ++m_counts["ends with status " + QString::number(status)];
        EXPECT_TRUE(status == 0 || status == statusWithUnsavedChanges) << status;
        const QMap<QString, QString> saved = savedComments();
        // Status 0 promises that all accepted comments are saved. Otherwise the saved text becomes
        // the expectation, so that later checks still notice if it gets lost.
        for (const auto &[name, text] : one.comments.asKeyValueRange())
            m_expected.insert(name, status == 0 ? text : saved.value(name));
        one.comments.clear();
        one.isEnding = false;

        const Colleague &other = &one == &first ? second : first;
        for (const auto &[name, text] : m_expected.asKeyValueRange()) {
            // Leaves out files for which the other program has accepted comments since its start,
            // as it may not have saved them yet, and files whose saved text may have landed there
            // by a change of IDs.
            if (!other.comments.contains(name) && !m_ofUnknownFile.contains(saved.value(name))) {
                EXPECT_EQ(saved.value(name), text) << qPrintable(name);
            }
        }
        // Whatever was lost or kept, no comment may turn up at a file other than the one it was
        // meant for.
        for (const auto &[name, text] : saved.asKeyValueRange())
            EXPECT_TRUE(m_meantFor.value(text) == name || m_ofUnknownFile.contains(text)) << qPrintable(text);
    }

    std::mt19937 m_random{std::random_device()()};
    int m_serial = 0;
    // Lasts through restarts of both programs, unlike their own lists.
    QMap<QString, QString> m_expected; // by the name of the file
    QMap<QString, QString> m_meantFor; // by the comment
    QStringList m_ofUnknownFile;
    QMap<QString, int> m_counts;
};
}

TEST_F(TwoPrograms, ASignalSavesAsQuitDoes)
{
    ASSERT_TRUE(first.change(first.files().value(0), "comment", "first"));
    ASSERT_TRUE(second.change(second.files().value(1), "comment", "second"));
    ASSERT_TRUE(first.change(first.catalogID(), "name", "Renamed"));
    ASSERT_TRUE(first.change(first.files().value(2), "comment", "third"));
    first.signalProgram(SIGTERM);
    second.signalProgram(SIGTERM);
    EXPECT_EQ(first.waitForEnd(), 0);
    EXPECT_EQ(second.waitForEnd(), 0);
    // The map is sorted by file name, so the texts come in the order of the files. The second one
    // must have survived the rename by the first program.
    EXPECT_EQ(savedComments().values(), QStringList({"first", "second", "third"}));

    second.start();
    ASSERT_TRUE(second.change(second.files().value(0), "comment", "kept on this computer"));
    // Moving the folder away makes the database unreachable while the second program still has a
    // change to save. It must end with status 0 all the same and bring the comment into the folder
    // after its next start.
    ASSERT_TRUE(QFile::rename(first.databaseFolder(), first.path("unmounted")));
    second.signalProgram(SIGTERM);
    EXPECT_EQ(second.waitForEnd(), 0);
    ASSERT_TRUE(QFile::rename(first.path("unmounted"), first.databaseFolder()));
    second.start();
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return savedComments().values().contains("kept on this computer"); }, 60'000));
}

// Runs for TAVROLIND_FUZZ_SECONDS seconds.
TEST_F(TwoProgramsAtRandom, EveryAcceptedCommentIsSavedOrReported)
{
    // Without the variable the value is 0, so the test takes 3 seconds.
    const QDeadlineTimer time(1000 * std::max(3, qEnvironmentVariableIntValue("TAVROLIND_FUZZ_SECONDS")));
    while (!time.hasExpired() && !HasFailure()) {
        step(m_random() % 2 ? first : second);
        QTest::qWait(int(m_random() % 5));
    }
    for (Colleague *one : {&first, &second}) {
        if (!one->hasEnded())
            one->signalProgram(SIGTERM);
    }
    // The first check still skips files that the second program has commented on. By the second
    // check both lists are empty, so it covers all expected comments except those overwritten by
    // uncertain ones.
    checkEnd(first);
    checkEnd(second);
    // The renames by both programs must not leave a second copy of the catalog behind.
    EXPECT_EQ(catalogFiles().size(), 1);
    m_counts["comments of an unknown file"] = int(m_ofUnknownFile.size());
    for (const auto &[what, count] : m_counts.asKeyValueRange())
        std::cout << count << ' ' << qPrintable(what) << '\n';
}
