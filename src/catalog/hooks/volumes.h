#pragma once

#include "core/base/hook.h"

#include <QString>

// Where the medium of a catalog is. Any thread, unless it says otherwise.
class Volumes : public Hook<Volumes> {
public:
    virtual QString mountedPath(quint32 /*catalog*/) { return {}; } // null: not mounted
    virtual QString pleaseInsert(quint32 /*catalog*/) { return {}; } // asks people
    // The volume is there and the cataloged folder is not. False when nobody was told of it.
    virtual bool offerToReconnect(quint32 /*catalog*/) { return false; }
    virtual void mountVolume(quint32 /*catalog*/) { } // a file server, without asking
    // Whether the files that are found for the catalog may be changed: cards of one make all look alike,
    // and this user's home folder stands in for a missing one. With `mayAsk` on the main thread only.
    virtual bool volumeIsCertain(quint32 /*catalog*/, bool /*mayAsk*/) { return true; }
    virtual void forgetMount(quint32 /*catalog*/) { }
    virtual QString volumeDiskID(const QString & /*path*/) { return {}; }

protected:
    Volumes() = default;
};
