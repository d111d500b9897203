#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "imaging/scratch_picture.h"

/// Measures the halftone screen of a print, in the spectra of the tiles with the most even mid-tones.
class ScreenDetector {
 public:
  explicit ScreenDetector(const RowFormat& format);

  /// Hands the rows on and notes their tones. The detector must outlive them.
  Rows surveyTiles(Rows rows);
  /// Lines per inch of the coarsest channel; nothing when no screen stands out that is plausible at this
  /// resolution. `picture` holds the rows that were surveyed.
  std::optional<double> detect(const ScratchPicture& picture, int resolution) const;

 private:
  struct Tile {
    int left, top, score;
  };
  template <class Sample>
  void addBand(ImageView<Sample> band, int firstRow);
  int scoreTile(int left, int top) const;
  std::vector<Tile> pickBestTiles() const;

  RowFormat format_;
  int tileSide_;
  Image<std::uint32_t> cellSums_;
};

/// The same in one step, for a detail.
std::optional<double> detectScreen(Rows rows, int resolution, const std::string& scratchFolder,
                                   Progress& progress);
