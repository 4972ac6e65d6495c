#pragma once

#include <QByteArray>
#include <QStringList>
#include <memory>
#include <sys/types.h>

// A program run as a child, from any thread: an argument list, never a shell; its standard input is
// /dev/null unless it is ours. It leads a process group, so that its own tools end with it: not for
// programs that are meant to outlive us.
namespace platform {

struct ChildResult {
    int exitCode = -1; // -1: not started, out of time, or more output than allowed
    QByteArray output;
    QByteArray errors;
};

class ChildProcess {
public:
    // What is no pipe of ours: input and output are /dev/null, errors go where ours go, or with NoErrors to
    // /dev/null as well. With Socket, write() and read() go through a socket that the child has as file 3.
    // Offline is for whatever opens strangers' files: the child and its tools can't reach the network.
    enum Pipes { Output = 1, Input = 2, Errors = 4, NoErrors = 8, Socket = 16, Offline = 32 };
    static constexpr int socketOfChild = 3;
    // Empty when the program could not be started. `seekableInput` is a standard input in which the child can
    // go back and forth; it lies in memory alone, and goes with the child.
    static std::unique_ptr<ChildProcess> start(const QString &program, const QStringList &arguments,
        int pipes, const QString &folder = {}, QByteArrayView seekableInput = {});
    ~ChildProcess(); // ends the whole group
    ChildProcess(const ChildProcess &) = delete;

    // For a program that is itself such a child, once at its start: its tools then stay in its own group
    // and end when it is ended.
    static void keepToolsInOurGroup();
    // When the program ends without its destructors: ends every child. Whoever starts one from now on, or
    // notices the end of his own, waits for ever, so that nobody takes it for a failure.
    static void endAll();

    // Both wait at most that long; ETIMEDOUT, EPIPE or another errno when not everything went through.
    // What `done` counts has been moved in any case.
    int write(QByteArrayView data, int timeoutMs, qsizetype *done = nullptr);
    int read(char *data, qsizetype size, qsizetype *done, int timeoutMs);
    // Appends what has come of its output and its errors, and waits when that is nothing.
    int readBoth(QByteArray *output, QByteArray *errors, int timeoutMs);
    void closeInput();
    int outputFile() const { return m_out; } // to be told when there is something to read; -1 without a pipe

    // Writes all of the input and collects what the child says until it ends. Of its errors the first
    // `outputLimit` bytes are kept; more output than that is a failure.
    ChildResult finish(const QByteArray &input, int timeoutMs, qsizetype outputLimit);

    bool running();
    int wait(int timeoutMs); // exit code; -1 still running; 128 + signal
    void terminate();
    qint64 pid() const { return m_pid; }

private:
    ChildProcess() = default;

    pid_t m_pid = -1;
    bool m_leadsGroup = true;
    int m_in = -1, m_out = -1, m_errors = -1; // our ends of the pipes; never waited for
    int m_status = -1; // what wait() answers
};

ChildResult runChild(const QString &program, const QStringList &arguments, int timeoutMs,
    qsizetype outputLimit = 64 << 20, const QByteArray &input = {});
// The same with Offline, and without input.
ChildResult runOffline(
    const QString &program, const QStringList &arguments, int timeoutMs, qsizetype outputLimit = 64 << 20);
QString findProgram(const QString &name); // in PATH and the usual places; null when missing
}
