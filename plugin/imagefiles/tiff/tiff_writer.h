#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imagefiles/output/write_order.h"

/// An uncompressed file with one strip; behind it the reduced picture, the image resources and the
/// infrared channel. The program's own maker note stands among the resources. Unprocessed scans, which don't
/// go to other programs, have it in its tag, too.
void writeTiff(const WriteOrder& order);

/// A whole small file of interleaved pixels, as EPS files hold it for their preview. It also tells the
/// resolution of the picture, whose `format` is given, and the tags of its source.
std::vector<std::byte> buildPreviewTiff(ImageView<const std::uint8_t> pixels, RowFormat format,
                                        const OutputMetadata& metadata);
