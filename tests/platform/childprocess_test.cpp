/*
 * Checks the starting of programs, the exchange of data with them, and their end. The function
 * runChild does it all in one call with a time limit, while a ChildProcess from startShell is
 * read, written and waited for step by step. Small shell scripts produce the difficult cases, such
 * as tools that outlive their shell. Several tests look at process numbers and groups to verify
 * that nothing stays behind.
 */
#include "platform/system/childprocess.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QFile>
#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using platform::ChildProcess;
using platform::runChild;

static std::unique_ptr<ChildProcess> startShell(const QString &script, int pipes)
{
    return ChildProcess::start("/bin/sh", {"-c", script}, pipes);
}

// The process state follows the name in parentheses, so ") Z" finds a zombie.
static bool runs(qint64 pid)
{
    QFile status("/proc/" + QString::number(pid) + "/stat");
    return status.open(QFile::ReadOnly) && !status.readAll().contains(") Z"); // a zombie has ended
}

// Asks repeatedly because these processes are children of the shell, so this program can't wait
// for them directly.
static bool endsSoon(qint64 pid)
{
    const QDeadlineTimer deadline(5000);
    while (!deadline.hasExpired() && runs(pid))
        ::usleep(2000);
    return !runs(pid);
}

TEST(ChildProcess, RunsAProgramToItsEnd)
{
    // A program ended by a signal gives 128 plus its number, as in a shell.
    const struct {
        const char *script;
        int exitCode;
        const char *output, *errors;
    } cases[] = {
        {"echo out; echo err >&2; exit 3", 3, "out\n", "err\n"},
        {"kill -9 $$", 128 + 9, "", ""},
        {"cat", 0, "", ""}, // has no input, and must not wait for any
        {"printf %s \"$1\"", 0, "a b;\"$HOME\"", ""},
    };
    for (const auto &c : cases) {
        // The argument after the script is $0, so the unusual text becomes $1. It must arrive
        // unchanged, without a shell splitting or expanding it.
        const auto result = runChild("sh", {"-c", c.script, "sh", "a b;\"$HOME\""}, 10'000);
        EXPECT_EQ(result.exitCode, c.exitCode) << c.script;
        EXPECT_EQ(result.output, c.output);
        EXPECT_EQ(result.errors, c.errors);
    }
    EXPECT_EQ(runChild("/no/such/program", {}, 1000).exitCode, -1);
}

TEST(ChildProcess, WritesAndReadsAtTheSameTime)
{
    const QByteArray much(3'000'000, 'x'); // more than fits into a pipe
    // Writing everything before reading would block both sides: cat stops reading once its own
    // output pipe is full.
    const auto same = runChild("cat", {}, 30'000, much.size(), much);
    EXPECT_EQ(same.exitCode, 0);
    EXPECT_TRUE(same.output == much);
    EXPECT_EQ(runChild("true", {}, 30'000, 100, much).exitCode, 0); // doesn't read its input
    // One byte more than the permitted output makes the call fail instead of returning a shortened
    // result.
    EXPECT_EQ(runChild("cat", {}, 30'000, much.size() - 1, much).exitCode, -1);
}

TEST(ChildProcess, EndsWithItsToolsAfterATimeout)
{
    QElapsedTimer time;
    time.start();
    // The shell prints the number of its background tool and then waits for it, so the time limit
    // ends both. The output from before the limit must still be returned.
    const auto result = runChild("sh", {"-c", "sleep 60 & echo $!; wait"}, 200);
    EXPECT_EQ(result.exitCode, -1);
    EXPECT_LT(time.elapsed(), 5000);
    ASSERT_GT(result.output.toInt(), 0);
    EXPECT_TRUE(endsSoon(result.output.toInt()));

    // We don't wait for a tool left behind by a program that has exited either.
    const auto left = runChild("sh", {"-c", "sleep 60 & echo $!"}, 30'000);
    // The shell itself has ended normally, although sleep still holds the other end of the output
    // pipe. Waiting for that pipe to close would take a minute.
    EXPECT_EQ(left.exitCode, 0);
    EXPECT_LT(time.elapsed(), 10'000);
    EXPECT_TRUE(endsSoon(left.output.toInt()));
}

TEST(ChildProcess, ReturnsOutputFromBeforeTheEnd)
{
    const auto child =
        startShell("read line; printf '%s!' $line", ChildProcess::Input | ChildProcess::Output);
    ASSERT_TRUE(child);
    char answer[8];
    qsizetype done = 0;
    // The script is still waiting for a line, so there is nothing to read yet. A timeout must
    // leave the child usable for the following calls.
    EXPECT_EQ(child->read(answer, 4, &done, 10), ETIMEDOUT);
    EXPECT_EQ(child->wait(0), -1);
    EXPECT_EQ(child->write("abc\n", 1000), 0);
    EXPECT_EQ(child->read(answer, 4, &done, 5000), 0);
    EXPECT_EQ(QByteArray(answer, 4), "abc!");
    // The end of the output is reported as EPIPE with no bytes, unlike the timeout above.
    EXPECT_EQ(child->read(answer, 4, &done, 5000), EPIPE);
    EXPECT_EQ(done, 0);
    EXPECT_EQ(child->wait(5000), 0);
    EXPECT_FALSE(child->running());
    EXPECT_EQ(child->write("x", 1000), EPIPE); // must not end this program with a signal
}

TEST(ChildProcess, SharesNoPipeWithOtherChildren)
{
    const auto first = startShell("cat; echo end", ChildProcess::Input | ChildProcess::Output);
    const auto second = startShell("sleep 60", ChildProcess::Input | ChildProcess::Output);
    ASSERT_TRUE(first && second);
    first->closeInput(); // works only if no other child has the pipe
    char answer[4];
    qsizetype done = 0;
    // The script writes "end" and a line break, exactly 4 bytes, once cat has seen the end of its
    // input.
    EXPECT_EQ(first->read(answer, 4, &done, 5000), 0);
    // A handle may be used and destroyed on another thread than the one that made it.
    int status = 0;
    std::thread([&] {
        second->terminate();
        status = second->wait(5000);
    }).join();
    // The status shows that terminate doesn't ask the program to end, but kills it.
    EXPECT_EQ(status, 128 + SIGKILL);
}

TEST(ChildProcess, CanUseASocketAndSeekInItsInput)
{
    // The socket is descriptor 3 in the child, and "a song" is its standard input. First tail
    // sends "ong", then head returns the "hi" that it gets through the same socket, which makes
    // "onghi".
    const auto child = ChildProcess::start(
        "/bin/sh", {"-c", "tail -c 3 >&3; head -c 2 <&3 >&3"}, ChildProcess::Socket, {}, "a song");
    ASSERT_TRUE(child);
    EXPECT_EQ(child->write("hi", 1000), 0);
    char answer[5];
    qsizetype done = 0;
    EXPECT_EQ(child->read(answer, sizeof answer, &done, 5000), 0);
    EXPECT_EQ(QByteArray(answer, done), "onghi");
    EXPECT_EQ(child->read(answer, 1, &done, 5000), EPIPE);
}

TEST(ChildProcess, ChildrenHaveTheDefaultSignals)
{
    // This must end with SIGPIPE when nobody reads its output anymore, instead of writing forever.
    const auto result = runChild("sh", {"-c", "(yes; echo $? >&2) | head -c 1"}, 10'000);
    // An ignored signal stays ignored in a new program, so a child must not inherit that from us.
    // The shell reports 128 + 13 = 141 for yes.
    EXPECT_EQ(result.errors.toInt(), 128 + SIGPIPE);
}

TEST(ChildProcess, CanRunWithoutANetwork)
{
    // The script's exit code tells whether a socket of this family could be created: 0 if so,
    // otherwise 7, which can't be confused with a failed start.
    const auto makeSocket = [](int family) {
        return QStringList{"-e", "exit(socket(S, $ARGV[0], 1, 0) ? 0 : 7)", QString::number(family)};
    };
    EXPECT_EQ(platform::runOffline("perl", makeSocket(AF_INET), 60'000).exitCode, 7);
    EXPECT_EQ(platform::runOffline("perl", makeSocket(AF_INET6), 60'000).exitCode, 7);
    EXPECT_EQ(platform::runOffline("perl", makeSocket(AF_UNIX), 60'000).exitCode, 0) << "sound and screen";
    EXPECT_EQ(runChild("perl", makeSocket(AF_INET), 60'000).exitCode, 0) << "only this process is restricted";
}

TEST(ChildProcess, FindsPrograms)
{
    EXPECT_TRUE(platform::findProgram("sh").endsWith("/sh"));
    EXPECT_TRUE(platform::findProgram("no such program").isNull());
}

TEST(ChildProcess, KeepsToolsInTheirHelpersProcessGroup)
{
    // The group is read before the handle is destroyed at the end of the function. A failed start
    // gives 0, which isn't the number of a group.
    const auto group = [] {
        const auto child = startShell("sleep 60", 0);
        return child ? ::getpgid(child->pid()) : 0;
    };
    EXPECT_NE(group(), ::getpgrp());
    const auto helper = [&] {
        ChildProcess::keepToolsInOurGroup();
        ::_exit(group() == ::getpgrp() ? 0 : 1); // ending the tool must not end the helper
    };
    // EXPECT_EXIT runs the helper in a process of its own, so the changed setting doesn't affect
    // the other tests.
    EXPECT_EXIT(helper(), testing::ExitedWithCode(0), "");
}
