/*
 * Starts programs with posix_spawnp() and exchanges data with them through pipes that never block,
 * so that poll() and a deadline limit each transfer. ChildProcess::start() lets Launch collect the
 * child's files and options, then records the process ID in Children, where endAll() finds what it
 * has to kill. running() notices that a child has ended: it kills the rest of the group, removes
 * the ID from Children and keeps the exit code. wait(), terminate() and finish() rely on it.
 * runChild() and runOffline() go through the whole sequence and return a ChildResult.
 */
#include "platform/system/childprocess.h"

#include "platform/system/confinement.h"

#include <QDeadlineTimer>
#include <QStandardPaths>
#include <QVarLengthArray>
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <set>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace platform {

// Read by start() for each child and by endAll() for all of them, so it must be set before the
// first child starts. A child that already leads its own group would otherwise be killed by
// endAll() without its tools.
static std::atomic<bool> toolsStayInOurGroup = false;

void ChildProcess::keepToolsInOurGroup()
{
    toolsStayInOurGroup = true;
}

// Children that we haven't waited for. Until we do, the system doesn't reuse their process IDs.
struct Children {
    std::mutex mutex;
    std::set<pid_t> alive;

    static Children &all()
    {
        // Never deleted, because other threads may still start or end children while the program
        // quits.
        static auto *children = new Children;
        return *children;
    }
    // Call this before the waitpid() that releases the ID. In the other order, endAll() could kill
    // an unrelated process that has received the same number in between.
    static void forget(pid_t pid)
    {
        const std::lock_guard lock(all().mutex);
        all().alive.erase(pid);
    }
};

void ChildProcess::endAll()
{
    Children &children = Children::all();
    // Stays locked on purpose. start() holds this lock while it launches and records a child, so
    // none can be missed here or added later.
    children.mutex.lock();
    // All children are killed before the first wait, so they end at the same time and share the
    // five seconds below. A negative number addresses a whole process group.
    for (const pid_t pid : children.alive)
        ::kill(toolsStayInOurGroup ? pid : -pid, SIGKILL);
    // A child may hang on a broken disk, but that must not keep people from quitting.
    const QDeadlineTimer deadline(5000);
    for (const pid_t pid : children.alive) {
        while (::waitpid(pid, nullptr, WNOHANG) == 0 && !deadline.hasExpired())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

// Sets the number to -1, so that closing twice does nothing and can't hit a file that has received
// the same number since.
static void closeEnd(int *end)
{
    if (*end >= 0)
        ::close(*end);
    *end = -1;
}

// The standard files of a child, and the options for starting it.
class Launch {
public:
    Launch()
    {
        ::posix_spawn_file_actions_init(&m_files);
        ::posix_spawnattr_init(&m_attributes);
    }
    ~Launch()
    {
        // The child has its own copies by now. If ours stayed open, we would hold the writing end
        // of its output, and reading would never reach the end.
        for (int end : m_childEnds)
            ::close(end);
        ::posix_spawnattr_destroy(&m_attributes);
        ::posix_spawn_file_actions_destroy(&m_files);
    }
    Launch(const Launch &) = delete;

    void useNull(int standard)
    {
        ::posix_spawn_file_actions_addopen(
            &m_files, standard, "/dev/null", standard ? O_WRONLY : O_RDONLY, 0);
    }

    // Creates a pipe, passes one end to the child and returns ours, which never blocks; -1 if that fails.
    int usePipe(int standard)
    {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0)
            return -1;
        // A pipe is read from ends[0] and written to ends[1]. For standard input (0) we keep
        // ends[1] and the child gets ends[0]; for output (1) and errors (2) it's the other way
        // round.
        const int ours = ends[standard == 0], childs = ends[standard != 0];
        ::fcntl(ours, F_SETFL, O_NONBLOCK);
        ::posix_spawn_file_actions_adddup2(&m_files, childs, standard);
        m_childEnds.append(childs);
        return ours;
    }

    // The same for a socket. Call this last, because a pipe may be using the number that the socket gets.
    int useSocket(int number)
    {
        int ends[2];
        if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            return -1;
        ::fcntl(ends[0], F_SETFL, O_NONBLOCK);
        ::posix_spawn_file_actions_adddup2(&m_files, ends[1], number);
        m_childEnds.append(ends[1]);
        // The socket has number 3, so start() then closes files from 4 on instead of from 3.
        m_firstUnused = number + 1;
        return ends[0];
    }

    // Takes the place of an earlier choice for the same standard file, because the actions run in
    // the order in which they were added. The child shares our position in the file, so without
    // going back to the beginning it would find nothing to read.
    bool useMemory(int standard, QByteArrayView content)
    {
        const int file = ::memfd_create("input", MFD_CLOEXEC);
        if (file < 0)
            return false;
        m_childEnds.append(file);
        ::posix_spawn_file_actions_adddup2(&m_files, file, standard);
        return ::write(file, content.data(), content.size()) == content.size()
            && ::lseek(file, 0, SEEK_SET) == 0;
    }

    int start(const QString &program, const QStringList &arguments, const QString &folder, bool ownGroup,
        pid_t *pid)
    {
        if (!folder.isEmpty())
            ::posix_spawn_file_actions_addchdir_np(&m_files, folder.toUtf8());
        // Libraries may have opened files that child processes would inherit.
        ::posix_spawn_file_actions_addclosefrom_np(&m_files, m_firstUnused);

        // A child inherits blocked and ignored signals. As we ignore SIGPIPE, it must get the
        // default back, or its tools wouldn't end when nobody reads their output.
        sigset_t none, resetToDefault;
        ::sigemptyset(&none);
        ::sigemptyset(&resetToDefault);
        ::sigaddset(&resetToDefault, SIGPIPE);
        ::posix_spawnattr_setsigmask(&m_attributes, &none);
        ::posix_spawnattr_setsigdefault(&m_attributes, &resetToDefault);
        ::posix_spawnattr_setpgroup(&m_attributes, 0);
        ::posix_spawnattr_setflags(&m_attributes,
            POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | (ownGroup ? POSIX_SPAWN_SETPGROUP : 0));

        QList<QByteArray> texts{program.toUtf8()};
        for (const QString &argument : arguments)
            texts.append(argument.toUtf8());
        // These point into `texts`, which must therefore stay unchanged until the call returns.
        // The program's name is the first argument by convention, and a null pointer marks the end
        // of the list.
        QVarLengthArray<char *, 32> pointers;
        for (QByteArray &text : texts)
            pointers.append(text.data());
        pointers.append(nullptr);
        return ::posix_spawnp(pid, texts.first(), &m_files, &m_attributes, pointers.data(), environ);
    }

private:
    posix_spawn_file_actions_t m_files;
    posix_spawnattr_t m_attributes;
    QVarLengthArray<int, 4> m_childEnds;
    int m_firstUnused = 3;
};

std::unique_ptr<ChildProcess> ChildProcess::start(const QString &program, const QStringList &arguments,
    int pipes, const QString &folder, QByteArrayView seekableInput)
{
    // Writing to a child that has just ended must return an error instead of ending our program.
    static const auto ignored = ::signal(SIGPIPE, SIG_IGN);
    Q_UNUSED(ignored);

    // If a step fails, returning destroys both objects, and they close the ends opened so far.
    // m_pid is still -1 then, so the destructor doesn't look for a process to end.
    std::unique_ptr<ChildProcess> child(new ChildProcess);
    Launch launch;
    const struct {
        int pipe, standard;
        int *ours;
    } ends[] = {{Input, STDIN_FILENO, &child->m_in}, {Output, STDOUT_FILENO, &child->m_out},
        {Errors, STDERR_FILENO, &child->m_errors}};
    for (const auto &end : ends) {
        if (pipes & end.pipe) {
            *end.ours = launch.usePipe(end.standard);
            if (*end.ours < 0)
                return {};
        } else if (end.pipe != Errors || pipes & NoErrors) {
            launch.useNull(end.standard);
        }
    }
    if (!seekableInput.isEmpty() && !launch.useMemory(STDIN_FILENO, seekableInput))
        return {};
    if (pipes & Socket) {
        child->m_out = launch.useSocket(socketOfChild);
        // A second number for the same socket, so that m_in and m_out can be closed separately. It
        // shares O_NONBLOCK with the first. If useSocket() has failed, copying -1 fails too, and
        // the check below covers both.
        child->m_in = ::fcntl(child->m_out, F_DUPFD_CLOEXEC, 0);
        if (child->m_in < 0)
            return {};
    }
    child->m_leadsGroup = !toolsStayInOurGroup;
    pid_t pid;
    Children &children = Children::all();
    // Held until the ID is in the list. Otherwise endAll() could run between the launch and the
    // insertion and leave this child alive.
    const std::lock_guard lock(children.mutex);
    int error = 0;
    const auto launchIt = [&] {
        error = launch.start(program, arguments, folder, child->m_leadsGroup, &pid);
    };
    if (pipes & Offline) {
        std::thread shutIn([&] { // only this thread is restricted, and the child inherits that
            denyNetwork(Sockets::Local);
            launchIt();
        });
        // The thread writes `error` and `pid`, so they can be read only after it has ended.
        shutIn.join();
    } else {
        launchIt();
    }
    if (error)
        return {};
    children.alive.insert(pid);
    child->m_pid = pid;
    return child;
}

ChildProcess::~ChildProcess()
{
    closeEnd(&m_in);
    closeEnd(&m_out);
    closeEnd(&m_errors);
    if (m_pid < 0)
        return;
    terminate();
    // A process that hangs on a broken disk doesn't end until the disk responds, and nobody should have to
    // wait for that.
    if (wait(100) == -1) {
        // The thread may release the ID at any moment, so it has to leave the list first. The
        // thread only collects the exit status, so that no zombie remains.
        Children::forget(m_pid);
        std::thread([pid = m_pid] { ::waitpid(pid, nullptr, 0); }).detach();
    }
}

// Returns 0 also if the other end was closed; the next read() or write() then reports that. An
// interruption comes back as EINTR, which the callers turn into another attempt with the same
// deadline.
static int pollFor(int file, short events, const QDeadlineTimer &deadline)
{
    pollfd wanted = {file, events, 0};
    const int ready = ::poll(&wanted, 1, int(deadline.remainingTime()));
    return ready > 0 ? 0 : ready == 0 ? ETIMEDOUT : errno;
}

// Tries to write before it waits, so with a timeout of 0 it transfers what fits into the pipe now
// and returns ETIMEDOUT for the rest.
int ChildProcess::write(QByteArrayView data, int timeoutMs, qsizetype *done)
{
    const QDeadlineTimer deadline(timeoutMs);
    qsizetype written = 0;
    int error = m_in < 0 ? EPIPE : 0;
    while (!error && written < data.size()) {
        const ssize_t count = ::write(m_in, data.data() + written, data.size() - written);
        if (count >= 0)
            written += count;
        else if (errno == EAGAIN)
            error = pollFor(m_in, POLLOUT, deadline);
        else
            error = errno;
        if (error == EINTR)
            error = 0;
    }
    if (done)
        *done = written;
    return error;
}

// Returns 0 only when all `size` bytes have arrived. If the child closes its end earlier, the
// result is EPIPE, and `done` tells how many bytes at the start of `data` are valid.
int ChildProcess::read(char *data, qsizetype size, qsizetype *done, int timeoutMs)
{
    const QDeadlineTimer deadline(timeoutMs);
    *done = 0;
    int error = m_out < 0 ? EPIPE : 0;
    while (!error && *done < size) {
        const ssize_t count = ::read(m_out, data + *done, size - *done);
        if (count > 0)
            *done += count;
        else if (count == 0)
            error = EPIPE;
        else if (errno == EAGAIN)
            error = pollFor(m_out, POLLIN, deadline);
        else
            error = errno;
        if (error == EINTR)
            error = 0;
    }
    return error;
}

void ChildProcess::closeInput()
{
    closeEnd(&m_in);
}

// Has side effects when it first sees the end, and then answers from m_status. Exit codes are 0 to
// 255 or 128 plus a signal, so -1 can stand for "not known yet".
bool ChildProcess::running()
{
    if (m_status != -1)
        return false;
    siginfo_t info = {};
    // The process ID stays reserved until we call waitpid(), so it's safe to end the rest of its group now.
    if (::waitid(P_PID, m_pid, &info, WEXITED | WNOHANG | WNOWAIT) == 0 && info.si_pid == 0)
        return true;
    if (info.si_pid == m_pid && m_leadsGroup)
        ::kill(-m_pid, SIGKILL);
    Children::forget(m_pid);
    // The exit code is in the second byte, so this gives 255 if waitpid() doesn't fill it in. A
    // child ended by SIGKILL (9) gives 128 + 9 = 137.
    int status = 255 << 8; // if somebody else has called waitpid()
    ::waitpid(m_pid, &status, WNOHANG);
    m_status = WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
    return false;
}

int ChildProcess::wait(int timeoutMs)
{
    using namespace std::chrono_literals;
    const QDeadlineTimer deadline(timeoutMs);
    // Pauses for 1, 2, 4, 8, 16 and then 20 ms each time: short programs are noticed quickly, and
    // long ones cost little. As running() comes first, a timeout of 0 still detects a child that
    // has ended.
    for (auto pause = 1ms; running(); pause = std::min(pause * 2, 20ms)) {
        if (deadline.hasExpired())
            return -1;
        std::this_thread::sleep_for(pause);
    }
    return m_status;
}

// Asking running() first makes sure that the ID still belongs to our child. If it has ended,
// running() has already dealt with its group.
void ChildProcess::terminate()
{
    if (running())
        ::kill(m_leadsGroup ? -m_pid : m_pid, SIGKILL);
}

// Appends available data to `bytes`. Returns false at the end of the pipe.
static bool take(int file, QByteArray *bytes)
{
    char buffer[64 << 10];
    const ssize_t count = ::read(file, buffer, sizeof buffer);
    if (count > 0)
        bytes->append(buffer, count);
    return count > 0 || (count < 0 && (errno == EAGAIN || errno == EINTR));
}

// Reads at most 64 KiB from each pipe per call. A pipe that wasn't requested has number -1, which
// poll() skips, so it counts as going on. EPIPE means that one of them has reached its end,
// although the other may have more.
int ChildProcess::readBoth(QByteArray *output, QByteArray *errors, int timeoutMs)
{
    pollfd pipes[] = {{m_out, POLLIN, 0}, {m_errors, POLLIN, 0}};
    const int ready = ::poll(pipes, 2, timeoutMs);
    if (ready <= 0)
        return ready == 0 ? ETIMEDOUT : errno == EINTR ? 0 : errno;
    const bool outputGoesOn = !pipes[0].revents || take(m_out, output);
    const bool errorsGoOn = !pipes[1].revents || take(m_errors, errors);
    return outputGoesOn && errorsGoOn ? 0 : EPIPE;
}

ChildResult ChildProcess::finish(const QByteArray &input, int timeoutMs, qsizetype outputLimit)
{
    constexpr int lookEvery = 50;
    const QDeadlineTimer deadline(timeoutMs);
    ChildResult result;
    qsizetype written = 0;
    while (m_out >= 0 || m_errors >= 0) {
        if (written == input.size())
            closeInput();
        // Must be asked before poll(). What the child wrote before its end is then in the pipes
        // already, so the loop can go on without pausing until they are empty and lose nothing.
        const bool ended = !running();
        pollfd pipes[] = {{m_out, POLLIN, 0}, {m_errors, POLLIN, 0}, {m_in, POLLOUT, 0}};
        // The pause is at most 50 ms, because an end isn't noticed by poll() if a tool keeps the
        // pipes open. Without a time limit the remaining time is -1, which becomes a huge number
        // as quint64, so 50 is used.
        const int pause = ended ? 0 : int(std::min<quint64>(lookEvery, quint64(deadline.remainingTime())));
        if (::poll(pipes, 3, pause) == 0 && ended)
            break; // the child has ended, so ignore others who still have the pipes open
        if (pipes[0].revents && !take(m_out, &result.output))
            closeEnd(&m_out);
        if (pipes[1].revents && !take(m_errors, &result.errors))
            closeEnd(&m_errors);
        result.errors.truncate(std::min(result.errors.size(), outputLimit));
        qsizetype done = 0;
        // A timeout of 0 keeps this from blocking while the child waits for us to read its output.
        // ETIMEDOUT only means that the pipe is full, and the rest follows in a later round.
        if (pipes[2].revents && write(QByteArrayView(input).sliced(written), 0, &done) == EPIPE)
            closeInput(); // the child doesn't need the rest
        written += done;
        // The exit code stays -1 here, but the caller gets the output read so far, which can
        // exceed the limit by up to one buffer of 64 KiB.
        if (result.output.size() > outputLimit || deadline.hasExpired()) {
            terminate();
            return result;
        }
    }
    // A child can close its output and continue to run, so the time that is left applies to its
    // end, too.
    result.exitCode = wait(int(deadline.remainingTime()));
    return result;
}

ChildResult runChild(const QString &program, const QStringList &arguments, int timeoutMs,
    qsizetype outputLimit, const QByteArray &input)
{
    using Child = ChildProcess;
    const int pipes = Child::Output | Child::Errors | (input.isEmpty() ? 0 : Child::Input);
    const auto child = Child::start(program, arguments, pipes);
    return child ? child->finish(input, timeoutMs, outputLimit) : ChildResult();
}

ChildResult runOffline(
    const QString &program, const QStringList &arguments, int timeoutMs, qsizetype outputLimit)
{
    using Child = ChildProcess;
    const auto child = Child::start(program, arguments, Child::Output | Child::Errors | Child::Offline);
    return child ? child->finish({}, timeoutMs, outputLimit) : ChildResult();
}

// The second search finds programs in the usual folders even if PATH doesn't contain them.
QString findProgram(const QString &name)
{
    const QString found = QStandardPaths::findExecutable(name);
    return found.isNull() ? QStandardPaths::findExecutable(name, {"/usr/local/bin", "/usr/bin", "/bin"})
                          : found;
}
}
