#pragma once

#include <string>

#include "settings/stores/store_files.h"

/// What windows and corrections need to know of the open picture, apart from its pixels.
struct PictureFacts {
  std::string path;
  int width = 0, height = 0;                 ///< pixels, as the file has them
  double widthInches = 0, heightInches = 0;  ///< the extent that frames lie in
  int resolution = 72;                       ///< pixels per inch
  bool isColor = true;
  bool isSixteenBit = false;
  bool isCameraRaw = false;
  bool hasInfrared = false;
  ScanMode mode;
  double activeGamma = 2.2;  ///< that the corrections work in
};
