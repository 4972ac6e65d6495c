#pragma once

#include <QtGlobal>

// Undo and Redo leave alone what is gone or has changed since. People read of all such items of a step in one
// message, once the step is over. Main thread.
void tellLeftAlone(qsizetype items); // 0: nothing to tell
