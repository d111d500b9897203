#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/outcome.h"

/// What a person sees of a long operation.
struct ProgressState {
  std::string text;
  float fraction = 0;
  int item = 0, itemCount = 0;  ///< "#2/5"; a count of 0 means that it is not known
  bool canCancel = false;
  bool compact = false;  ///< without thumbnail and item counter
};

/// Carries the reports of long work to whoever shows them, and the wish to cancel back to the work. All
/// operations may be called from any thread. `Progress()` shows nothing and never cancels, for work that
/// nobody watches.
///
///     ProgressLevel level(progress, {.message = "Bild lesen..."});
///     for (int y = 0; y < rows; ++y) {
///       readRow(y);
///       if (progress.update(y + 1, rows)) return false;  // cancelled
///     }
class Progress {
 public:
  Progress() = default;
  /// `show` gets every change that is worth showing, on the thread that works. It must not call this object.
  explicit Progress(std::function<void(const ProgressState&)> show) : show_(std::move(show)) {}

  /// Reports `done` of `total`; true when the user has cancelled. Cheap enough for every row: a report is
  /// passed on only when the value has moved by more than one of `steps`, or another item has begun.
  bool update(std::int64_t done, std::int64_t total, int item = 0, int itemCount = 0, int steps = 100) {
    float fraction =
        total > 0 ? std::clamp(static_cast<float>(done) / static_cast<float>(total), 0.0F, 1.0F) : 0.0F;
    int value = static_cast<int>(fraction * 1000);
    bool moved = std::abs(value - shownValue_) > 1000 / steps || (value == 1000 && shownValue_ != 1000);
    if (moved || item != shownItem_) {
      std::lock_guard lock(mutex_);
      shownValue_ = value;
      shownItem_ = item;
      state_.fraction = fraction;
      state_.item = item;
      state_.itemCount = itemCount;
      show();
    }
    return cancelled_;
  }

  /// The same for work that ends by throwing `WorkCancelled`.
  void report(std::int64_t done, std::int64_t total) {
    if (update(done, total)) throw WorkCancelled();
  }
  void throwIfCancelled() const {
    if (cancelled_) throw WorkCancelled();
  }

  bool cancelled() const { return cancelled_; }
  void cancel() { cancelled_ = true; }

  /// These change the text of the innermost level.
  void setMessage(std::string message) {
    changeLevel([&](Level& level) { level.message = std::move(message); });
  }
  void setPrefix(std::string prefix) {
    changeLevel([&](Level& level) { level.prefix = std::move(prefix); });
  }

 private:
  friend class ProgressLevel;
  struct Level {
    std::string message = {};
    std::string prefix = {};  ///< stands before the message: "CMYK: Bild schreiben..."
    bool canCancel = true;
    bool compact = false;
  };

  void open(Level level) {
    std::lock_guard lock(mutex_);
    levels_.push_back(std::move(level));
    shownValue_ = -1;
    state_.fraction = 0;
    showLevel();
  }

  void close() {
    std::lock_guard lock(mutex_);
    levels_.pop_back();
    if (!levels_.empty()) showLevel();
  }

  template <class Change>
  void changeLevel(Change change) {
    std::lock_guard lock(mutex_);
    if (levels_.empty()) return;
    change(levels_.back());
    showLevel();
  }

  void showLevel() {
    const Level& level = levels_.back();
    state_.text = level.prefix.empty() ? level.message : level.prefix + ": " + level.message;
    state_.canCancel = level.canCancel;
    state_.compact = level.compact;
    show();
  }

  void show() {
    if (show_) show_(state_);
  }

  std::function<void(const ProgressState&)> show_;
  std::atomic<bool> cancelled_ = false;
  std::atomic<int> shownValue_ = -1;  ///< in thousandths
  std::atomic<int> shownItem_ = 0;
  std::mutex mutex_;
  std::vector<Level> levels_;
  ProgressState state_;
};

/// One operation within long work, for as long as the object lives. An operation called from inside it opens
/// its own; afterwards the text of the outer one is shown again.
class [[nodiscard]] ProgressLevel {
 public:
  using Options = Progress::Level;
  ProgressLevel(Progress& progress, Options options) : progress_(progress) {
    progress_.open(std::move(options));
  }
  ~ProgressLevel() { progress_.close(); }
  ProgressLevel(const ProgressLevel&) = delete;
  ProgressLevel& operator=(const ProgressLevel&) = delete;

 private:
  Progress& progress_;
};
