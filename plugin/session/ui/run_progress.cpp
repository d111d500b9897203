#include "session/ui/run_progress.h"

#include "platform/string_table.h"
#include "settings/frames/color_mode_name.h"
#include "widgets/picture/draw_bitmap.h"
#include "widgets/standard/progress_window.h"

ProgressPicture pictureInProgressWindow() {
  return {.show = [](const Bitmap& picture) { showProgressPicture(imageOfBitmap(picture).copy()); }};
}

std::string colorModeName(const RowFormat& format) {
  const OutputColor color = format.color == PixelColor::cmyk  ? OutputColor::cmyk
                            : format.color == PixelColor::lab ? OutputColor::lab
                                                              : OutputColor::rgb;
  return stringText(
      getColorModeNameId({.isColor = format.channels() > 1,
                          .bitDepth = format.color == PixelColor::lineArt ? 1 : format.sampleBits,
                          .color = color}));
}
