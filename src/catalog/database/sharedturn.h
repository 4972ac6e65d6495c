#pragma once

#include "core/base/results.h"
#include "platform/files/lockfile.h"

#include <QByteArray>
#include <chrono>

// The turn to change small files of a folder that other computers can change, too. Take it before you read a
// file, and keep it until you've saved the file. These return Result::Busy if another computer keeps its turn
// for too long.
class SharedTurn {
public:
    // Just waits, so keep it short.
    Result take(const QByteArray &lock, std::chrono::milliseconds patience);
    // The same, but the main thread soon opens a panel. Meanwhile, items can get new IDs.
    Result await(const QByteArray &lock);
    void end() { m_lock.release(); }

private:
    platform::LockFile m_lock;
};
