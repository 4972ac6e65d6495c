#pragma once

#include <QByteArray>

namespace platform {
// A single word that identifies this process to all computers that share a folder. It doesn't reveal anything
// about the computer.
QByteArray nameOfThisProcess();

// Whether this was a process of this computer and has ended. Returns false for other computers, and for
// containers whose processes we can't see.
bool hasEnded(const QByteArray &process);
}
