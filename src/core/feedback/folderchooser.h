#pragma once

#include "core/base/hook.h"

#include <QString>

// Asks people to choose a folder. Main thread.
class FolderChooser : public Hook<FolderChooser> {
public:
    // Null if they cancel. If `start` is null, the dialog opens where they chose a folder last time.
    virtual QString chooseFolder(
        const QString & /*message*/, const QString & /*button*/, const QString & /*start*/)
    {
        return {};
    }

protected:
    FolderChooser() = default;
};
