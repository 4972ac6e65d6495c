#pragma once

#include <QByteArray>

// The one routine that copies people's files, folders and links.
namespace platform {

struct CopyOptions {
    enum class Rights {
        Kept, // with dates and extended attributes, where the target's volume takes them
        KeptButWritable, // by the owner
        AsNew, // only the content comes along
    };

    Rights rights = Rights::Kept;
    bool replaces = false; // a file or a link, never a folder
    bool flushes = false; // what replaces always does
};

// Called on the thread that copies. As it stands it lets nothing be left out.
class CopyObserver {
public:
    virtual ~CopyObserver() = default;
    virtual void beginsFile(const QByteArray & /*source*/, quint64 /*size*/) { }
    virtual bool goesOnAfter(quint64 /*moreBytes*/) { return true; } // after every few megabytes
    virtual bool mayLeaveOut(const QByteArray & /*insideFolder*/, int /*error*/) { return false; }
};

// The copy has a hidden name until it is whole; after a failure nothing of it is left, and what it was to
// replace is untouched. Links are never followed, pipes and devices never opened (ENOTSUP). A file onto
// itself is done at once. 0 or errno: ECANCELED when the observer stopped it, EINVAL for a folder into
// itself.
[[nodiscard]] int copyItem(
    const QByteArray &source, const QByteArray &target, const CopyOptions &options, CopyObserver &observer);

bool isCopyOntoItself(const QByteArray &source, const QByteArray &target);
}
