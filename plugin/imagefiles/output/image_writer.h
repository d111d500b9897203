#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "imagefiles/output/output_metadata.h"
#include "imagefiles/output/save_type.h"
#include "imaging/row_source.h"
#include "interfaces/save_options.h"
#include "platform/outcome.h"
#include "platform/progress.h"

/// What the header of a raw file holds beside the picture.
struct RawFileDetails {
  std::array<double, 4> area = {};  ///< left, top, width and height on the original, in inches
  float scaleX = 100, scaleY = 100;
  std::int16_t screenRuling = 0, resolution = 0;
  double qualityFactor = 0;
  std::array<double, 5> developmentValues = {};  ///< of a camera file
  /// A picture with more pixels than the threshold is followed by a reduced one of about the budget.
  std::int64_t reducedThreshold = 10'000'000, reducedBudget = 1'500'000;
};

class OutputFile;

struct WriterOptions {
  JPEGOptions jpeg = {};
  JPEG2000Options jpeg2000 = {};
  DCSOptions dcs = {};
  bool reducedImage = false;       ///< a large TIFF file gets a second, small picture for fast previews
  std::string scratchFolder = {};  ///< for formats that need the whole picture first
  RawFileDetails raw = {};
};

/// All files that a picture of the type becomes. The first is the one that the user names.
std::vector<std::string> outputPaths(EblSaveType type, const WriterOptions& options, const std::string& path);

/// Writes all rows into an empty file of the type, while the next ones are being made. Unless it answers
/// "done", what stood at the file's path is as it was. It reports to the level of `progress` that is open.
/// Any number of writers may work at once.
Outcome runImageWriter(EblSaveType type, RowSource& rows, const OutputMetadata& metadata,
                       const WriterOptions& options, OutputFile& file, Progress& progress);
/// The same for a path where all that stands there now may be replaced.
Outcome runImageWriter(EblSaveType type, RowSource& rows, const OutputMetadata& metadata,
                       const WriterOptions& options, const std::string& path, Progress& progress);
