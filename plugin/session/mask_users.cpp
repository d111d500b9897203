#include "session/mask_users.h"

#include <set>

#include "colorcorrection/color_layers.h"
#include "document/new_frames.h"
#include "session/session.h"
#include "settings/frames/frame_check.h"

namespace {

using MaskUsers = std::multimap<std::string, std::string>;

FrameList framesOfType(const TaggedRecordFile& store, RecordType type) {
  FrameList frames;
  for (const std::int32_t id : store.recordIds(type)) {
    const auto record = store.readRecord(type, id);
    if (const auto frame = record ? readFrameRecord(*record) : std::nullopt) frames.push_back(*frame);
  }
  return frames;
}

void addUser(const FrameList& frames, const std::string& user, MaskUsers& users) {
  std::set<std::string> masks;
  for (const auto& names : {layerMaskNames(frames), dustMaskNames(frames)})
    masks.insert(names.begin(), names.end());
  for (const std::string& mask : masks) users.emplace(mask, user);
}

}  // namespace

MaskUsers findOtherMaskUsers(const Session& session) {
  MaskUsers users;
  if (session.isPictureAside()) return users;
  for (const auto& [path, picture] : listPictureStores()) {
    TaggedRecordFile store;
    if (path == deviceStorePath(session.storeName()) || store.openForReading(path) != StoreStatus::open)
      continue;
    FrameList frames = framesOfType(store, frameListRecordType({}));
    frames.splice(frames.end(), framesOfType(store, frameListRecordType({.transparency = true})));
    addUser(frames, picture, users);
  }
  for (const std::int32_t id : session.appStore().recordIds(settingsSetType)) {
    const auto record = session.appStore().readRecord(settingsSetType, id);
    if (const auto frame = record ? readFrameRecord(*record) : std::nullopt)
      addUser({*frame}, "Einstellungen „" + session.appStore().getRecordName(settingsSetType, id) + "“",
              users);
  }
  return users;
}
