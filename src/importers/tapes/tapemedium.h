#pragma once

#include <QtGlobal>

// As a catalogue's block names them.
inline constexpr quint32 tapeVolume = 22;
inline constexpr quint32 ltfsFileSystem = 15;
