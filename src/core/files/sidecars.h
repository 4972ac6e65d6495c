#pragma once

#include "core/base/hook.h"

#include <QStringList>

// All that lie beside a file and belong to it: they go where it goes.
QStringList sidecarsThatFollow(const QString &path);

// A sidecar may be a link, but only to a file in the same cataloged folder. On a stranger's disk, others lead
// to people's own files: those are neither read nor changed. Outside of catalogs, the sidecar's own folder
// counts.
bool leadsElsewhere(const QString &sidecar);

// What an XMP sidecar says inside about whose it is. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    // Whether readers look for sidecars of such a file, by its name alone.
    virtual bool mayHaveOne(const QString & /*media*/) { return true; }
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // The sidecar has followed its file to a new name.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }
    // Null when it is in none.
    virtual QString catalogedFolderOf(const QString & /*sidecar*/) { return {}; }

protected:
    Sidecars() = default;
};
