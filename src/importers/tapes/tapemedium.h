#pragma once

#include <QtGlobal>

// The numbers that a catalog's block uses.
inline constexpr quint32 tapeVolume = 22;
inline constexpr quint32 ltfsFileSystem = 15;
