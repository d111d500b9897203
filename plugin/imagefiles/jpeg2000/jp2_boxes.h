#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/files/stream.h"

/// What the boxes of a JP2 or JPX file say about its first picture.
struct Jp2Boxes {
  /// How the colours are described.
  enum class ColorMethod { none = 0, enumerated = 1, restrictedProfile = 2, anyProfile = 3 };

  std::int64_t codestreamPosition = 0, codestreamLength = 0;
  ColorMethod colorMethod = ColorMethod::none;
  std::uint32_t colorSpace = 0;  ///< number of an enumerated one
  std::vector<std::byte> profile;
  bool hasPalette = false;                          ///< the samples are places in a list of colours
  double xPixelsPerMeter = 0, yPixelsPerMeter = 0;  ///< 0 = not there
};

/// Throws `DataError` when the file has no JPEG 2000 codestream.
Jp2Boxes readJp2Boxes(CblFileStream& stream);
