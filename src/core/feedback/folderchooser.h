#pragma once

#include "core/base/hook.h"

#include <QString>

// Lets people choose a folder. Main thread.
class FolderChooser : public Hook<FolderChooser> {
public:
    // Null when they cancel.
    virtual QString chooseFolder(const QString & /*message*/, const QString & /*button*/) { return {}; }

protected:
    FolderChooser() = default;
};
