#pragma once

#include "core/web/webrequest.h"

class ArrivingFile;
class Progress;

// Asks an online service on a thread that may wait. When it is busy or fails, or the connection does, it is
// asked again a few times, and not before it wants to be. With a target the body of a good answer goes into
// that file, which begins anew each time.
WebAnswer askPatiently(WebRequest request, Progress &progress, ArrivingFile *target = nullptr);
