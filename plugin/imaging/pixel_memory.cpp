#include "imaging/pixel_memory.h"

#include <oneapi/tbb/task_arena.h>
#include <sys/mman.h>

#include <algorithm>
#include <memory>

#include "imaging/parallel_rows.h"

namespace {

constexpr std::size_t smallPage = 4 << 10, largePage = 2 << 20;

/// The system hands out a page when it is first written to, and does that for several processors at once. The
/// ends, which don't fill a large page, take longest and are cut into the most pieces.
void touchPages(char* memory, std::size_t bytes, std::size_t head, std::size_t tail) {
  constexpr std::size_t smallPiece = 32 * smallPage;
  std::vector<std::size_t> starts;
  for (std::size_t start = 0; start < bytes;) {
    starts.push_back(start);
    start =
        start < head ? std::min(start + smallPiece, head) : start + (start < tail ? largePage : smallPiece);
  }
  starts.push_back(bytes);
  // The caller may hold a lock, and must not be given other work while it waits.
  tbb::this_task_arena::isolate([&] {
    parallelRows(int(starts.size()) - 1, [&](int piece) {
      for (std::size_t place = starts[piece]; place < starts[piece + 1]; place += smallPage)
        memory[place] = 0;
    });
  });
}

}  // namespace

void claimPages(void* memory, std::size_t bytes) {
  if (bytes < largePage) return;
  void* aligned = memory;
  std::size_t rest = bytes;
  std::align(largePage, 0, aligned, rest);
  // Only advice: without it the memory is just slower to come.
  madvise(aligned, rest - rest % largePage, MADV_HUGEPAGE);
  touchPages(static_cast<char*>(memory), bytes, bytes - rest, bytes - rest % largePage);
}
