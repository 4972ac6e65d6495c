#pragma once

#include "core/base/hook.h"

#include <QStringList>

// All that lie beside a file and belong to it: they go where it goes.
QStringList sidecarsThatFollow(const QString &path);

// What an XMP sidecar says inside about whose it is. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    // Whether readers look for sidecars of such a file, by its name alone.
    virtual bool mayHaveOne(const QString & /*media*/) { return true; }
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // The sidecar has followed its file to a new name.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }

protected:
    Sidecars() = default;
};
