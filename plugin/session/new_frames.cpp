#include "session/new_frames.h"

#include <algorithm>
#include <limits>

#include "settings/frames/frame_check.h"

void copyPictureRecords(const FrameSettings& from, FrameSettings& to) {
  to.iptcRecordId = from.iptcRecordId;
  to.cloneRecordId = from.cloneRecordId;
  to.cloneStrokesActive = from.cloneStrokesActive;
  std::ranges::copy(from.redEyeMaskName, to.redEyeMaskName);
}

bool applySettingsSetToFrame(const TaggedRecordFile& appStore, std::int32_t id, FrameSettings& frame,
                             bool keepsRectangle) {
  const auto record = appStore.readRecord(settingsSetType, id);
  return record && applySettingsRecord(*record, frame, keepsRectangle);
}

bool applySettingsRecord(std::span<const std::byte> record, FrameSettings& frame, bool keepsRectangle) {
  auto set = readFrameRecord(record);
  if (!set) return false;
  set->hasName = frame.hasName;
  std::ranges::copy(frame.name, set->name);
  setFrameOrientation(*set, orientationOfFrame(frame));
  copyPictureRecords(frame, *set);
  if (keepsRectangle) {
    set->setScanRect(frame.scanRect());
    set->frameRect = frame.frameRect;
    set->rotationBox = frame.rotationBox;
    set->rotationAngle = frame.rotationAngle;
  }
  frame = *set;
  return true;
}

FrameSettings carryOverFrame(FrameSettings frame, const DeviceDescription& from,
                             const DeviceDescription& to) {
  frame.setUprightRect({0, 0, to.width, to.height});
  copyPictureRecords({}, frame);
  // A frame that took its picture's own resolution does so again; files of one camera differ in it.
  if (frame.resolution == from.pictureResolution) {
    frame.resolution =
        std::int16_t(std::min<int>(to.pictureResolution, std::numeric_limits<std::int16_t>::max()));
  }
  return frame;
}

PreviewOrientation orientationOfFrame(const FrameSettings& frame) {
  return {.flipX = frame.flipX, .flipY = frame.flipY, .quarterTurns = frame.quarterTurns};
}

void setFrameOrientation(FrameSettings& frame, const PreviewOrientation& orientation) {
  frame.flipX = orientation.flipX;
  frame.flipY = orientation.flipY;
  frame.quarterTurns = orientation.quarterTurns;
}
