#pragma once

#include "platform/volumes/volumes.h"

#include <functional>

// The ID by which a catalog recognizes its audio CD (AudioDisc::discID). 0 for any other volume. Reading a
// new disc takes seconds, so on the main thread this returns 0 at first, and calls `wasRead` when the ID is
// known.
quint32 mountedDiscID(const platform::Volume &volume, const std::function<void()> &wasRead);
void forgetMountedDiscs(); // call this after a mount or unmount
