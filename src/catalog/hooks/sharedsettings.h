#pragma once

#include "core/base/hook.h"

#include <QString>

// The settings that lie in the database folder, for all computers that use it. Main thread.
class SharedSettings : public Hook<SharedSettings> {
public:
    virtual void load(const QString & /*databaseFolder*/) { } // a database has been opened

protected:
    SharedSettings() = default;
};
