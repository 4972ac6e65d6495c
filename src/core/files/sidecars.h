#pragma once

#include "core/base/hook.h"

#include <QStringList>

// All that lie beside a file and belong to it: they go where it goes.
QStringList sidecarsThatFollow(const QString &path);

// What an XMP sidecar says inside about whose it is. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // The sidecar has followed its file to a new name.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }

protected:
    Sidecars() = default;
};
