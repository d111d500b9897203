/*
 * Sorts a picture into text and picture areas, in overlapping blocks of 25 x 25 pixels. The pixels
 * of a block earn or lose points by brightness, tint and the contrast map, and scoreBlocks turns
 * their sum into the block's score and mean level. Bands can be scored one after another, since
 * the results gather in blocks_. Once the last one is in, markTextBlocks compares neighbouring
 * blocks and sets the flags that wantsSmoothing reads for each pixel.
 */
#include "sharpen/descreen/block_grid.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "platform/geometry.h"

namespace {

constexpr int windowBlocks = 5;
// Even in a window full of strong blocks, one that scores below this isn't marked as text.
constexpr int lowestTextScore = -1999;

/// What sorts the pixels of a block, in sample values.
struct Limits {
  Limits(float sensitivity, float full) {
    // The scale is 1 at the middle setting of 5. There the contrast limit is 25 on the map's own
    // range of 0 to 255; the other limits grow with the sample range and give 5.1 for neutral and
    // 10.2 for tinted in 8 bits.
    const float scale = 5 / sensitivity;
    const bool isLax = sensitivity < 4;
    contrast = int(0.1f * (sensitivity >= 5 ? sensitivity / 5 : std::sqrt(sensitivity) / 2) * 255);
    midLow = 0.48f * full, midHigh = 0.67f * full, narrowLow = 0.55f * full, narrowHigh = 0.6f * full;
    neutralInFlats = 0.02f * scale * full;
    neutralAtEdges = isLax ? 0.035f * scale * full : neutralInFlats;
    tinted = (isLax ? 0.045f * scale : 0.04f) * full;
    colored = 0.1f * (isLax ? scale : 1) * full;
    vivid = 0.13f * (isLax ? scale : 1) * full;
  }

  int contrast;
  float midLow, midHigh, narrowLow, narrowHigh;
  float neutralInFlats, neutralAtEdges;
  float tinted, colored, vivid;
};

/// The sums of a block. Points count twentieths of the score.
struct Tally {
  static constexpr int perScore = 20;
  int points = 0, neutralFlats = 0, coloredFlats = 0, grey = 0;
};

constexpr int neutralEdgePoints = 120, neutralFlatPoints = -7, midTonePoints = -70;

// A mid-tone costs 420 points at an edge and 350 in a flat, another edge pixel earns 120, and the
// rest count nothing. neutralFlats stays 0 here, so a grey block gets no paper bonus.
template <class Sample>
void tallyGreyRow(const Sample* samples, const std::uint8_t* map, int count, const Limits& limits,
                  Tally& tally) {
  for (int x = 0; x < count; ++x) {
    const auto grey = float(samples[x]);
    const int isMid = (grey > limits.midLow) & (grey < limits.midHigh), isEdge = map[x] > limits.contrast;
    tally.points +=
        isMid * (isEdge ? 6 * midTonePoints : midTonePoints - 280) + isEdge * (1 - isMid) * neutralEdgePoints;
    tally.coloredFlats += isMid * (1 - isEdge);
    tally.grey += samples[x];
  }
}

template <class Sample>
void tallyColorRow(const Sample* samples, int planeStep, const std::uint8_t* map, int count,
                   const Limits& limits, Tally& tally) {
  for (int x = 0; x < count; ++x) {
    const int red = samples[x], green = samples[planeStep + x], blue = samples[2 * planeStep + x];
    const int mean = (red + green + blue) / 3;
    const auto grey = float(mean);
    // The greatest distance of a channel from the mean: 200, 180 and 190 have the mean 190 and a
    // tint of 10.
    const auto tint =
        float(std::max(std::abs(mean - red), std::max(std::abs(mean - green), std::abs(mean - blue))));
    const int isMid = (grey > limits.midLow) & (grey < limits.midHigh), isEdge = map[x] > limits.contrast;
    const int isNarrow = (grey > limits.narrowLow) & (grey < limits.narrowHigh);
    const int isNeutral = tint < (isEdge ? limits.neutralAtEdges : limits.neutralInFlats);
    const int isTinted = (tint > limits.tinted) & (1 - isNeutral);
    // The classes nest, so their costs add up: a vivid pixel loses 80 + 250 + 350 = 680 points at
    // an edge and 1050 in a flat, mid-tones apart.
    const int isColored = isTinted & (tint > limits.colored), isVivid = isColored & (tint > limits.vivid);
    const int atEdge = isNeutral * (neutralEdgePoints + (2 * isMid + 7 * isNarrow) * midTonePoints) -
                       80 * isTinted - 250 * isColored - 350 * isVivid;
    const int inFlat = isNeutral * (neutralFlatPoints + isMid * midTonePoints) - 280 * isTinted -
                       350 * isColored - 420 * isVivid;
    tally.points += isMid * midTonePoints + (isEdge ? atEdge : inFlat);
    tally.neutralFlats += (1 - isEdge) * isNeutral;
    // A vivid pixel counts three times, so ten of them are enough to cancel the paper bonus in
    // scoreBlock.
    tally.coloredFlats += (1 - isEdge) * (isTinted + isColored + isVivid);
    tally.grey += mean;
  }
}

template <class Sample>
[[gnu::flatten]] BL_ROW_KERNEL Tally tallyBlock(ImageView<const Sample> band,
                                                ImageView<const std::uint8_t> map, Rect block,
                                                Limits limits) {
  Tally tally;
  for (int y = block.top; y < block.bottom; ++y) {
    const Sample* samples = &band.row(y)[block.left];
    if (band.channels == 1)
      tallyGreyRow(samples, &map.row(y)[block.left], rectWidth(block), limits, tally);
    else
      tallyColorRow(samples, band.width, &map.row(y)[block.left], rectWidth(block), limits, tally);
  }
  return tally;
}

/// Blocks that the picture's edge cuts off count as if they were whole.
int scoreBlock(const Tally& tally, const Rect& block) {
  constexpr int whole = BlockGrid::blockSide * BlockGrid::blockSide, fewColored = 30;
  const int pixels = rectWidth(block) * rectHeight(block);
  // The bonus offsets most of what blank paper loses in colour: 625 neutral pixels give -4375 / 20
  // = -218, plus 625 / 4 = 156, which leaves -62.
  const int paperBonus = tally.coloredFlats < fewColored ? tally.neutralFlats / 4 : 0;
  // The factor is a whole number: 10 x 25 pixels give 625 / 250 + 1 = 3.
  const int factor = pixels < whole && block.left != 0 ? whole / pixels + 1 : 1;
  return factor * (tally.points / Tally::perScore + paperBonus);
}

}  // namespace

// Members are initialised in the order of their declaration, which must keep sensitivity_ before
// threshold_, and across_ and down_ before blocks_. A sensitivity of 50 becomes 5 and the
// threshold 107, which 18 edge pixels of 6 points each exceed on otherwise bare grey paper. The
// lower bound of 1 keeps Limits from dividing by zero.
BlockGrid::BlockGrid(int width, int height, float sensitivity)
    : across_((width + blockStep - 1) / blockStep),
      down_((height + blockStep - 1) / blockStep),
      sensitivity_(std::max(sensitivity, 1.0f) / 10),
      threshold_(int(sensitivity_ / 5 * 4.3f * blockSide)),
      blocks_(std::size_t(across_) * std::size_t(down_)) {}

template <class Sample>
void BlockGrid::scoreBlocks(SourceView<Sample> band, ImageView<const std::uint8_t> map, int firstRow,
                            int rows) {
  constexpr int full = std::numeric_limits<Sample>::max();
  const Limits limits(sensitivity_, full);
  // Blocks that begin in the last rows reach into the overlap below them. Each index writes a
  // block of its own, so the threads need no lock.
  parallelRows((rows + blockStep - 1) / blockStep * across_, [&](int i) {
    const int left = i % across_ * blockStep, top = i / across_ * blockStep;
    const Rect pixels =
        clipRectTo({left, top, left + blockSide, top + blockSide}, {0, 0, band.width, band.rows});
    const Tally tally = tallyBlock(band, map, pixels, limits);
    Block& block = blocks_[firstRow / blockStep * across_ + i];
    block.score = toShort(scoreBlock(tally, pixels));
    // Dividing by the pixels first keeps 16 bits within an int: a white block sums up to about 41
    // million, which times 255 would overflow.
    block.level = std::uint8_t(tally.grey / (rectWidth(pixels) * rectHeight(pixels)) * 255 / full);
  });
}

template void BlockGrid::scoreBlocks<std::uint8_t>(SourceView<std::uint8_t>, ImageView<const std::uint8_t>,
                                                   int, int);
template void BlockGrid::scoreBlocks<std::uint16_t>(SourceView<std::uint16_t>, ImageView<const std::uint8_t>,
                                                    int, int);

// The neighbour counts and windows depend on scores alone, not on flags, so marking a block
// doesn't change what later ones find.
void BlockGrid::markTextBlocks() {
  const auto forEachBlock = [&](auto work) {
    for (int row = 0; row < down_; ++row)
      for (int column = 0; column < across_; ++column) work(row, column);
  };
  forEachBlock([&](int row, int column) { countStrongNeighbours(row, column); });
  // Up to 85 pixels across or down there are at most 5 blocks, too few for a window;
  // wantsSmoothing then goes by scores and neighbour counts.
  if (across_ <= windowBlocks || down_ <= windowBlocks) return;
  forEachBlock([&](int row, int column) { markWindow(row, column); });
  // From here on, text must come after the windows: markWindow can still set isSmooth on a block
  // that an earlier window marked as text, and markText takes it back.
  markEndsOfRuns();
  forEachBlock([&](int row, int column) {
    if (blockAt(row, column).score > 3 * threshold_) markText(row, column);
  });
}

BlockGrid::Block& BlockGrid::blockAt(int row, int column) {
  return blocks_[std::clamp(row, 0, down_ - 1) * across_ + std::clamp(column, 0, across_ - 1)];
}

// isDark stays as it is, and wantsSmoothing asks for it first, so a dark block is smoothed even if
// it is text.
void BlockGrid::markText(int row, int column) {
  blockAt(row, column).isText = true;
  blockAt(row, column).isSmooth = false;
}

/// Each edge of the grid counts as one.
void BlockGrid::countStrongNeighbours(int row, int column) {
  // A strong block alone in a corner thus counts 2 and stays sharp, while one inside the grid
  // counts 0 and is smoothed.
  int count = (row == 0 || row == down_ - 1) + (column == 0 || column == across_ - 1);
  for (int y = std::max(row - 1, 0); y <= std::min(row + 1, down_ - 1); ++y) {
    for (int x = std::max(column - 1, 0); x <= std::min(column + 1, across_ - 1); ++x)
      count += (y != row || x != column) && isStrong(blockAt(y, x));
  }
  blockAt(row, column).strongNeighbours = std::uint8_t(count);
}

// Windows that stick out at the right or bottom count the rim blocks repeatedly, through blockAt.
// The middle is at least 2 blocks from the top and left, so the first two rows and columns never
// become smooth or dark.
void BlockGrid::markWindow(int top, int left) {
  constexpr int places = windowBlocks * windowBlocks, fewStrong = 10;
  constexpr double darkLevel = 0.4 * 255;
  int strong = 0, level = 0;
  for (int i = 0; i < places; ++i) {
    const Block& block = blockAt(top + i / windowBlocks, left + i % windowBlocks);
    strong += isStrong(block);
    level += block.level;
  }
  // Text needs 13 strong blocks of 25. With 10 to 12 the window decides nothing but darkness.
  for (int i = 0; i < places && 2 * strong > places; ++i) {
    const int row = top + i / windowBlocks, column = left + i % windowBlocks;
    if (blockAt(row, column).score >= lowestTextScore) markText(row, column);
  }
  Block& middle = blockAt(top + windowBlocks / 2, left + windowBlocks / 2);
  if (strong < fewStrong) middle.isSmooth = true;
  if (level < darkLevel * places) middle.isDark = true;
}

/// The last letters of a line and the last lines of a column.
void BlockGrid::markEndsOfRuns() {
  constexpr int shortLine = 4, shortColumn = 2;
  for (int row = 0; row < down_; ++row) {
    for (int column = 0, run = 0; column < across_; ++column) {
      const bool goesOn = isStrong(blockAt(row, column));
      // After five or more strong blocks, the first weaker one may hold the rest of a word.
      if (!goesOn && run > shortLine) markText(row, column);
      run = goesOn ? run + 1 : 0;
    }
  }
  for (int column = 0; column < across_; ++column) {
    for (int row = 0, run = 0; row < down_; ++row) {
      const bool goesOn = isStrong(blockAt(row, column));
      // After three or more strong blocks this marks the last two of them and their left
      // neighbours; in column 0, blockAt turns the neighbour into the block itself.
      for (int i = 0; i < 4 && !goesOn && run > shortColumn; ++i) markText(row - 1 - i / 2, column - i % 2);
      run = goesOn ? run + 1 : 0;
    }
  }
}
