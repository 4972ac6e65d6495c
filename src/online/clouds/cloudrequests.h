#pragma once

#include "core/web/webrequest.h"

class ArrivingFile;
class Progress;

// Sends a request to an online service and waits for the answer, so call this on a worker thread. If the
// service is busy or the request fails, retries a few times, and waits as long as the service asks for. If
// there is a `target`, a successful answer is written to that file, which starts over with each attempt.
WebAnswer askPatiently(WebRequest request, Progress &progress, ArrivingFile *target = nullptr);
