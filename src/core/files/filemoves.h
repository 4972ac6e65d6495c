#pragma once

#include "core/base/hook.h"

#include <QString>

// Whoever remembers the paths of people's files can follow them with this.
class FileMoves : public Hook<FileMoves> {
public:
    // Called after feMoveItem() has renamed or moved a file or folder. Any thread.
    virtual void moved(const QString & /*from*/, const QString & /*to*/) { }

protected:
    FileMoves() = default;
};
