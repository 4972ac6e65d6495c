// Part of every benchmark, so that it gets its memory in the same way as the program.
#include "platform/system/memory.h"

static const bool isPrepared = (platform::prepareToReturnMemory(), true);
