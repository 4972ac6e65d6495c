#pragma once

#include "core/feedback/progress.h"

// Looks at a frame of a film every two seconds, and logs what one shows that the frame before did not. Any
// thread; answers a result code.
constexpr int stepsOfFilmAnalysis = 100;
int analyzeVideoFile(const QString &path, Progress &steps);
