#pragma once

#include <QByteArrayList>

// Walls for a process that opens strangers' files, which may take it over. Each call shuts in the calling
// thread with all threads and programs that it starts from then on, for good. So a whole program is shut in
// before its first other thread.
namespace platform {

enum class Sockets { None, Local }; // by local ones, programs reach the desktop: its screen, sound and bus
// Leaves only these sockets, and no way to type commands into the terminal. False on a system that can't do
// that.
bool denyNetwork(Sockets left);

// Nothing but these files, and what is in these folders, can be written, made or removed. Other programs
// can't be tampered with either. False where the kernel has no Landlock.
bool denyWritingExceptTo(const QByteArrayList &paths);
}
