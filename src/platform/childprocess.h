#pragma once

#include <QByteArray>
#include <QStringList>
#include <memory>

// A program run as a child, from any thread: an argument list, never a shell; its standard input is
// /dev/null unless it is ours. It leads a process group, so that its own tools end with it.
namespace platform {

class ChildProcess {
public:
    enum Pipes { Output = 1, Input = 2, Errors = 4 };
    // Empty when the program could not be started.
    static std::unique_ptr<ChildProcess> start(
        const QString &program, const QStringList &arguments, int pipes, const QString &folder = {});
    ~ChildProcess(); // ends the whole group

    // Both wait at most that long; ETIMEDOUT, EPIPE or another errno when not everything went through.
    int write(QByteArrayView data, int timeoutMs);
    int read(char *data, qsizetype size, qsizetype *done, int timeoutMs);
    void closeInput();

    bool running();
    int wait(int timeoutMs); // exit code; -1 still running; 128 + signal
    void terminate();
    qint64 pid() const;

private:
    ChildProcess() = default;
    int m_pid = -1, m_in = -1, m_out = -1, m_status = -1;
};

struct ChildResult {
    int exitCode = -1; // -1: not started or out of time
    QByteArray output;
    QByteArray errors;
};
ChildResult runChild(const QString &program, const QStringList &arguments, int timeoutMs,
    qsizetype outputLimit = 64 << 20, const QByteArray &input = {});
QString findProgram(const QString &name); // in PATH and the usual places; null when missing
}
