#pragma once

#include <cstdint>

#include "widgets/dialog.h"

/// What the buttons for the channels show.
struct ChannelButtons {
  bool isRgb = true;            ///< false: cyan, magenta, yellow
  std::uint8_t selection = 14;  ///< of `selectEditChannels`
  int histogramMode = 0;        ///< 0 normal, 1 channels one above the other, 2 overlapping
};

/// The items that show it; 0 stands for one that the dialog doesn't have.
struct ChannelButtonIds {
  int model = 1076;
  int master = 1077;
  int colors[3] = {1078, 1079, 1080};
  int histogramMode = 1081;
};

void setChannelButtonImages(const CblDialog& dialog, const ChannelButtons& buttons,
                            const ChannelButtonIds& ids = {});
