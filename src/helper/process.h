#pragma once

// What makes a process safe to lose.

// A crash, and an exception that nobody caught, end the program at once and quietly: no core file, and no
// clean-up that could hang on the damage. The sanitizers keep the signals for themselves.
void endQuietlyOnFatalErrors();

// The program and its tools also end when the reader of this pipe has gone while a file keeps them busy.
void endWithReaderOf(int pipe);
