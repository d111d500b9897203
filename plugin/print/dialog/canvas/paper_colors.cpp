#include "print/dialog/canvas/paper_colors.h"

#include <algorithm>

#include "colormanagement/profiles/standard_profiles.h"
#include "pipeline/preview/preview_display.h"
#include "platform/data_error.h"
#include "widgets/picture/draw_bitmap.h"

/// The conversions for pictures of one profile. They are made once, since that takes longer than using them.
struct PaperColors::Way {
  CblIcmProfile source;
  std::once_flag isMade;
  std::optional<CblIcmProofTransform> proof;
  std::optional<MonitorColors> monitor;
};

PaperColors::PaperColors(PrintColors colors, const CblIcmProfile& monitor)
    : colors_(std::move(colors)),
      monitor_(monitor.isValid() ? monitor : standardProfile(StandardProfile::sRgb)) {}

QImage PaperColors::toScreen(const Bitmap& pixels, const CblIcmProfile& source) const {
  const auto way = wayFrom(source);
  Bitmap converted = convertBitmapDepth(pixels, 32);
  if (way->proof) way->proof->translateBitmap(converted, converted.bounds());
  for (int y = 0; y < converted.height(); ++y) way->monitor->convertRow(converted.row(y));
  return imageOfBitmap(converted).convertToFormat(QImage::Format_RGB32);
}

QColor PaperColors::toScreen(PageColor color) const {
  Bitmap pixel(1, 1, 32);
  fillDib(pixel, {color.red, color.green, color.blue});
  return toScreen(pixel, standardProfile(StandardProfile::sRgb)).pixelColor(0, 0);
}

std::shared_ptr<const PaperColors::Way> PaperColors::wayFrom(const CblIcmProfile& source) const {
  std::unique_lock lock(mutex_);
  auto known = std::ranges::find_if(ways_, [&](const auto& way) { return way->source.isSameAs(source); });
  if (known == ways_.end()) {
    constexpr std::size_t mostWays = 16;
    if (ways_.size() == mostWays) ways_.erase(ways_.begin());
    known = ways_.insert(ways_.end(), std::make_shared<Way>());
    (*known)->source = source;
  }
  const std::shared_ptr<Way> way = *known;
  lock.unlock();

  std::call_once(way->isMade, [&] {
    way->monitor.emplace(source, monitor_);
    const CblIcmProfile& printer = colors_.printerProfile;
    const CblIcmProfile target = printer.isValid() ? printer : standardProfile(StandardProfile::sRgb);
    try {
      if (!target.isSameAs(source)) way->proof.emplace(source, target, colors_.intent);
    } catch (const DataError&) {
      // The page is shown without the printer's colours; printing tells what is wrong with the profile.
    }
  });
  return way;
}
