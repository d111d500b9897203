#pragma once

/// The commands of the main window and the palette. A button has the id of its command.
namespace command {
enum Id : int {
  closeBox = 2,
  openOrPreview = 1012,
  scan = 1017,
  quit = 1018,
  options = 1019,

  // The palette's tools.
  expertDialog = 1058,
  zoomToFrame = 1060,
  globalColor = 1061,
  selectiveColor = 1062,
  gradation = 1063,
  histogram = 1064,
  imageAutomatic = 1065,
  highlightShadow = 1066,

  // The palette asks for these, once somebody has added them.
  proofingSettings = 1446,
  greyConversion = 10501,  ///< takes the place of `selectiveColor` for a grey frame
  midtoneDialog = 10502,   ///< a double click on the pipette for neutral points
  filterDialog = 10503,    ///< after a filter with settings was chosen: the frame has its mode already

  // The palette has these itself.
  toggleDensitometerDock = 10300,
  resetCorrections = 10510,
  resetAll = 10511,
  resetHighlightShadow = 10512,

  // The main window's tool column.
  scannerCalibration = 1196,
  lampBrightness = 1197,
  focus = 1198,
  eject = 1199,
  about = 1200,
  quickStart = 1201,
  mirror = 1207,
  grainReduction = 1208,
  holderIndex = 1211,
  it8Calibration = 1213,
  assistant = 1217,
  scannerDustRemoval = 1218,
  multiSampling = 1219,
  lightTable = 1220,
  rotate = 1221,
  stripOffset = 1222,
  deleteFrame = 1223,
  extremePoints = 1224,
  frameNumbers = 1225,
  sourceOption = 1226,
  dustRemovalDialog = 1227,
  print = 1228,
  dustRemoval = 1229,
  hotFolder = 1230,
  iptc = 1231,
  introduction = 1232,
  fullScreenPreview = 1233,
  filmFormat = 1234,
  adaptiveContrast = 1235,
  multiExposure = 1236,
  sixColors = 1237,
  printerProfiling = 1348,
  redEyes = 1367,
  cloning = 1368,
  findFrames = 1408,
  zoomChoice = 1447,
  jobManager = 40019,

  // Keys and menus.
  leaveLightTable = 1353,
  prescan = 10100,
  stopPrescan = 10110,
  maximizePreview = 10400,
  undo = 40001,
  closeWindow = 40007,
  frameWholePicture = 40008,
  quitByKey = 40021,
  quitBySystemKey = 40024,
};

/// The preview as the owner of a menu.
constexpr int previewMenu = 1047;
}  // namespace command
