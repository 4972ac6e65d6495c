#pragma once

#include <QString>

// The file servers that this computer has connected to, with any program. A catalog can come from anywhere
// and name any server for its volume, so people are asked before the first connection. Any thread.
bool isKnownServer(const QString &address); // takes the address of a share
void rememberServer(const QString &address);
