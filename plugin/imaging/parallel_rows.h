#pragma once

// oneTBB has a function with the name of Qt's macro.
#pragma push_macro("emit")
#undef emit
#include <oneapi/tbb/blocked_range.h>
#include <oneapi/tbb/parallel_for.h>
#include <oneapi/tbb/parallel_reduce.h>
#pragma pop_macro("emit")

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

/// Calls `work(y, total)` for every row and adds up the totals, which must be whole numbers to give the same
/// result each time.
template <class Total, class Work>
Total sumOverRows(int rows, const Work& work) {
  return tbb::parallel_reduce(
      tbb::blocked_range<int>(0, rows), Total{},
      [&](const tbb::blocked_range<int>& range, Total total) {
        for (int y = range.begin(); y < range.end(); ++y) work(y, total);
        return total;
      },
      [](Total a, const Total& b) { return a += b; });
}
