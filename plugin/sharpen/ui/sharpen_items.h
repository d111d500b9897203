#pragma once

/// The items of the dialog for sharpening, descreening and grain removal.
namespace sharpenItem {

enum : int {
  detail = 1200,
  monochrome = 1216,
  help = 1368,
  helpOnBoth = 1369,

  guide = 1484,
  screenList = 1205,
  screenNumber = 1208,
  screenUnit = 1490,
  detectsScreen = 1213,
  intensive = 1534,
  keepsEdges = 1214,
  keepsText = 1215,
  adaptation = 1517,
  sensitivity = 1522,
  alsoSharpens = 1486,

  grainPresets = 1354,
  grainSection = 1538,
  grainStrength = 1514,
  grainStrengthNumber = 1211,
  grainThreshold = 1515,
  grainThresholdNumber = 1041,

  maskGroup = 1491,
  presets = 1030,
  strength = 1509,
  strengthNumber = 1207,
  threshold = 1510,
  thresholdNumber = 1037,
  matrix = 1204,
  expertSection = 1537,
  oversharpen = 1516,
  oversharpenNumber = 1042,
  tonalLimit = 1511,
  tonalLimitNumber = 1038,
  lightEdge = 1512,
  lightEdgeNumber = 1039,
  darkEdge = 1513,
  darkEdgeNumber = 1040,
  softShadows = 1203,
};

}  // namespace sharpenItem
