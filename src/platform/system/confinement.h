#pragma once

#include <QByteArrayList>

// Restrictions for a process that opens files from outside, in case such a file takes control of it. They
// apply to the calling thread and to all threads and programs that it starts later, and they can't be undone.
// To restrict a whole program, call these before it starts any threads.
namespace platform {

// Programs need local sockets to reach the desktop: display, sound and message bus.
enum class Sockets { None, Local };
// Allows only these sockets. Also blocks typing commands into the terminal. Returns false if the system
// doesn't support this.
bool denyNetwork(Sockets left);

// Allows writing, creating and removing only for these files and the contents of these folders. Also protects
// other programs from being changed. Returns false if the kernel doesn't have Landlock.
bool denyWritingExceptTo(const QByteArrayList &paths);
}
