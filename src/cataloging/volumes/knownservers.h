#pragma once

#include <QString>

// The file servers that this computer has connected to, whoever told it to. A catalog can come from anywhere
// and name any server as its volume, so people are asked before the first contact. Any thread.
bool isKnownServer(const QString &address); // of a share
void rememberServer(const QString &address);
