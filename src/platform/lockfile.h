#pragma once

#include <QByteArray>
#include <chrono>

// A lock for folders that several computers share, where flock() may succeed on all of them at once. A file
// that only one can create names its owner, and grows while it is held. When the owner was a process of this
// computer and has ended, the next one takes the lock over at once. Nobody can tell whether another computer
// is asleep, gone or only slow, so its lock is taken over when it hasn't grown for ten minutes by our own
// clock. That's why the owner asks isOurs() before it changes what the lock protects.
namespace platform {
class LockFile {
public:
    LockFile() = default;
    ~LockFile() { release(); }
    LockFile(const LockFile &) = delete;

    [[nodiscard]] int take(const QByteArray &path); // EBUSY while somebody else has it
    void release();
    // Asks the server of a share, unless it has confirmed that within the last `trusted` seconds.
    bool isOurs(int trusted = 0);

    // Removes the file when its owner is gone.
    static void removeAbandoned(const QByteArray &path);

    // For tests. In that time, an owner's lock grows by twenty bytes.
    static void setLongestSilence(std::chrono::milliseconds silence);

private:
    int create(const QByteArray &path);

    QByteArray m_path; // empty: not held
    QByteArray m_owner;
    qint64 m_confirmed = 0; // in seconds since the computer was started
};
}
