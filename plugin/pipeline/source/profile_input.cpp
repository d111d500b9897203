#include "pipeline/source/profile_input.h"

#include <algorithm>

#include "colormanagement/color_conversion.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/raw_steps.h"

TargetPicture readProfileInput(RunOrder order, const DoubleRect& area, Progress& progress) {
  constexpr double longestSide = 1600;
  const SourceImage& image = order.image;
  const Rect pixels = filePixelsOf(image, area);
  const double width = rectWidth(pixels), height = rectHeight(pixels);
  const double scale = std::min(longestSide / std::max(width, height), 1.0);
  const PixelSize size{std::max(int(width * scale), 1), std::max(int(height * scale), 1)};

  order.frame.rawOutput = 0;
  const Rows rows =
      developCameraColors(readPictureArea(image, area, size, AreaQuality::preview, &progress), order);
  const double inchesAcross = image.device.width / image.info.width,
               inchesDown = image.device.height / image.info.height;
  TargetPicture picture{
      readAllRows<std::uint16_t>(*rows),
      {pixels.left * inchesAcross, pixels.top * inchesDown, width * inchesAcross, height * inchesDown}};

  const double gamma = activeGammaOf(order) / sourceGammaOf(order);
  const ToneConditions tones = toneConditionsOf(order);
  for (int channel = 0; channel < 3; ++channel) {
    auto table = createGammaTable(16, gamma, order.settings.gammas.limitsSlope);
    if (tones.transferTable) tones.transferTable(table, channel);  // a file's own curve replaces the gamma
    for (int y = 0; y < picture.samples.rows(); ++y) {
      for (std::uint16_t& sample : picture.samples.view().plane(y, channel)) sample = table[sample];
    }
  }
  return picture;
}
