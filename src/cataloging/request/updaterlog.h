#pragma once

#include "core/base/hook.h"

#include <QString>

// Where people read later how unattended updates went. Main thread.
class UpdaterLog : public Hook<UpdaterLog> {
public:
    virtual void addUpdaterLogEntry(const QString & /*line*/) { }

protected:
    UpdaterLog() = default;
};
