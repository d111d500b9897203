#include "imaging/bitmap.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>

#include "imaging/parallel_rows.h"
#include "imaging/pixel_memory.h"

namespace {

constexpr std::uint8_t opaque = 255;

void setColor(std::uint8_t* pixel, int bytesPerPixel, RgbColor color) {
  pixel[0] = color.red;
  pixel[1] = color.green;
  pixel[2] = color.blue;
  if (bytesPerPixel == 4) pixel[3] = opaque;
}

bool isEmptyRect(const Rect& rect) {
  return rect.left >= rect.right || rect.top >= rect.bottom;
}

/// The neighbouring source pixels that make up one destination pixel along one axis; the weights add up to
/// 65,536.
struct Taps {
  int first = 0;
  std::vector<std::uint32_t> weights;
};

constexpr double fullWeight = 65536;

/// The part of the source that the destination pixel covers.
Taps averagingTaps(int position, int sourceLength, int destinationLength) {
  const double scale = double(sourceLength) / destinationLength;
  const double begin = position * scale, end = std::min<double>(begin + scale, sourceLength);
  Taps taps{std::min(int(begin), sourceLength - 1), {}};
  std::uint32_t given = 0;
  for (int i = taps.first; i < end; ++i) {
    // Rounding the running sum keeps the total exact.
    const auto sum = std::uint32_t((std::min(i + 1.0, end) - begin) / (end - begin) * fullWeight + 0.5);
    taps.weights.push_back(sum - given);
    given = sum;
  }
  return taps;
}

/// The two pixels whose centres are nearest.
Taps interpolatingTaps(int position, int sourceLength, int destinationLength) {
  const double centre = (position + 0.5) * sourceLength / destinationLength - 0.5;
  const double inside = std::clamp<double>(centre, 0, sourceLength - 1);
  const int first = std::min(int(inside), std::max(sourceLength - 2, 0));
  const auto second = std::uint32_t((inside - first) * fullWeight + 0.5);
  if (sourceLength == 1) return {0, {std::uint32_t(fullWeight)}};
  return {first, {std::uint32_t(fullWeight) - second, second}};
}

std::vector<Taps> tapsOfAxis(int sourceLength, int destinationLength, int firstVisible, int lastVisible) {
  const auto tapsAt = destinationLength < sourceLength ? averagingTaps : interpolatingTaps;
  std::vector<Taps> result;
  for (int i = firstVisible; i < lastVisible; ++i)
    result.push_back(tapsAt(i, sourceLength, destinationLength));
  return result;
}

}  // namespace

Bitmap::Bitmap(int width, int height, int bitsPerPixel) {
  if (width <= 0 || height <= 0 || (bitsPerPixel != 8 && bitsPerPixel != 24 && bitsPerPixel != 32)) return;
  const std::int64_t rowBytes = (std::int64_t(width) * bitsPerPixel + 31) / 32 * 4;
  try {
    bytes_ = zeroedSamples<std::uint8_t>(std::size_t(rowBytes) * std::size_t(height));
  } catch (const std::bad_alloc&) {
    return;
  } catch (const std::length_error&) {
    return;
  }
  width_ = width;
  height_ = height;
  bytesPerPixel_ = bitsPerPixel / 8;
  rowBytes_ = rowBytes;
  if (bytesPerPixel_ == 4) fillDib(*this, {});
}

ImageView<std::uint8_t> Bitmap::view(const Rect& rect) {
  const Rect inside = clipRectTo(rect, bounds());
  if (isEmptyRect(inside)) return view().band(0, 0);
  return {pixel(inside.left, inside.top), rectHeight(inside), rectWidth(inside), bytesPerPixel_, rowBytes_};
}

RgbColor Bitmap::color(int x, int y) const {
  const std::uint8_t* p = pixel(x, y);
  return hasColor() ? RgbColor{p[0], p[1], p[2]} : RgbColor{p[0], p[0], p[0]};
}

void fillDib(Bitmap& bitmap, RgbColor color) {
  fillBitmapRect(bitmap, bitmap.bounds(), color);
}

void fillBitmapRect(Bitmap& bitmap, const Rect& rect, RgbColor color) {
  const Rect inside = clipRectTo(rect, bitmap.bounds());
  if (!bitmap.hasColor() || isEmptyRect(inside)) return;
  for (int x = inside.left; x < inside.right; ++x) {
    setColor(bitmap.pixel(x, inside.top), bitmap.bytesPerPixel(), color);
  }
  for (int y = inside.top + 1; y < inside.bottom; ++y) {
    std::memcpy(bitmap.pixel(inside.left, y), bitmap.pixel(inside.left, inside.top),
                std::size_t(rectWidth(inside)) * std::size_t(bitmap.bytesPerPixel()));
  }
}

void stretchDibIntoDib(const Bitmap& source, const Rect& sourceRect, Bitmap& destination,
                       const Rect& destinationRect) {
  const Rect from = clipRectTo(sourceRect, source.bounds());
  const Rect to = clipRectTo(destinationRect, destination.bounds());
  if (source.bytesPerPixel() != destination.bytesPerPixel() || isEmptyRect(from) || isEmptyRect(to)) return;

  const auto columns = tapsOfAxis(rectWidth(from), rectWidth(destinationRect), to.left - destinationRect.left,
                                  to.right - destinationRect.left);
  const auto rows = tapsOfAxis(rectHeight(from), rectHeight(destinationRect), to.top - destinationRect.top,
                               to.bottom - destinationRect.top);
  const std::size_t channels = std::size_t(source.bytesPerPixel());
  const std::size_t samples = std::size_t(rectWidth(from)) * channels;
  parallelRows(rectHeight(to), [&](int y) {
    const Taps& rowTaps = rows[std::size_t(y)];
    std::vector<std::uint32_t> sums(samples);
    for (std::size_t tap = 0; tap < rowTaps.weights.size(); ++tap) {
      const std::uint8_t* line = source.pixel(from.left, from.top + rowTaps.first + int(tap));
      const std::uint32_t weight = rowTaps.weights[tap];
      for (std::size_t i = 0; i < samples; ++i) sums[i] += line[i] * weight;
    }
    std::uint8_t* out = destination.pixel(to.left, to.top + y);
    for (const Taps& taps : columns) {
      for (std::size_t channel = 0; channel < channels; ++channel) {
        const std::uint32_t* sample = &sums[std::size_t(taps.first) * channels + channel];
        std::uint32_t sum = 1 << 23;
        for (const std::uint32_t weight : taps.weights) {
          sum += (*sample >> 8) * weight;
          sample += channels;
        }
        *out++ = std::uint8_t(sum >> 24);
      }
    }
  });
}

Bitmap convertBitmapDepth(const Bitmap& source, int bitsPerPixel) {
  if (source.bitsPerPixel() == bitsPerPixel) return source;
  Bitmap result(source.width(), source.height(), bitsPerPixel);
  if (!result.hasColor()) return {};
  for (int y = 0; y < result.height(); ++y) {
    for (int x = 0; x < result.width(); ++x) {
      setColor(result.pixel(x, y), result.bytesPerPixel(), source.color(x, y));
    }
  }
  return result;
}
