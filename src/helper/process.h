#pragma once

// Functions that make it safe for this process to crash at any time.

// After this, a crash or an uncaught exception ends the program immediately and quietly, without a core file
// and without any cleanup that could hang on damaged memory. With sanitizers, signals are left to them.
void endQuietlyOnFatalErrors();

// Ends this program and its tools as soon as nobody reads this pipe anymore, even while they are busy with a
// file.
void endWithReaderOf(int pipe);
