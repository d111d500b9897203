#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "document/picture_document.h"
#include "platform/outcome.h"
#include "platform/tasks.h"
#include "session/host_facts.h"
#include "session/picture_stores.h"
#include "session/recent_images.h"
#include "session/stored_preferences.h"

struct SettingsDocuments;

struct OpenOptions {
  /// Forgets the frames and records that the picture had.
  bool deleteStore = false;
  /// Asked when the picture's profile is missing or unexpected; without it the preferences decide.
  AskForProfile askForProfile = {};
  /// Asked when the edits of the former picture can't be stored, with the reason; if it says false, that
  /// picture stays. Without it they are lost, and `takeStoreProblem` tells.
  std::function<bool(const std::string& reason)> mayLoseEdits = {};
  /// Runs what waits for the disk, or decodes a camera file, where the user can watch and cancel it, and
  /// passes on what it throws.
  std::function<void(const std::function<void(Progress&)>& work)> runLongWork = {};
};

/// The user's settings, the recent pictures, and the document of the open picture. It knows no window and
/// sends no signal: whoever changes it tells those who show it. It belongs to one thread; workers get an
/// order, or a copy of the settings.
///
/// What stands below `hasPicture` needs a picture. Once there is one, there always is.
class Session {
 public:
  /// Opens the application store and loads the preferences. A store that can't be had costs only what would
  /// be kept in it; `takeStoreProblem` tells.
  explicit Session(const HostFacts& host);
  ~Session();

  const HostFacts& host() const { return host_; }
  /// While the picture is set aside, these are still the user's own settings.
  const UserSettings& settings() const { return aside_ ? aside_->settings : *settings_; }
  TaggedRecordFile& appStore() { return settings_->appStore(); }
  const TaggedRecordFile& appStore() const { return settings_->appStore(); }
  CblFilmProfileSet& films() const { return settings_->films(); }

  /// The user's, with the choices that the open picture keeps for itself. What the user changes here counts
  /// for that picture and for new ones.
  const PreferencesRecord& preferences() const { return preferences_; }
  /// The picture's facts, mode and profile follow.
  void changePreferences(const PreferencesRecord& preferences);
  template <class Edit>
  void editPreferences(Edit edit) {
    PreferencesRecord changed = preferences();
    edit(changed);
    changePreferences(changed);
  }
  /// This is for a choice that the open picture fits already.
  void openNewPicturesAsNegatives(bool areNegatives);
  ToolSwitches& toolSwitches() { return toolSwitches_; }
  const RunSettings& runSettings() const { return settings_->runSettings(); }
  const WorkingSpace& workingSpace() const { return settings_->workingSpace(); }

  /// The pictures opened last, the oldest first. The open one is among them.
  std::vector<RecentImage> recentImages() const { return listRecentImages(appStore()); }
  /// Saves the open picture's settings and takes those of another. After a failure the former picture and all
  /// its settings stay.
  Outcome openPicture(const std::string& path, const OpenOptions& options = {});
  /// Opens the picture of the last run, or else the picture of the first start.
  Outcome openLastPicture(const OpenOptions& options = {});
  /// The open picture has proved to be readable, so now it may cost the oldest one its place in the list.
  void keepPicture();
  /// When a picture's pixels turn out to be unreadable, it leaves the recent ones, and the one before it is
  /// opened again, as it was. It answers false when there is none, or it is gone.
  bool returnToFormerPicture(const OpenOptions& options = {});

  /// The settings of a recent picture follow it to its new path, and the open one stays open there.
  void followPicture(const std::string& oldPath, const std::string& newPath);

  /// When another picture has taken the place of one that the user had worked on: what was done with that. It
  /// is given once for each opening, until the user works on the new one.
  std::optional<PictureWork> takeFormerWork() { return std::exchange(formerWork_, {}); }

  /// The preferences follow, as far as they say what kind of picture it is and what new ones begin with.
  void takeWork(const PictureWork& work);

  /// Copies those preferences that a picture brings along from one record to another.
  using CopyPreferences = std::function<void(const PreferencesRecord& from, PreferencesRecord& to)>;
  /// Shows another file in place of the open picture, with a scratch store and preferences of its own, which
  /// are those that `copyOwn` copies. All others stay the user's, and changes to them last. Until
  /// `takePictureBack`, nothing is saved and no picture can be opened. It may be called again for a third
  /// file.
  void setPictureAside(DocumentFile shown, const PreferencesRecord& itsPreferences, CopyPreferences copyOwn);
  void takePictureBack();
  bool isPictureAside() const { return aside_.has_value(); }
  /// The path of the open picture, also while it is set aside.
  const std::string& ownPicturePath() const { return (aside_ ? aside_->document : *document_).image().path; }

  /// Writes preferences, frames, orientation and profile. A failure has the text for the user.
  Outcome save();
  /// The same, and waits until all is on the disk.
  Outcome saveToDisk();
  /// The same, and nothing is kept afterwards.
  Outcome close();
  /// What the user hasn't been told yet about settings that could not be read or kept; empty when all is
  /// well. Worth asking after opening a picture.
  std::string takeStoreProblem();
  /// The profiles that the user chose in the options, and that this run does without. They stay chosen for
  /// the next one unless they are forgotten.
  std::vector<std::string> missingProfiles() const;
  void forgetMissingProfiles();

  bool hasPicture() const { return document_.has_value(); }

  /// It is the same object for every picture, and so are its store and its list of frames.
  PictureDocument& document() { return *document_; }
  /// That of the open picture, also while it is set aside.
  PictureDocument& ownDocument() { return aside_ ? aside_->document : *document_; }
  const PictureDocument& document() const { return *document_; }

  // These are short for the same in the document.
  const SourceImage& image() const { return document_->image(); }
  const PictureFacts& picture() const { return document_->facts(); }
  const DeviceDescription& device() const { return image().device; }
  const ScanMode& mode() const { return image().mode; }
  TaggedRecordFile& deviceStore() { return document_->store(); }
  const TaggedRecordFile& deviceStore() const { return document_->store(); }
  const ProfileAssignment& profileAssignment() const { return document_->profileAssignment(); }
  void assignProfile(const ProfileAssignment& assignment) { document_->assignProfile(assignment); }
  void changeRawDevelopment(const RawDevelopmentSettings& raw) { document_->changeRawDevelopment(raw); }
  FrameList& frames() { return document_->frames(); }
  const FrameList& frames() const { return document_->frames(); }
  const PreviewOrientation& orientation() const { return document_->orientation(); }
  void changeOrientation(const PreviewOrientation& turn) { document_->changeOrientation(turn); }
  FrameSettings newFrame() { return document_->newFrame(); }
  FrameSurroundings frameSurroundings() const { return document_->frameSurroundings(); }
  FrameRules frameRules() const { return document_->frameRules(); }
  RunOrder orderFor(const FrameSettings& frame) const { return document_->orderFor(frame); }

  /// The name of the open picture's store and caches. Pictures that only stand in share one set of caches,
  /// since nothing would ever delete their own.
  std::string storeName() const { return aside_ ? "Job-Editor" : storeName_; }
  /// Lists show this name for the picture.
  std::string sourceName() const { return imageDisplayName(image().path); }
  /// Stores the frames of the old mode, and takes those of the new.
  void changeMode(const ScanMode& mode);

 private:
  /// The picture that was open before this one.
  struct FormerPicture {
    std::string path;
    ProfileAssignment assignment;
  };

  struct PictureAside {
    PictureDocument document;
    UserSettings settings;
    CopyPreferences copyOwn = {};
  };

  /// A picture on its way into the session, with what is known of it.
  struct NextPicture {
    DocumentFile file;
    PicturePrint print = {};
    std::optional<PictureStores::Found> store;
    std::optional<ProfileAssignment> keptProfile;  ///< with which the user has worked on it
    TaggedRecordFile former;  ///< of another picture that stood at the path before, until then
  };

  static NextPicture readPicture(const std::string& path, const std::string& recentStore,
                                 const RunSettings& settings, Progress& progress);
  void showOwnSettings();
  bool keepEdits(const OpenOptions& options);
  void closeDeviceStore(const OpenOptions& options);
  TaggedRecordFile openDeviceStore(const NextPicture& next, bool deleteFirst);
  ProfileAssignment chooseProfile(const NextPicture& next, const OpenOptions& options);
  bool savePicture();
  void noteStoreProblem(const std::string& problem);

  HostFacts host_;
  std::unique_ptr<SettingsDocuments> documents_;
  LoadedPreferences loadedPreferences_;
  std::shared_ptr<UserSettings> settings_;
  PreferencesRecord preferences_;
  ToolSwitches toolSwitches_;
  std::optional<PictureDocument> document_;
  std::string storeName_;
  std::optional<PictureWork> formerWork_;
  std::optional<FormerPicture> former_;
  std::optional<PictureAside> aside_;
  bool isOnTrial_ = false;  ///< The picture has no preview yet.
  std::string storeProblem_;
  TaskGroup limiting_{{.atOnce = 1, .priority = TaskGroup::Priority::low}};  ///< Last, so that it ends first.
};
