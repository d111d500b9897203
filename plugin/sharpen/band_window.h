#pragma once

#include <algorithm>
#include <vector>

#include "imaging/image_view.h"

/// The rows around those that a filter can finish, for pictures that arrive in bands: a row is ready as soon
/// as `margin` rows follow it. Rows are counted from the top of the picture.
template <class Sample>
class BandWindow {
 public:
  explicit BandWindow(int margin) : margin_(margin) {}

  /// The rows of `band` must stay until the next call of `advance`. The last band may be empty.
  void add(ImageView<const Sample> band, bool last) {
    for (int y = 0; y < band.rows; ++y) rows_.push_back(band.row(y).data());
    if (band.rows > 0) rowSamples_ = band.rowSamples();
    end_ = first_ + int(rows_.size());
    readyEnd_ = std::max(next_, last ? end_ : end_ - margin_);
  }

  int firstReady() const { return next_; }
  int readyRows() const { return readyEnd_ - next_; }
  /// Above and below the picture its outermost rows repeat.
  const Sample* row(int y) const { return rows_[std::size_t(std::clamp(y, first_, end_ - 1) - first_)]; }
  /// Tells whether the whole surroundings of a row lie inside the picture.
  bool isInside(int y) const { return y >= margin_ && y + margin_ < end_; }

  /// Drops the ready rows and keeps copies of those that the next ones need.
  void advance() {
    next_ = readyEnd_;
    const int keptFirst = std::max(first_, next_ - margin_);
    std::vector<Sample> kept;
    kept.reserve(std::size_t(end_ - keptFirst) * rowSamples_);
    for (int y = keptFirst; y < end_; ++y) kept.insert(kept.end(), row(y), row(y) + rowSamples_);
    kept_ = std::move(kept);
    first_ = keptFirst;
    rows_.clear();
    for (int y = first_; y < end_; ++y) rows_.push_back(kept_.data() + std::size_t(y - first_) * rowSamples_);
  }

 private:
  int margin_;
  int first_ = 0, end_ = 0;      // rows that are there
  int next_ = 0, readyEnd_ = 0;  // rows that can be finished
  std::size_t rowSamples_ = 0;
  std::vector<const Sample*> rows_;
  std::vector<Sample> kept_;
};
