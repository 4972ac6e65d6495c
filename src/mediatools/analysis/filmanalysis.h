#pragma once

#include "core/feedback/progress.h"

// Analyzes a frame every two seconds, and logs things that weren't in the frame before. Can be used on any
// thread. Returns a result code.
constexpr int stepsOfFilmAnalysis = 100;
int analyzeVideoFile(const QString &path, Progress &steps);
