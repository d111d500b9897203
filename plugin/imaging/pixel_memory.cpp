#include "imaging/pixel_memory.h"

#include <sys/mman.h>

#include <memory>

void preferLargePages(void* memory, std::size_t bytes) {
  constexpr std::size_t largePage = 2 << 20;
  // Only advice: without it the memory is just slower to come.
  if (std::align(largePage, largePage, memory, bytes))
    madvise(memory, bytes - bytes % largePage, MADV_HUGEPAGE);
}
