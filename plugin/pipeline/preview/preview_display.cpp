#include "pipeline/preview/preview_display.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "colormanagement/output_channels.h"
#include "imaging/bitmap_rows.h"
#include "imaging/image.h"
#include "imaging/parallel_rows.h"
#include "imaging/resampling/orient_rows.h"
#include "pipeline/preview/bitmap_pool.h"
#include "pipeline/preview/soft_proof.h"
#include "platform/data_error.h"
#include "platform/error_log.h"

namespace {

void showChannels(ImageView<std::uint8_t> row, unsigned channels) {
  constexpr unsigned alpha = 8;
  if (std::has_single_bit(channels))
    expandGreyToRgb8(row, std::countr_zero(channels), false, row);
  else if (channels != 0 && channels != PreviewView::allChannels)
    maskChannels(row, channels | alpha);
}

void shadePixels(std::span<std::uint8_t> pixels, PreviewShade shade) {
  const int towards = shade == PreviewShade::lighter ? 255 : 0;
  for (std::size_t i = 0; i < pixels.size(); i += bitmapChannels) {
    for (std::size_t channel = 0; channel < 3; ++channel)
      pixels[i + channel] = std::uint8_t((pixels[i + channel] + towards) / 2);
  }
}

void shadeOutsideFrames(std::span<std::uint8_t> row, int y, const DisplaySettings& settings) {
  const PreviewShade shade = settings.view.shade;
  if (shade != PreviewShade::darker && shade != PreviewShade::lighter) return;
  const int width = int(row.size() / bitmapChannels);
  std::vector<RowSpan> inside{{width, width}};
  for (const FramePlace& frame : settings.frames) inside.push_back(frame.spanOfRow(y));
  std::ranges::sort(inside, {}, &RowSpan::first);
  int x = 0;
  for (const RowSpan& span : inside) {
    if (span.first > x) shadePixels(pixelsOfSpan(row, {x, span.first}), shade);
    x = std::max(x, span.last);
  }
}

}  // namespace

MonitorColors::MonitorColors(const CblIcmProfile& working, const CblIcmProfile& monitor)
    : working_(working), monitor_(monitor) {
  if (!working.isValid() || !monitor.isValid() || working.isSameAs(monitor)) return;
  try {
    const ColorTransform transform(working, monitor, RenderingIntent::perceptual);
    if (transform.sourceChannels() != 3 || transform.destinationChannels() != 3)
      throw DataError("a profile isn't one for red, green and blue");
    transform_ = transform;
  } catch (const DataError& error) {
    writeErrorLog(std::string("The preview does without the monitor profile: ") + error.what());
  }
}

void MonitorColors::convertRow(std::span<std::uint8_t> pixels) const {
  if (!transform_) return;
  Image<std::uint16_t> planes(1, int(pixels.size() / bitmapChannels), 3);
  unpackBitmapRow(pixels, planes.view());
  transform_->convert(planes.view(), SampleLayout::linePlanar);
  packBitmapRow<std::uint16_t>(planes.view(), pixels);
}

void displayPreview(const Bitmap& corrected, const DisplaySettings& settings, Bitmap& screen) {
  parallelRows(screen.height(), [&](int y) {
    const ImageView<std::uint8_t> row = screen.view().band(y, 1);
    if (&screen != &corrected) std::ranges::copy(corrected.row(y), row.data);
    if (settings.softProof) settings.softProof->convertRow(row);
    showChannels(row, settings.view.channels);
    settings.monitor.convertRow(row.row(0));
    shadeOutsideFrames(row.row(0), y, settings);
  });
}

std::shared_ptr<const Bitmap> orientedBitmap(std::shared_ptr<const Bitmap> bitmap,
                                             const OrientationEntry& steps, BitmapPool& pool) {
  if (!steps.turn && !steps.mirrorX && !steps.mirrorY) return bitmap;
  const Rect shown = previewArea(bitmap->bounds(), steps);
  auto result = pool.take(rectWidth(shown), rectHeight(shown));
  orientImageRows<std::uint8_t>(bitmap->view(), result->view(), steps, SampleLayout::interleaved);
  return result;
}
