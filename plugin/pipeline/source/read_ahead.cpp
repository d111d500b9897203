#include "pipeline/source/read_ahead.h"

#include <array>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>

#include "imaging/parallel_rows.h"
#include "pipeline/steps/band_steps.h"

namespace {

/// Two bands that one thread fills in turns while another empties them.
template <class Sample>
class BandQueue {
 public:
  BandQueue(Rows source, int bandRows) : source_(std::move(source)), bandRows_(bandRows) {}

  void take(ImageView<Sample> rows, int firstRow) {
    for (int done = 0; done < rows.rows;) {
      const int row = firstRow + done, inBand = row % bandRows_;
      const int count = std::min(rows.rows - done, bandRows_ - inBand);
      waitForRow(row);
      const auto band = bandOf(row).view();
      parallelRows(count,
                   [&](int y) { std::ranges::copy(band.row(inBand + y), rows.row(done + y).begin()); });
      done += count;
      announce([&] { rowsTaken_ = row + count; });
    }
  }

 private:
  Image<Sample>& bandOf(int row) { return bands_[std::size_t(row / bandRows_) % bands_.size()]; }

  void fill(const std::stop_token& stop) {
    try {
      while (source_->rowsLeft() > 0 && waitForRoom(stop)) {
        readInto(bandOf(source_->nextRow()), *source_, std::min(bandRows_, source_->rowsLeft()));
        announce([&] { rowsMade_ = source_->nextRow(); });
      }
    } catch (...) {
      announce([&] { failure_ = std::current_exception(); });
    }
  }

  bool waitForRoom(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, stop, [&] { return rowsMade_ - rowsTaken_ <= bandRows_; });
    return !stop.stop_requested();
  }

  void waitForRow(int row) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return row < rowsMade_ || failure_; });
    if (row >= rowsMade_) std::rethrow_exception(failure_);
  }

  template <class Change>
  void announce(Change change) {
    const std::lock_guard lock(mutex_);
    change();
    changed_.notify_all();
  }

  Rows source_;
  int bandRows_;
  std::array<Image<Sample>, 2> bands_;
  std::mutex mutex_;
  std::condition_variable_any changed_;
  int rowsMade_ = 0, rowsTaken_ = 0;
  std::exception_ptr failure_;
  std::jthread thread_{[this](const std::stop_token& stop) { fill(stop); }};  // last: it ends first
};

}  // namespace

Rows readAhead(Rows source, int bandRows) {
  const RowFormat format = source->format();
  return withSampleType(format, [&]<class Sample>(Sample) {
    return makeRowsOf<Sample>(format,
                              [queue = std::make_unique<BandQueue<Sample>>(std::move(source), bandRows)](
                                  auto band, int firstRow) { queue->take(band, firstRow); });
  });
}
