/*
 * Lets several processes compete for a LockFile, and writes lock files by hand to imitate another
 * computer. The lock is a file whose content tells who has it and which its owner keeps extending
 * as a sign of life. It can be taken over when its process has ended, or when a foreign owner has
 * been silent for too long. Child processes leave through _exit, so no destructor releases their
 * locks or deletes the shared folder.
 */
#include "support/filecontent.h"

#include "platform/files/lockfile.h"
#include "platform/system/processname.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {
using namespace std::chrono_literals;
using platform::LockFile;

class Locks : public testing::Test {
protected:
    // The limit is static and would otherwise stay at 300 ms for later tests.
    ~Locks() override { LockFile::setLongestSilence(10min); }

    QStringList files() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden); }

    const QTemporaryDir folder;
    const QString file = folder.filePath("lock");
    // Contains our own process number, so that a comparison of the number alone would take a
    // foreign lock for one of ours.
    const QByteArray path = file.toUtf8();
    const QByteArray otherComputer =
        "0123 abcdef/another boot/pid:[1]/" + QByteArray::number(::getpid()) + "/1\n";
};

// Starts a process that does the work and exits without releasing its locks.
pid_t beginProcess(const std::function<void()> &work)
{
    const pid_t child = ::fork();
    if (child == 0) {
        work();
        ::_exit(0);
    }
    return child;
}

// The same, but created before this process takes a lock. Afterwards, another thread takes care of the lock,
// and a fork could leave that thread's mutex locked forever in the new process.
class PreparedProcess {
public:
    explicit PreparedProcess(const std::function<void()> &work)
    {
        EXPECT_EQ(::pipe(m_signal), 0);
        m_child = beginProcess([&] {
            char signal = 0;
            ::close(m_signal[1]);
            // Blocks until begin() sends its byte. If the write end is closed everywhere without
            // that, read returns 0 and the process exits without doing the work. For this the
            // child must first close its own copy of the write end.
            if (::read(m_signal[0], &signal, 1) == 1)
                work();
        });
    }
    ~PreparedProcess()
    {
        ::close(m_signal[0]);
        ::close(m_signal[1]);
    }
    PreparedProcess(const PreparedProcess &) = delete;

    pid_t begin()
    {
        // The byte sent is the terminating zero of the empty string.
        EXPECT_EQ(::write(m_signal[1], "", 1), 1);
        return m_child;
    }

private:
    int m_signal[2] = {};
    pid_t m_child = 0;
};

// Returns the raw status, which is 0 only after a normal exit with code 0. It stays -1 if there is
// nothing to wait for; the argument -1 accepts any child.
int waitFor(pid_t child)
{
    int status = -1;
    ::waitpid(child, &status, 0);
    return status;
}
}

TEST_F(Locks, OnlyOneCanHaveIt)
{
    // The answer comes back as the exit code: 0 means that the lock was refused as expected.
    PreparedProcess other([&] { ::_exit(LockFile().take(path) == EBUSY ? 0 : 1); });
    LockFile first, second;
    ASSERT_EQ(first.take(path), 0);
    EXPECT_EQ(second.take(path), EBUSY);
    EXPECT_TRUE(first.isOurs());
    EXPECT_EQ(waitFor(other.begin()), 0);
    first.release();
    EXPECT_EQ(second.take(path), 0);
    second.release();
    EXPECT_EQ(files(), QStringList());
}

TEST_F(Locks, AProcessThatHasEndedLosesIt)
{
    const auto takeIt = [&] { ::_exit((new LockFile)->take(path)); };
    PreparedProcess first(takeIt), second(takeIt);
    for (const bool isWaitedFor : {true, false}) {
        const pid_t child = (isWaitedFor ? first : second).begin();
        siginfo_t ended;
        // WNOWAIT leaves the second child as a zombie, whose process number still exists. It must
        // count as ended just like the first, which is gone completely.
        ASSERT_EQ(::waitid(P_PID, id_t(child), &ended, WEXITED | (isWaitedFor ? 0 : WNOWAIT)), 0);
        ASSERT_EQ(ended.si_status, 0);
        ASSERT_EQ(files(), QStringList("lock"));
        // The temporary object gives the lock back at the end of the statement, so the next round
        // starts without a file.
        EXPECT_EQ(LockFile().take(path), 0);
        if (!isWaitedFor)
            waitFor(child);
    }
}

TEST_F(Locks, AnotherComputerKeepsItWhileItShowsSignsOfLife)
{
    writeFile(file, otherComputer);
    EXPECT_EQ(LockFile().take(path), EBUSY);
    LockFile::setLongestSilence(300ms);
    // Ten rounds of 50 ms exceed the limit of 300 ms, but each one extends the file, so the owner
    // never seems silent for long enough.
    for (int i = 0; i < 10; ++i) {
        writeFile(file, contentOf(file) + '.');
        EXPECT_EQ(LockFile().take(path), EBUSY);
        std::this_thread::sleep_for(50ms);
    }
    std::this_thread::sleep_for(300ms);
    LockFile lock;
    EXPECT_EQ(lock.take(path), 0);

    const qint64 size = QFile(file).size();
    // Now this process is the owner, so it must extend the file by itself.
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile(file).size() > size + 2; }, 10'000));
}

TEST_F(Locks, LosingItIsNoticed)
{
    LockFile lock;
    ASSERT_EQ(lock.take(path), 0);
    writeFile(file, otherComputer);
    EXPECT_FALSE(lock.isOurs());
    // The file belongs to someone else by now, so releasing must not delete it.
    lock.release();
    EXPECT_EQ(contentOf(file), otherComputer);
}

TEST_F(Locks, OtherThingsWithItsNameAreRemoved)
{
    const std::function<bool()> intruders[] = {
        [&] { return writeFile(file, ""), true; }, // after a power cut
        [&] { return writeFile(file, otherComputer.first(9)), true; },
        [&] { return QFile::link("nowhere", file); },
        [&] { return QDir().mkdir(file); },
    };
    for (const auto &intrude : intruders) {
        ASSERT_TRUE(intrude());
        // The difference of the addresses is the index of the intruder, shown if the check fails.
        EXPECT_EQ(LockFile().take(path), 0) << &intrude - intruders;
    }
    EXPECT_EQ(files(), QStringList());
}

// Many processes increase a number in a file. Each one exits without releasing the lock.
TEST_F(Locks, ManyProcessesTakeItOverFromEachOther)
{
    constexpr int processes = 40, together = 8, steps = 10;
    const QString counter = folder.filePath("counter");
    writeFile(counter, "0");
    // Reading and writing the counter are separate steps, so if two processes ever had the lock
    // together, an increase could be lost and the total would fall short of 40 * 10 = 400.
    const auto count = [&] {
        for (int i = 0; i < steps; ++i) {
            auto *lock = new LockFile; // never released
            while (lock->take(path) != 0)
                ::usleep(500);
            writeFile(counter, QByteArray::number(contentOf(counter).toInt() + 1));
            // The last step keeps the lock, so the next process has to take it over from one that
            // has ended.
            if (i < steps - 1)
                lock->release();
        }
    };
    int ended = 0;
    for (int begun = 0; begun < processes; ++begun) {
        // From the ninth process on, one must end before another begins, which keeps at most 8
        // running. This loop waits for 32 of them and the next one for the other 8; only those
        // with status 0 are counted.
        ended += begun >= together && waitFor(-1) == 0;
        beginProcess(count);
    }
    while (ended < processes && waitFor(-1) == 0)
        ++ended;
    EXPECT_EQ(ended, processes);
    EXPECT_EQ(contentOf(counter).toInt(), processes * steps);
    // The last process to finish also left its lock behind, and nobody came after it to take it
    // over.
    LockFile::removeAbandoned(path);
    EXPECT_EQ(files(), QStringList("counter"));
}
