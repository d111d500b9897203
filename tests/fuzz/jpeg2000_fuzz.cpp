#include "imagefiles/jpeg2000/jpeg2000_reader.h"
#include "read_everything.h"

/// OpenJPEG takes seconds for a picture of many empty tiles.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  return readEverything<CblJpeg2000Reader, 1 << 14>(data, size);
}
