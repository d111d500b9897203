#pragma once

#include <memory>

#include "imaging/bitmap.h"

/// Takes bitmaps back when their last user lets go of them, on whichever thread: fresh memory costs more time
/// than correcting its pixels.
class BitmapPool {
 public:
  BitmapPool();
  /// With whatever it held before. Throws `std::bad_alloc`.
  std::shared_ptr<Bitmap> take(int width, int height);

 private:
  struct Spare;
  std::shared_ptr<Spare> spare_;
};
