#include "pipeline/preview/bitmap_rows.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <vector>

#include "colormanagement/pixel_rows.h"
#include "imaging/row_kernel.h"

namespace {

template <class Sample>
std::uint8_t toByte(Sample sample) {
  if constexpr (sizeof(Sample) == 1)
    return sample;
  else
    return toDepth<std::uint8_t>(sample);
}

template <class Sample>
BL_ROW_KERNEL void packPixels(const Sample* red, const Sample* green, const Sample* blue, std::size_t count,
                              std::uint8_t* __restrict pixels) {
  for (std::size_t x = 0; x < count; ++x) {
    pixels[4 * x] = toByte(red[x]);
    pixels[4 * x + 1] = toByte(green[x]);
    pixels[4 * x + 2] = toByte(blue[x]);
    pixels[4 * x + 3] = 255;
  }
}

BL_ROW_KERNEL void unpackPixels(const std::uint8_t* pixels, std::size_t count, std::uint16_t* __restrict red,
                                std::uint16_t* __restrict green, std::uint16_t* __restrict blue) {
  for (std::size_t x = 0; x < count; ++x) {
    red[x] = std::uint16_t(pixels[4 * x] * 257);
    green[x] = std::uint16_t(pixels[4 * x + 1] * 257);
    blue[x] = std::uint16_t(pixels[4 * x + 2] * 257);
  }
}

}  // namespace

template <class Sample>
void packBitmapRow(SourceView<Sample> planes, std::span<std::uint8_t> pixels, int first) {
  const auto plane = [&](int channel) {
    return planes.plane(0, planes.channels == 1 ? 0 : channel).data() + first;
  };
  packPixels(plane(0), plane(1), plane(2), pixels.size() / bitmapChannels, pixels.data());
}

template void packBitmapRow<std::uint8_t>(SourceView<std::uint8_t>, std::span<std::uint8_t>, int);
template void packBitmapRow<std::uint16_t>(SourceView<std::uint16_t>, std::span<std::uint8_t>, int);

void unpackBitmapRow(std::span<const std::uint8_t> pixels, ImageView<std::uint16_t> planes) {
  unpackPixels(pixels.data(), pixels.size() / bitmapChannels, planes.plane(0, 0).data(),
               planes.plane(0, 1).data(), planes.plane(0, 2).data());
}

struct BitmapPool::Spare {
  static constexpr std::size_t capacity = 4;
  std::mutex mutex;
  std::vector<Bitmap> bitmaps;  ///< the newest last
};

BitmapPool::BitmapPool() : spare_(std::make_shared<Spare>()) {
  spare_->bitmaps.reserve(Spare::capacity);
}

std::shared_ptr<Bitmap> BitmapPool::take(int width, int height) {
  auto bitmap = std::make_unique<Bitmap>();
  {
    std::lock_guard lock(spare_->mutex);
    const auto found = std::ranges::find(spare_->bitmaps, Rect{0, 0, width, height}, &Bitmap::bounds);
    if (found != spare_->bitmaps.end()) {
      *bitmap = std::move(*found);
      spare_->bitmaps.erase(found);
    }
  }
  if (bitmap->isEmpty()) *bitmap = Bitmap(width, height, 32);
  if (bitmap->isEmpty()) throw std::bad_alloc();

  return {bitmap.release(), [pool = std::weak_ptr(spare_)](Bitmap* released) {
            const std::unique_ptr<Bitmap> owned(released);
            const auto spare = pool.lock();
            if (!spare) return;
            std::lock_guard lock(spare->mutex);
            if (spare->bitmaps.size() == Spare::capacity) spare->bitmaps.erase(spare->bitmaps.begin());
            spare->bitmaps.push_back(std::move(*owned));
          }};
}
