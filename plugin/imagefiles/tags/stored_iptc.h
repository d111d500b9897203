#pragma once

#include <cstddef>
#include <vector>

class TiffMetadata;

/// The IPTC data of a picture as they stand in its tags.
struct StoredIptc {
  std::vector<std::byte> bytes = {};
  bool isWhole = true;  ///< Otherwise the tags hold more than can be read.
};

/// They stand in a tag of their own and among the image resources, and some programs cut the one or turn its
/// bytes. The first that can be read to their end count.
StoredIptc readStoredIptc(const TiffMetadata& tags);
