#pragma once

#include <cstddef>
#include <functional>

// Short work that is worth all cores, for a caller who waits for it.

// Into how many parts to split this many small pieces of work: one, unless there are thousands.
size_t parallelParts(size_t pieces);
// Calls `work` with 0 to parts - 1, each on a thread of its own; one of them is the caller's.
void runInParallel(size_t parts, const std::function<void(size_t part)> &work);
// The same for equal stretches of the pieces, which follow each other in the order of their parts.
void runInStretches(size_t pieces, const std::function<void(size_t part, size_t begin, size_t end)> &work);
