#pragma once

#include "core/base/hook.h"

#include <QString>

// The log in which people can read how unattended updates went. Main thread.
class UpdaterLog : public Hook<UpdaterLog> {
public:
    virtual void addUpdaterLogEntry(const QString & /*line*/) { }

protected:
    UpdaterLog() = default;
};
