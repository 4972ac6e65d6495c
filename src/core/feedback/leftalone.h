#pragma once

#include "core/base/results.h"
#include "core/text/textid.h"

#include <QString>

// Undo and Redo skip items that are gone or have changed since. This shows one message for all skipped items
// of a step, after the step is done. Main thread.
void tellLeftAlone(qsizetype items); // does nothing for 0

// For an undo or redo that has failed without changing anything. If people can put it right, for instance by
// freeing space on the disk, they can then undo it again. Main thread.
void tellAndKeepStep(TextID operation, Result error, const QString &name);
