#pragma once

#include "core/feedback/progress.h"

#include <chrono>
#include <functional>

using JobWork = std::function<int(Progress &)>; // returns a result code

struct JobWaiting {
    