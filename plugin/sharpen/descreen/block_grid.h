#pragma once

#include <cstdint>
#include <vector>

#include "imaging/image_view.h"

/// Tells text and line art from pictures, in blocks that overlap. Until it has scored any, all is picture.
class BlockGrid {
 public:
  static constexpr int blockSide = 25, overlap = 8, blockStep = blockSide - overlap;

  /// `sensitivity` runs from 1 to 100; the higher, the clearer text must be.
  BlockGrid(int width, int height, float sensitivity);

  /// Scores the blocks that begin in the first `rows` rows of `band`, which has `overlap` more unless the
  /// picture ends. `firstRow` is a multiple of `blockStep`; `map` holds the contrast of the same rows.
  template <class Sample>
  void scoreBlocks(SourceView<Sample> band, ImageView<const std::uint8_t> map, int firstRow, int rows);
  /// When all blocks have their scores.
  void markTextBlocks();

  bool wantsSmoothing(int y, int x) const {
    // A pixel lies in the block that begins last before it, and in the middle of that or the one before.
    const Block& inner =
        blocks_[std::max(y - overlap, 0) / blockStep * across_ + std::max(x - overlap, 0) / blockStep];
    if (inner.isDark || inner.isSmooth) return true;
    const int neighbours =
        std::max(inner.strongNeighbours, blocks_[y / blockStep * across_ + x / blockStep].strongNeighbours);
    return neighbours <= 1 || (!isStrong(inner) && !inner.isText && neighbours <= mostNeighbours);
  }

 private:
  static constexpr int mostNeighbours = 4;
  struct Block {
    std::int16_t score = 0;  ///< high for neutral contrast, low for colour and mid-tones
    std::uint8_t level = 0;  ///< mean, of 255
    std::uint8_t strongNeighbours = 0;
    bool isText = false, isSmooth = false, isDark = false;
  };

  bool isStrong(const Block& block) const { return block.score > threshold_; }
  /// Beyond the grid, it gives the nearest one.
  Block& blockAt(int row, int column);
  void markText(int row, int column);
  void countStrongNeighbours(int row, int column);
  void markWindow(int top, int left);
  void markEndsOfRuns();

  int across_, down_;
  float sensitivity_;  ///< 0.1 to 10
  int threshold_;
  std::vector<Block> blocks_;
};
