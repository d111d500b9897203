#include <cstdint>

#include "cameraraw/raw_metadata.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

/// LibRaw reads the pixels of camera files; their tags are read here. The first byte tells the format.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::array formats{"picture.dng", "picture.mrw", "picture.raf", "picture.thm"};
  if (size == 0) return 0;
  const TemporaryFile file(formats[data[0] % formats.size()]);
  if (!writeFile(file.path(), std::as_bytes(std::span(data, size).subspan(1)))) return 0;
  RawMetadata metadata(file.path());
  metadata.readBlocks();
  metadata.tagsOfDevelopedPicture({}).buildExifSegment();
  return 0;
}
