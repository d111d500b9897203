#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "imaging/geometry/orientation.h"
#include "pipeline/run_order.h"
#include "platform/outcome.h"
#include "session/host_facts.h"
#include "session/image_profile.h"
#include "session/recent_images.h"
#include "session/stored_preferences.h"
#include "settings/frames/frame_defaults.h"
#include "settings/frames/frame_list.h"
#include "settings/picture_facts.h"

class CblFilmProfileSet;
struct SettingsDocuments;

struct OpenOptions {
  /// Forgets the frames and records that the picture had.
  bool deleteStore = false;
  /// Asked when the picture's profile is missing or unexpected; without it the preferences decide.
  AskForProfile askForProfile = {};
  /// Runs what waits for the disk, or decodes a camera file, where the user can watch and cancel it, and
  /// passes on what it throws.
  std::function<void(const std::function<void(Progress&)>& work)> runLongWork = {};
};

/// The open document: the stores, the preferences, and one picture with its frames. It knows no window and
/// sends no signal: whoever changes it tells those who show it. It belongs to one thread; workers get an
/// order.
///
/// What stands below `hasPicture` needs a picture. Once there is one, there always is.
class Session {
 public:
  /// Opens the application store and loads the preferences. A store that can't be had costs only what would
  /// be kept in it; `takeStoreProblem` tells.
  explicit Session(const HostFacts& host);
  ~Session();

  const HostFacts& host() const { return host_; }
  TaggedRecordFile& appStore() { return appStore_; }
  const TaggedRecordFile& appStore() const { return appStore_; }

  CblFilmProfileSet& films() const { return *films_; }

  const PreferencesRecord& preferences() const { return preferences_; }
  /// The picture's facts, mode and profile follow.
  void changePreferences(const PreferencesRecord& preferences);
  template <class Edit>
  void editPreferences(Edit edit) {
    PreferencesRecord changed = preferences_;
    edit(changed);
    changePreferences(changed);
  }
  ToolSwitches& toolSwitches() { return toolSwitches_; }
  /// The number in the name that is proposed for the next frame without one.
  int& untitledCount() { return untitledCount_; }
  const WorkingSpace& workingSpace() const { return workingSpace_; }

  /// The pictures opened last, the oldest first. The open one is among them.
  std::vector<RecentImage> recentImages() const { return listRecentImages(appStore_); }
  /// Saves the open picture's settings and takes those of another. After a failure the former picture and all
  /// its settings stay.
  Outcome openPicture(const std::string& path, const OpenOptions& options = {});
  /// That of the last run, or else the picture of the first start.
  Outcome openLastPicture(const OpenOptions& options = {});
  /// For a picture whose pixels turn out to be unreadable: opens the one before it again, as it was. False
  /// when there is none, or it is gone.
  bool returnToFormerPicture(const OpenOptions& options = {});

  /// Writes preferences, frames, orientation and profile. A failure has the text for the user.
  Outcome save();
  /// Saves, and waits until the stores are on the disk. Nothing is kept afterwards.
  Outcome close();
  /// What the user hasn't been told yet about settings that could not be read or kept; empty when all is
  /// well. Worth asking after opening a picture.
  std::string takeStoreProblem();

  bool hasPicture() const { return open_ != nullptr; }

  const SourceImage& image() const;
  const PictureFacts& picture() const;
  const DeviceDescription& device() const { return image().device; }
  const ScanMode& mode() const { return image().mode; }
  /// What lists show for the picture.
  std::string sourceName() const { return imageDisplayName(image().path); }
  /// The picture's own store; the same object for every picture.
  TaggedRecordFile& deviceStore() { return deviceStore_; }
  const TaggedRecordFile& deviceStore() const { return deviceStore_; }

  const ProfileAssignment& profileAssignment() const;
  /// Until the preferences for the input change.
  void assignProfile(const ProfileAssignment& assignment);

  /// For a camera file; `image().raw` has the settings.
  void changeRawDevelopment(const RawDevelopmentSettings& settings);

  /// Keeps the frames of the old mode and takes those of the new. Film or print, and the holder, count; what
  /// concerns negatives follows the preferences.
  void changeMode(const ScanMode& mode);

  /// The first is the current one. Never leave it empty.
  FrameList& frames() { return frames_; }
  const FrameList& frames() const { return frames_; }
  /// Whether the picture came without stored frames.
  bool isNewPicture() const;

  const PreviewOrientation& orientation() const;
  /// All frames are delivered as the preview is shown, so they follow.
  void changeOrientation(const PreviewOrientation& orientation);

  /// A frame over the whole picture with the user's defaults, or with the settings set chosen for new frames.
  FrameSettings newFrame() const;
  FrameSurroundings frameSurroundings() const;
  FrameRules frameRules() const;

  /// For a run of this frame with the records and preferences of this moment.
  RunOrder orderFor(const FrameSettings& frame) const;

 private:
  struct OpenPicture;

  void closeDeviceStore(const OpenOptions& options);
  void openDeviceStore(bool deleteFirst);
  ProfileAssignment chooseProfile(const SourceImage& image, const AskForProfile& ask);
  void loadFrames(const FrameSettings& first);
  bool savePicture();
  void noteStoreProblem(const std::string& problem);
  void describePicture();
  std::string filmSource() const;

  HostFacts host_;
  TaggedRecordFile appStore_, deviceStore_;
  std::unique_ptr<SettingsDocuments> documents_;
  std::unique_ptr<CblFilmProfileSet> films_;
  PreferencesRecord preferences_;
  ToolSwitches toolSwitches_;
  int untitledCount_ = 1;
  WorkingSpace workingSpace_;
  std::unique_ptr<OpenPicture> open_;
  FrameList frames_;
  std::string storeProblem_;
};
