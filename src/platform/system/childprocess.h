#pragma once

#include <QByteArray>
#include <QStringList>
#include <memory>
#include <sys/types.h>

// Runs a program as a child process. Any thread can use this. It takes a list of arguments and never uses a
// shell. Unless we write to it, standard input is /dev/null. The child leads a process group, so the tools it
// starts end with it. Don't use this for programs that should continue when we quit.
namespace platform {

struct ChildResult {
    int exitCode = -1; // -1 if it couldn't be started, took too long, or wrote more than `outputLimit`
    QByteArray output;
    QByteArray errors;
};

class ChildProcess {
public:
    // Standard input and output are /dev/null unless selected here. Errors are written to our own standard
    // error, or to /dev/null with NoErrors. With Socket, write() and read() use a socket, which the child has
    // as file 3. With Offline, the child and its tools can't use the network. Always set this for programs
    // that open files from outside.
    enum Pipes { Output = 1, Input = 2, Errors = 4, NoErrors = 8, Socket = 16, Offline = 32 };
    static constexpr int socketOfChild = 3;
    // Returns null if the program couldn't be started. `seekableInput` becomes a standard input in which the
    // child can seek. It exists only in memory and disappears with the child.
    static std::unique_ptr<ChildProcess> start(const QString &program, const QStringList &arguments,
        int pipes, const QString &folder = {}, QByteArrayView seekableInput = {});
    ~ChildProcess(); // also ends its tools
    ChildProcess(const ChildProcess &) = delete;

    // Call this once at the start of a program that is run as such a child. Its tools then stay in its
    // process group and end with it.
    static void keepToolsInOurGroup();
    // Ends all children, for when the program quits without running destructors. After this, threads that
    // start a child or see one end are blocked forever, so that nobody reports it as a failure.
    static void endAll();

    // Both wait up to this long. They return ETIMEDOUT, EPIPE or another errno if not everything could be
    // transferred. `done` is the number of bytes that were, even after a failure.
    int write(QByteArrayView data, int timeoutMs, qsizetype *done = nullptr);
    int read(char *data, qsizetype size, qsizetype *done, int timeoutMs);
    // Appends new output and errors. If there are none, waits for some.
    int readBoth(QByteArray *output, QByteArray *errors, int timeoutMs);
    void closeInput();
    // For notifications when there is something to read; -1 without a pipe.
    int outputFile() const { return m_out; }

    // Writes all input and reads the output until the child ends. More output than `outputLimit` is a
    // failure; errors are cut to that length.
    ChildResult finish(const QByteArray &input, int timeoutMs, qsizetype outputLimit);

    bool running();
    int wait(int timeoutMs); // returns the exit code, -1 if it's still running, or 128 + signal
    void terminate();
    qint64 pid() const { return m_pid; }

private:
    ChildProcess() = default;

    pid_t m_pid = -1;
    bool m_leadsGroup = true;
    int m_in = -1, m_out = -1, m_errors = -1; // our ends of the pipes; they never block
    int m_status = -1; // the result of wait()
};

ChildResult runChild(const QString &program, const QStringList &arguments, int timeoutMs,
    qsizetype outputLimit = 64 << 20, const QByteArray &input = {});
// The same with Offline and without input.
ChildResult runOffline(
    const QString &program, const QStringList &arguments, int timeoutMs, qsizetype outputLimit = 64 << 20);
QString findProgram(const QString &name); // searches PATH and the usual places; null if missing
}
