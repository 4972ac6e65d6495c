#pragma once

#include <QByteArray>

namespace platform {

// A disk that sleeps needs up to 15 seconds before it can read. Until then, it doesn't look any different:
// the system answers questions about names, sizes and dates from its memory. So this reads a bit of the file,
// and returns when the disk is awake. Does nothing for files on servers.
void awaitDisk(const QByteArray &file);
}
