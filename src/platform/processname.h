#pragma once

#include <QByteArray>

namespace platform {
// One word that names this process to all computers that share a folder. It tells people nothing about the
// computer.
QByteArray nameOfThisProcess();

// Whether it was a process of this computer and has ended. Of other computers, and of containers whose
// processes can't be seen from here, nothing is known: false.
bool hasEnded(const QByteArray &process);
}
