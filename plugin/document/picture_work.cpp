#include "document/picture_work.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "document/new_frames.h"
#include "document/picture_records.h"

namespace {

std::vector<FrameSettings> framesAsSet(const PictureWork& work) {
  std::vector<FrameSettings> frames;
  for (const FrameSettings& frame : work.frames)
    frames.push_back(withoutDerivedValues(frame, {.negative = work.isNegative}));
  return frames;
}

bool isSameWork(const PictureWork& one, const PictureWork& other) {
  return one.orientation == other.orientation && one.isNegative == other.isNegative &&
         one.development == other.development && one.masks == other.masks &&
         one.greyConversion == other.greyConversion && one.settings == other.settings &&
         (one.frames == other.frames || std::ranges::is_permutation(framesAsSet(one), framesAsSet(other)));
}

/// A frame that has changed since is known by its place. One that was moved in the last step, or is left of
/// several after a reset, is the first at another.
FrameSettings* formerOfCurrent(FrameList& former, const FrameList& frames) {
  const auto isUnchanged = [present = frames.front()](const FrameSettings& other) mutable {
    present.iptcRecordId = other.iptcRecordId;
    return present == other;
  };
  if (const auto same = std::ranges::find_if(former, isUnchanged); same != former.end()) return &*same;
  const auto isAtPlaceOf = [](const FrameSettings& frame) {
    return [&frame](const FrameSettings& other) { return other.frameRect == frame.frameRect; };
  };
  auto found = std::ranges::find_if(former, isAtPlaceOf(frames.front()));
  if (found == former.end() && former.size() >= frames.size()) {
    found = std::ranges::find_if(
        former, [&](const FrameSettings& frame) { return std::ranges::none_of(frames, isAtPlaceOf(frame)); });
  }
  return found == former.end() ? nullptr : &*found;
}

}  // namespace

void takeSharedChoices(const PictureRecords& from, const FrameSettings& frame, PictureWork& work) {
  PictureSettings& own = work.settings;
  if (!isColorFrame(frame)) {
    work.greyConversion = from.named.greyConversion;
    own.greyFilter = from.settings.greyFilter;
  }
  if (!from.named.masks.empty()) own.softMaskWidth = from.settings.softMaskWidth;
  if (work.isNegative) own.filmTolerance = from.settings.filmTolerance;
  if (frame.defectRemovalMode == DefectRemovalMode::off) return;
  own.infraredGammaPositive = from.settings.infraredGammaPositive;
  own.infraredGammaNegative = from.settings.infraredGammaNegative;
  own.isDustExpert = from.settings.isDustExpert;
}

bool LastStep::isStep(const PictureWork& present) const {
  return !isSameWork(begun_, present);
}

void LastStep::begin(PictureWork present) {
  if (isStep(present)) former_ = std::move(begun_);
  begun_ = std::move(present);
}

std::optional<PictureWork> LastStep::exchange(PictureWork present) {
  begin(std::move(present));
  if (!former_) return std::nullopt;
  std::swap(begun_, *former_);
  // Where none comes or goes, the user goes on with the frame that he has chosen.
  if (begun_.frames.size() == former_->frames.size())
    if (const FrameSettings* chosen = formerOfCurrent(begun_.frames, former_->frames))
      makeFrameCurrent(begun_.frames, *chosen);
  return begun_;
}

void LastStep::keepCaption(const FrameList& frames, std::int32_t replaced) {
  changeFrames([&](FrameList& former) {
    FrameSettings* found = formerOfCurrent(former, frames);
    if (found && found->iptcRecordId == replaced) found->iptcRecordId = frames.front().iptcRecordId;
  });
}
