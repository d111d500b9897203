#pragma once

#include <cstdint>

#include "imaging/bitmap.h"
#include "settings/frame_settings.h"

/// How a channel button of a tone dialog was clicked.
struct ChannelClick {
  int channel = 0;              ///< 0 all colours, 1 to 3 one of them
  bool isSecond = false;        ///< right after another click
  bool togglesOne = false;      ///< with the Shift key
  bool copiesToOthers = false;  ///< with the Alt key
};

/// Which tone blocks of a colour frame are edited after a click. Bit 0 of `selection` stands for the master
/// block, bits 1 to 3 for the colours. Copying gives all selected colours the tone block of the one that was
/// clicked.
std::uint8_t selectEditChannels(std::uint8_t selection, const ChannelClick& click, FrameSettings& frame);
