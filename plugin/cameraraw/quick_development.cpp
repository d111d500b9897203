/*
 * Finds the balance of a decoded picture and develops it to 24 bits for display.
 * `developRawPreview` takes its settings from `firstDevelopment`, which measures the light only
 * when the camera recorded none. The matrix then works on linear 16 bit rows, and a single table
 * adds gamma and contrast at the end.
 */
#include "cameraraw/quick_development.h"

#include <algorithm>

#include "cameraraw/camera_curves.h"
#include "cameraraw/camera_model.h"
#include "imaging/image.h"
#include "imaging/parallel_rows.h"
#include "imaging/statistics/channel_statistics.h"
#include "tonal/gamma_table.h"

namespace {

constexpr auto planar = SampleLayout::linePlanar;

// Green keeps its level and the others are raised or lowered to it: 0.2, 0.4, 0.1 give gains of 2
// and 4. A channel without any light gives nothing, as no finite gain could balance it.
std::optional<BalanceGains> gainsForGrey(double red, double green, double blue) {
  if (red <= 0 || green <= 0 || blue <= 0) return std::nullopt;
  return BalanceGains{green / red, green / blue};
}

}  // namespace

std::optional<BalanceGains> estimateBalance(ImageView<const std::uint16_t> picture, double whiteLevel) {
  ChannelStatisticsOptions options{.maximum = std::uint16_t(whiteLevel * 65535)};
  const ChannelStatistics all = channelStatistics16(picture, planar, options);
  options.reference = all.means;
  // The means of the first pass serve as the reference for what is nearly grey. If nothing
  // qualifies, those means are used themselves.
  const ChannelStatistics grey = channelStatistics16(picture, planar, options);
  const auto [red, green, blue] = grey.counted > 0 ? grey.means : all.means;
  return gainsForGrey(red, green, blue);
}

std::optional<BalanceGains> balanceOfGrey(ImageView<const std::uint16_t> place, double whiteLevel) {
  // Interpolation leaves clipped samples a little below the limit.
  const double clipped = 0.98 * whiteLevel * 65535;
  Vector3 sums{};
  for (int y = 0; y < place.rows; ++y) {
    const auto red = place.plane(y, 0), green = place.plane(y, 1), blue = place.plane(y, 2);
    for (std::size_t x = 0; x < red.size(); ++x) {
      // One clipped channel excludes the whole pixel, because the other two would shift the ratio
      // of the sums.
      if (std::max({red[x], green[x], blue[x]}) >= clipped) continue;
      sums[0] += red[x], sums[1] += green[x], sums[2] += blue[x];
    }
  }
  return gainsForGrey(sums[0], sums[1], sums[2]);
}

RawDevelopmentSettings firstDevelopment(const RawCameraRecord& camera,
                                        ImageView<const std::uint16_t> picture) {
  CblCameraModel model(camera);
  if (const auto gains = camera.hasAsShot ? std::nullopt : estimateBalance(picture, camera.whiteLevel))
    model.setGains(*gains, BalanceKind::measured);
  return model.settings();
}

Bitmap developRawPreview(const RawCameraRecord& camera, ImageView<const std::uint16_t> picture) {
  Bitmap bitmap(picture.width, picture.rows, 24);
  if (bitmap.isEmpty()) return bitmap;
  const WorkingSpace space = sRgbSpace();
  const CblCameraModel model(camera, firstDevelopment(camera, picture));
  Image<std::uint16_t> linear(picture.rows, picture.width, 3);
  applyCameraMatrixRows16(model.getDevelopmentMatrix(space), picture, linear.view());

  // One entry for each 16 bit value, so a sample is its own index and needs no range check.
  std::vector<std::uint16_t> tones = buildGammaTable(65536, 256, space.gamma);
  contrastCurve16(tones, 256);
  parallelRows(picture.rows, [&](int y) {
    for (int channel = 0; channel < 3; ++channel) {
      const auto samples = linear.view().plane(y, channel);
      for (int x = 0; x < picture.width; ++x) bitmap.pixel(x, y)[channel] = std::uint8_t(tones[samples[x]]);
    }
  });
  return bitmap;
}
