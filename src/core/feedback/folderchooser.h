#pragma once

#include "core/base/hook.h"

#include <QString>

// Lets people choose a folder. Main thread.
class FolderChooser : public Hook<FolderChooser> {
public:
    // Null when they cancel. A null `start` is where they chose last.
    virtual QString chooseFolder(
        const QString & /*message*/, const QString & /*button*/, const QString & /*start*/)
    {
        return {};
    }

protected:
    FolderChooser() = default;
};
