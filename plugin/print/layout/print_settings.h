#pragma once

#include <string>

#include "print/layout/layout.h"
#include "settings/stores/record_store.h"

/// The size that new pictures get.
struct SizePreset {
  enum class Mode : std::int32_t { longSide = 0, shortSide, exactSize, originalSize = 4, fixedResolution };
  static constexpr double smallestValue = 0.1, largestValue = 999.9;

  Mode mode = Mode::longSide;
  double longSide = 15, shortSide = 10;  ///< centimetres
  double resolution = 300;               ///< pixels per inch

  bool operator==(const SizePreset&) const = default;
};

enum class PrintSourceMode : std::int32_t { folder = 1, albums, hostList, templates };

struct PrintDialogSettings {
  SizePreset size = {};
  EblMeasureUnit unit = EblMeasureUnit::centimeter;  ///< Centimetres and inches are offered.
  TextFont textFont = {};                            ///< New texts get this font.
  std::string printerProfile = {};
  int renderingIntent = 0;  ///< position in the list of the four
  std::string documentPath = {};
  std::string lastTemplateName = {};  ///< path below the templates folder
  bool rotateToFit = false, cropToFit = false, applyTemplateToNewPages = true, fitToPaper = true;
  Point minimumMargins{5, 5};  ///< millimetres between pictures
  PrintSourceMode sourceMode = PrintSourceMode::folder;
  int hostListIndex = 1;  ///< from 1
  std::string browserFolder = {};
  std::string proofProfile = {};  ///< It describes pictures without a profile; sRGB does when it is empty.

  bool operator==(const PrintDialogSettings&) const = default;
};

/// A missing record gives the defaults with `defaultUnit`, and a number out of its range its own default.
PrintDialogSettings loadPrintDialogSettings(const TaggedRecordFile& appStore, EblMeasureUnit defaultUnit);
/// A path that is too long for its field is forgotten, since a cut one would name another file.
bool savePrintDialogSettings(TaggedRecordFile& appStore, const PrintDialogSettings& settings);
