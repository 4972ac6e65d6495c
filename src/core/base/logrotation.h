#pragma once

// Whether this program compresses the log file when it gets too large. Only the main program does. Its
// helpers just append lines, because a helper that is killed while compressing would leave a damaged file.
void tavLogSetRotates(bool rotates);
