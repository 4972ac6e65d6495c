#pragma once

#include <QtGlobal>

// Undo and Redo skip items that are gone or have changed since. This shows one message for all skipped items
// of a step, after the step is done. Main thread.
void tellLeftAlone(qsizetype items); // does nothing for 0
