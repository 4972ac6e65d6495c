#pragma once

#include "core/base/hook.h"

#include <QString>

// Finds and mounts the media of catalogs. Any thread, unless noted otherwise.
class Volumes : public Hook<Volumes> {
public:
    virtual QString mountedPath(quint32 /*catalog*/) { return {}; } // null if it isn't mounted
    virtual bool isHanging(quint32 /*catalog*/) { return false; } // its server; it then counts as unmounted
    // Whether a second connected disk is identical, such as a clone, and people haven't said which one they
    // mean. Until then, commands must not use the files on either of them.
    virtual bool hasTwin(quint32 /*catalog*/) { return false; }
    // Asks people to insert the medium, or which of the two disks it is.
    virtual QString pleaseInsert(quint32 /*catalog*/) { return {}; }
    // Call this if the volume is mounted, but the cataloged folder is missing. Returns false if people
    // weren't told.
    virtual bool offerToReconnect(quint32 /*catalog*/) { return false; }
    virtual void mountVolume(quint32 /*catalog*/) { } // mounts a file server without asking
    // Whether it's safe to change the files found for the catalog. They may be on another memory card that
    // looks the same, or in this user's home folder instead of a missing one. Set `mayAsk` only on the main
    // thread.
    virtual bool volumeIsCertain(quint32 /*catalog*/, bool /*mayAsk*/) { return true; }
    virtual void forgetMount(quint32 /*catalog*/) { }
    virtual QString volumeDiskID(const QString & /*path*/) { return {}; }

protected:
    Volumes() = default;
};
