#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

#include "imagefiles/tags/tag_directory.h"
#include "imaging/row_source.h"

/// What a written file tells beside its pixels; each format takes what it can carry. Empty = not there.
struct OutputMetadata {
  // Of the picture that it is made from, see `readSourceMetadata`.
  std::vector<std::string> sourcePaths;  ///< files that are open as a source, which are never written over
  CblTagDirectory sourceTags;
  std::vector<std::byte> sourceResources;  ///< an image-resource block; its paths are kept

  std::vector<std::byte> profile;  ///< describes the rows; empty when none is to be embedded
  bool isSrgb = false;             ///< of the rows, whether or not a profile says so
  std::vector<std::byte> iptc;     ///< the frame's datasets, else those of the source

  // For the program's own maker note.
  double gamma = 2.2;
  double scanResolution = 0;  ///< pixels per inch of the original: resolution x scale
  int modelNumber = 0;
  bool isRawOutput = false;

  bool isFromNegative = false;  ///< The rows are the positive.

  /// Makes the grey rows of the infrared channel, which a TIFF file keeps behind the picture.
  std::function<Rows()> infrared;
};

/// Fills in what comes from the source's file. One that can't be read gives nothing but its path.
OutputMetadata readSourceMetadata(const std::string& path);
