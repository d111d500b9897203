#include "imagefiles/photocd/photocd_differences.h"

#include <vector>

#include "platform/data_error.h"

// The rest of an image pack has a fixed layout.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr int width = 64, height = 32;
  std::vector<std::uint8_t> picture(width * height * 3, 128);
  try {
    addPhotoCdDifferences(ImageView<std::uint8_t>(picture.data(), height, width, 3),
                          std::as_bytes(std::span(data, size)));
  } catch (const DataError&) {
  }
  return 0;
}
