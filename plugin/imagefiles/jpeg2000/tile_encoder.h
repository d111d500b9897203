#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imaging/row_source.h"

constexpr int jpeg2000TileSide = 512;

/// A tile as the pieces of a codestream. The header is the same for all tiles of a picture.
struct EncodedTile {
  std::vector<std::byte> mainHeader;
  std::vector<std::byte> tilePart;
};

struct TileOrder {
  RowFormat picture;
  int index = 0;  ///< row after row
  bool lossless = false;
  std::int64_t sizeLimit = 0;  ///< of the tile part; 0 for any
};

/// Encodes the tile that begins at column `left` of line-planar rows, which are as high as the tile. Tiles
/// know nothing of each other, so any number can be encoded at once. Throws `std::bad_alloc`.
template <class Sample>
EncodedTile encodeTile(ImageView<Sample> rows, int left, const TileOrder& order);
