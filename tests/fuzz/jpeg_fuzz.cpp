#include "imagefiles/jpeg/jpeg_reader.h"
#include "read_everything.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  return readEverything<CblJpegReader>(data, size);
}
