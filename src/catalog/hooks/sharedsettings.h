#pragma once

#include "core/base/hook.h"

#include <QString>

// Settings in the database folder, shared by all computers that use it. Main thread.
class SharedSettings : public Hook<SharedSettings> {
public:
    virtual void load(const QString & /*databaseFolder*/) { } // call this when a database was opened

protected:
    SharedSettings() = default;
};
