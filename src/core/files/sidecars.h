#pragma once

#include "core/base/hook.h"

#include <QStringList>

// All sidecars that belong to a file. Whoever moves or deletes the file must do the same with them.
QStringList sidecarsThatFollow(const QString &path);

// Whether a sidecar is a link to a file outside the cataloged folder. Such links on someone else's disk could
// point to your own files, so never read or change them. Outside of catalogs, the target must be in the
// sidecar's own folder.
bool leadsElsewhere(const QString &sidecar);

// What an XMP sidecar's content says about the file it belongs to. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    // Whether readers look for a sidecar of this file. Decided by the file's name alone.
    virtual bool mayHaveOne(const QString & /*media*/) { return true; }
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // Called after a sidecar got the new name of its file.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }
    // Null if the sidecar isn't in a cataloged folder.
    virtual QString catalogedFolderOf(const QString & /*sidecar*/) { return {}; }

protected:
    Sidecars() = default;
};
