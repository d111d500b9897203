#pragma once

/// The panes of the light table offer the steps 1 to 4.
constexpr int smallestSizeStep = 1, largestSizeStep = 4;

constexpr int thumbnailSizeForStep(int step) {
  constexpr int sizes[] = {32, 64, 96, 128, 256, 512};
  return step >= 1 && step <= 6 ? sizes[step - 1] : 128;
}

/// The longer side of a thumbnail in the database.
constexpr int storedThumbnailSide = 512;

/// A thumbnail's cell, in points: its square, a badge above it, and lines of text below it.
struct CellShape {
  static constexpr int border = 5, badgeHeight = 11, lineHeight = 16;
  static constexpr int gap = 10;  ///< between two cells, and at the edges of a pane

  int sizeStep = 2;
  bool hasCaption = false;

  constexpr int side() const { return thumbnailSizeForStep(sizeStep); }
  constexpr int width() const { return side() + 2 * border; }
  constexpr int height() const { return width() + badgeHeight + (hasCaption ? 2 : 1) * lineHeight; }
  bool operator==(const CellShape&) const = default;
};
