#include "lighttable/ui/zoom_feed.h"

bool ZoomFeed::Slot::serves(const ZoomItem& item, std::optional<PixelSize> room) const {
  const auto isTurned = [this](const std::optional<PreviewOrientation>& orientation) {
    const auto known = orientation ? orientation : picture.fileOrientation;
    return known ? std::optional(orientationEntry(*known).turn) : std::nullopt;
  };
  const auto wanted = isTurned(item.orientation), asked = isTurned(request.orientation);
  return file == item.file && request.room == room && (!room || !wanted || !asked || wanted == asked);
}

void ZoomFeed::want(const ZoomItem& item, const ZoomItem* ahead, std::optional<PixelSize> room) {
  if (!slots_[current_].serves(item, room)) {
    converting_.cancel();
    slots_[current_].picture.progress.reset();
    current_ = 1 - current_;
    fill(slots_[current_], item, room);
    convertIfDue();
  }
  if (ahead) fill(slots_[1 - current_], *ahead, room);
}

void ZoomFeed::clear() {
  converting_.cancel();
  for (Slot& slot : slots_) {
    slot.reading.cancel();
    slot.file = {};
    slot.picture = {};
  }
}

void ZoomFeed::fill(Slot& slot, const ZoomItem& item, std::optional<PixelSize> room) {
  if (slot.serves(item, room)) return;
  slot.file = item.file;
  slot.request = {item.file.path, item.orientation, room};
  slot.picture = {};
  read(slot, slot.reading, false);
}

void ZoomFeed::read(Slot& slot, BackgroundWork& work, bool mayConvert) {
  ZoomPreviewRequest request = slot.request;
  request.mayConvert = mayConvert;
  const auto build = [supply = supply_, request](Progress& progress) {
    const ZoomPreview preview = buildZoomPreview(request, supply.thumbnails.settings(), progress);
    return Picture{preview.fitted.isEmpty() ? QImage() : supply.colors.toScreen(preview.fitted),
                   preview.whole,
                   preview.fileOrientation,
                   preview.isDraft,
                   {},
                   {}};
  };
  work.onFailure = [this, &slot](const Outcome& outcome) {
    slot.picture.failure = outcome.reason;
    slot.picture.progress.reset();
    if (onChange) onChange();
  };
  work.start(build, [this, &slot, mayConvert](Picture picture) {
    slot.picture = std::move(picture);
    if (&slot != &slots_[current_]) return;
    convertIfDue();
    if (onChange) onChange();
    if (mayConvert && onConverted) onConverted(slot.file.path);
  });
}

void ZoomFeed::convertIfDue() {
  Slot& slot = slots_[current_];
  if (!slot.picture.isDraft || !slot.picture.failure.empty()) return;
  slot.picture.progress = 0;
  converting_.onProgress = [this, &slot](const ProgressState& state) {
    slot.picture.progress = std::max(state.fraction, slot.picture.progress.value_or(0));
    if (onChange) onChange();
  };
  read(slot, converting_, true);
}
