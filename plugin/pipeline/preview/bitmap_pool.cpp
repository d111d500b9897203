#include "pipeline/preview/bitmap_pool.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <vector>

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
