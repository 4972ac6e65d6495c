#pragma once

#include "platform/volumes.h"

#include <functional>

// By which a catalogue knows its audio CD (AudioDisc::discID); 0 for any other volume. A drive takes seconds
// to read a new disc. The main thread does not wait for it: it gets 0, and `wasRead` is called there later.
quint32 mountedDiscID(const platform::Volume &volume, const std::function<void()> &wasRead);
void forgetMountedDiscs(); // when volumes came or went
