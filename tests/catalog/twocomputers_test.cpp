/*
 * Runs two copies of the other_computer program and checks that what one changes in the shared
 * database also shows up in the other. Commands go to a process as lines on its standard input,
 * and the test reads one line of reply for each, so every tell needs its answer; ask does both. A
 * test usually changes something through one computer, then asks both to "show" again and again
 * until the expected text appears or the time is over.
 */
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

// Two processes on one database folder, each with its own home folder; see othercomputer/main.cpp.
namespace {
constexpr int patience = 60'000; // milliseconds

class Computer {
public:
    explicit Computer(const QString &database)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char *name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
            environment.insert(name, m_home.path());
        m_process.setProcessEnvironment(environment);
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start(QCoreApplication::applicationDirPath() + "/other_computer", {database});
    }
    ~Computer()
    {
        // No quit command is sent: the end of its input has to make the process finish by itself,
        // and with exit code 0.
        m_process.closeWriteChannel();
        EXPECT_TRUE(m_process.waitForFinished(patience));
        EXPECT_EQ(m_process.exitCode(), 0);
    }

    void tell(const std::string &command)
    {
        m_process.write((command + '\n').c_str());
        m_process.waitForBytesWritten(patience);
    }
    std::string answer()
    {
        // A reply may already be in the buffer, so canReadLine comes before the wait for new data,
        // and the loop goes on because a line can arrive in pieces. After a timeout, readLine
        // returns what there is, so the caller's comparison fails instead of the test hanging.
        while (!m_process.canReadLine() && m_process.waitForReadyRead(patience)) { }
        return m_process.readLine().trimmed().toStdString();
    }
    std::string ask(const std::string &command) { return tell(command), answer(); }

    // Waits until the computer shows what is expected. Returns what it shows last.
    std::string settled(const std::string &expected)
    {
        const QDeadlineTimer deadline(patience);
        std::string shown;
        while ((shown = ask("show")) != expected && !deadline.hasExpired())
            QThread::msleep(10);
        return shown;
    }

private:
    // Declared before the process, so the folder exists when the process starts and is deleted
    // only after it has ended.
    QTemporaryDir m_home;
    QProcess m_process;
};

class TwoComputers : public testing::Test {
protected:
    void bothShow(const std::string &expected)
    {
        // ASSERT only leaves this helper, not the test. Callers that must stop wrap the call in
        // ASSERT_NO_FATAL_FAILURE.
        ASSERT_EQ(first.settled(expected), expected);
        ASSERT_EQ(second.settled(expected), expected);
    }

    // Must stay above the computers: they get its path when they are made, and both have ended
    // before it is deleted.
    QTemporaryDir database;
    Computer first{database.path()}, second{database.path()};
};
}

TEST_F(TwoComputers, EachFollowsTheOther)
{
    // In the shown text, "write|a|one" fills the place before the comma, as in Disk(one,). Folders
    // end in a slash and have their comment in the parentheses, as in Box/(old). An empty last
    // part means the top level, or no comment: "move|Card|" takes Card out of Shelf.
    const struct {
        Computer &who;
        std::vector<std::string> commands;
        const char *shown;
    } steps[] = {
        {first, {"add|Disk"}, "Disk(,)"},
        {second, {"add folder|Shelf", "add|Card|Shelf"}, "Disk(,) Shelf/() Shelf/Card(,)"},
        {first, {"write|a|one", "save"}, "Disk(one,) Shelf/() Shelf/Card(,)"},
        {second, {"rename|Disk|Tape"}, "Shelf/() Shelf/Card(,) Tape(one,)"},
        {first, {"move|Tape|Shelf", "move|Card|"}, "Card(,) Shelf/() Shelf/Tape(one,)"},
        {second, {"rename folder|Shelf|Box", "comment folder|Box|old"}, "Box/(old) Box/Tape(one,) Card(,)"},
        {first, {"add folder|Attic", "move folder|Box|Attic", "comment folder|Box|"},
            "Attic/() Attic/Box/() Attic/Box/Tape(one,) Card(,)"},
        {first, {"delete|Card"}, "Attic/() Attic/Box/() Attic/Box/Tape(one,)"},
        {second, {"delete folder|Attic"}, ""},
    };
    for (const auto &step : steps) {
        for (const std::string &command : step.commands)
            ASSERT_EQ(step.who.ask(command), "0") << command;
        ASSERT_NO_FATAL_FAILURE(bothShow(step.shown));
    }
}

TEST_F(TwoComputers, UnsavedEditsFollowTheCatalogWhereverTheOtherMovesIt)
{
    ASSERT_EQ(first.ask("add|Disk 0"), "0");
    ASSERT_EQ(first.ask("add folder|Shelf"), "0");
    ASSERT_NO_FATAL_FAILURE(bothShow("Disk 0(,) Shelf/()"));
    ASSERT_EQ(first.ask("write|a|unsaved"), "0");
    constexpr int rounds = 30;
    // Odd rounds move the catalog into Shelf and even ones back out, so after round 30 it is at
    // the top level as "Disk 30". All this time, first has an edit that it was never told to save.
    for (int n = 1; n <= rounds; ++n) {
        const std::string name = "Disk " + std::to_string(n);
        ASSERT_EQ(second.ask("rename|Disk " + std::to_string(n - 1) + '|' + name), "0");
        ASSERT_EQ(second.ask("move|" + name + (n % 2 ? "|Shelf" : "|")), "0");
    }
    EXPECT_EQ(first.ask("may quit"), "0");
    bothShow("Disk 30(unsaved,) Shelf/()");
}

TEST_F(TwoComputers, BothCanEditOneCatalogAtTheSameMoment)
{
    ASSERT_EQ(first.ask("add|Disk"), "0");
    ASSERT_NO_FATAL_FAILURE(bothShow("Disk(,)"));
    for (int n = 1; n <= 20; ++n) {
        const std::string text = std::to_string(n);
        ASSERT_EQ(first.ask("write|a|" + text), "0");
        ASSERT_EQ(second.ask("write|b|" + text), "0");
        // Both commands are sent before either answer is read, so the two processes work at the
        // same time. With ask, second would begin only after first had finished.
        first.tell("may quit");
        second.tell("may quit");
        ASSERT_EQ(first.answer(), "0");
        ASSERT_EQ(second.answer(), "0");
        ASSERT_NO_FATAL_FAILURE(bothShow("Disk(" + text + ',' + text + ')'));
    }
}
