#pragma once

#include <map>
#include <optional>
#include <string>

#include "cameraraw/raw_picture.h"
#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/stored_mask.h"
#include "imaging/geometry/orientation.h"
#include "pipeline/run_settings.h"
#include "settings/frames/frame_list.h"

struct PictureRecords;

/// All that a user can do to a picture, as it stands at one moment. Strokes, red eyes and captions stay in
/// the picture's store, where nobody deletes or changes what a frame names.
struct PictureWork {
  FrameList frames = {};
  PreviewOrientation orientation = {};
  bool isNegative = false;
  RawDevelopmentSettings development = {};
  /// Those that the frames name; one that is missing has no value.
  std::map<std::string, std::optional<StoredMask>> masks = {};
  GreyConversionSettings greyConversion = {};
  PictureSettings settings = {};
  /// What new pictures begin with. A choice counts for them too, until Undo takes it back.
  GreyConversionSettings greyOfNewPictures = {};
  PictureSettings settingsOfNewPictures = {};

  bool operator==(const PictureWork&) const = default;
};

/// The frames of a picture share some choices. A set brings along those that its frame needs, so the picture
/// comes out as in jobs and hot folders, and its other frames keep what they can.
void takeSharedChoices(const PictureRecords& from, const FrameSettings& frame, PictureWork& work);

/// The one step that Undo takes back. What it has changed is found by comparing, so whoever changes something
/// needn't say so. That another frame is the current one, or has been measured, is no change.
class LastStep {
 public:
  /// The user begins something new. What has changed since the call before was one step.
  void begin(PictureWork present);
  /// The user has changed something since then.
  bool isStep(const PictureWork& present) const;
  /// What has changed since then was done by the program, and belongs to the step before.
  void extend(PictureWork present) { begun_ = std::move(present); }
  /// Undo gives this until the next step.
  void offer(PictureWork work) { former_ = std::move(work); }
  /// Gives what was there before the last step, and keeps `present` in its place.
  std::optional<PictureWork> exchange(PictureWork present);

  /// The first of these frames has got another caption than `replaced`, which is no correction: Undo leaves
  /// it.
  void keepCaption(const FrameList& frames, std::int32_t replaced);
  /// Calls `change` with each list of frames that Undo may bring back.
  template <class Change>
  void changeFrames(Change change) {
    change(begun_.frames);
    if (former_) change(former_->frames);
  }

 private:
  PictureWork begun_;
  std::optional<PictureWork> former_;
};
