#pragma once

#include <oneapi/tbb/blocked_range.h>
#include <oneapi/tbb/parallel_for.h>

/// Calls `work(y)` for every row, on all processors. Rows must not depend on each other.
template <class Work>
void parallelRows(int rows, const Work& work) {
  tbb::parallel_for(tbb::blocked_range<int>(0, rows), [&](const tbb::blocked_range<int>& range) {
    for (int y = range.begin(); y < range.end(); ++y) work(y);
  });
}

/// Calls `work(first, last)` for groups of neighbouring rows, for work that keeps something from row to row.
template <class Work>
void parallelRowGroups(int rows, int smallestGroup, const Work& work) {
  tbb::parallel_for(tbb::blocked_range<int>(0, rows, std::size_t(smallestGroup)),
                    [&](const tbb::blocked_range<int>& range) { work(range.begin(), range.end()); });
}
