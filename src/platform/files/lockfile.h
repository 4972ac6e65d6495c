#pragma once

#include <QByteArray>
#include <chrono>

// A lock for folders on shares, where flock() may succeed on several computers at once. The lock is a file
// that only one computer can create. It names its owner, who keeps appending to it. If the owner was a
// process of this computer and has ended, the lock can be taken over at once. For another computer, we can't
// know whether it's asleep, gone or just slow, so its lock is taken over if the file hasn't grown for ten
// minutes by our own clock. That's why owners must call isOurs() before they change what the lock protects.
namespace platform {
class LockFile {
public:
    LockFile() = default;
    ~LockFile() { release(); }
    LockFile(const LockFile &) = delete;

    [[nodiscard]] int take(const QByteArray &path); // EBUSY if somebody else has it
    void release();
    // Asks the share's server, unless it has confirmed the lock within the last `trusted` seconds.
    bool isOurs(int trusted = 0);

    // Removes the lock file if its owner is gone.
    static void removeAbandoned(const QByteArray &path);

    // For tests. An owner appends twenty bytes in this time.
    static void setLongestSilence(std::chrono::milliseconds silence);

private:
    int create(const QByteArray &path);

    QByteArray m_path; // empty if we don't have the lock
    QByteArray m_owner;
    qint64 m_confirmed = 0; // in seconds since the computer was started
};
}
