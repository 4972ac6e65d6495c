#pragma once

#include <QByteArray>

// Copies people's files, folders and links. All code that does this uses copyItem().
namespace platform {

struct CopyOptions {
    enum class Rights {
        // Also dates and extended attributes, if the target's volume supports them. On a CD, everything is
        // write-protected, although nobody wanted that. So copies from read-only disks are writable.
        Kept,
        KeptButWritable, // the same, but the owner can write to the copy
        AsNew, // copies only the contents
    };

    Rights rights = Rights::Kept;
    bool replaces = false; // replaces a file or link, but never a folder
    bool flushes = false; // writes the copy to the disk before returning; `replaces` always does this
};

// Called on the thread that copies. By default, every failure ends the copying.
class CopyObserver {
public:
    virtual ~CopyObserver() = default;
    virtual void beginsFile(const QByteArray & /*source*/, quint64 /*size*/) { }
    // Called after every few megabytes; return false to stop.
    virtual bool goesOnAfter(quint64 /*moreBytes*/) { return true; }
    virtual bool mayLeaveOut(const QByteArray & /*insideFolder*/, int /*error*/) { return false; }
};

// The copy has a hidden name until it's complete. After a failure, nothing of it remains, and the file that
// it should have replaced is unchanged. Doesn't follow links and doesn't open pipes or devices (ENOTSUP).
// Copying a file onto itself does nothing. Returns 0 or errno: ECANCELED if the observer stopped it, EINVAL
// if a folder would be copied into itself.
[[nodiscard]] int copyItem(
    const QByteArray &source, const QByteArray &target, const CopyOptions &options, CopyObserver &observer);

bool isCopyOntoItself(const QByteArray &source, const QByteArray &target);
}
