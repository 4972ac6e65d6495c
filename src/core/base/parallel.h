#pragma once

#include <cstddef>
#include <functional>

// Runs short work on all cores while the caller waits.

// How many parts to split this many small pieces of work into. It is 1 unless there are thousands.
size_t parallelParts(size_t pieces);
// Calls `work` with 0 to parts - 1, each on its own thread. One of them is the caller's.
void runInParallel(size_t parts, const std::function<void(size_t part)> &work);
// The same, but each part gets an equal range of the pieces. Ranges are in the order of the parts.
void runInStretches(size_t pieces, const std::function<void(size_t part, size_t begin, size_t end)> &work);
// For pieces that take long, such as pictures. Each free core takes the next one.
void runForEach(size_t pieces, const std::function<void(size_t piece)> &work);
