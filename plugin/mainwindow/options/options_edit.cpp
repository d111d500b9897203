/*
 * Holds a working copy of the preferences and carries its effects over to the open picture.
 * Changes arrive through `write`, which adjusts or refuses them, stores them in `options_` and
 * passes them to the workbench with `publish`. `applied_` is what `apply` last confirmed, and
 * `atOpening_` is where `reset` returns to. Undo and reset bring back whole states through
 * `restore`, with the picture's work and its profile, because editing options can alter these as
 * well.
 */
#include "mainwindow/options/options_edit.h"

#include <QApplication>
#include <algorithm>

#include "document/new_frames.h"
#include "mainwindow/options/option_sets.h"
#include "platform/string_table.h"
#include "session/preferences_check.h"
#include "session/session.h"
#include "session/ui/assign_profile_dialog.h"
#include "settings/frames/found_values.h"
#include "settings/frames/frame_fields.h"
#include "settings/frames/output_size.h"
#include "widgets/standard/alerts.h"

namespace {

// Both are positions in the filter list white, red, green, blue, counted from 0.
constexpr std::uint8_t whiteFilter = 0, greenFilter = 2;

/// The current frame keeps its place, its name and its retouching.
FrameSettings frameWithDefaults(const MainWorkbench& workbench) {
  Session& session = workbench.session();
  FrameSettings frame = workbench.frame();
  applySettingsRecord(bytesOfRecord(session.newFrame()), frame, true);
  computeOutputImageSize(frame, session.device());
  return frame;
}

/// Tells whether the current frame still has the settings that a new one begins with.
bool isUncorrected(const MainWorkbench& workbench) {
  FrameSettings frame = workbench.frame(), plain = frameWithDefaults(workbench);
  // `plain` already has a freshly computed size; without the same step here, a stale size could
  // pass for a correction.
  computeOutputImageSize(frame, workbench.session().device());
  // Tones that were found are made equal in both frames, so that they don't count as a correction.
  if (isFound(frame, FrameValue::tones))
    copyFields<&FrameSettings::toneBlocks, &FrameSettings::fixpointPositions>(frame, plain);
  const ScanMode& mode = workbench.picture().mode;
  return withoutDerivedValues(plain, mode) == withoutDerivedValues(frame, mode);
}

void tell(const std::string& text) {
  showError(text, QApplication::activeWindow());
}

}  // namespace

// The order of the members matters: `copyState` reads `workbench_` and `options_`, so both must be
// declared before `atOpening_`.
OptionsEdit::OptionsEdit(MainWorkbench& workbench, const DeviceDescription& device, OptionsLinks links)
    : Edit(
          [this]() -> auto& { return options_; },
          [this](const PreferencesRecord& options) { write(options); }),
      workbench_(workbench),
      device_(device),
      links_(std::move(links)),
      options_(workbench.preferences()),
      applied_(options_),
      atOpening_(copyState()),
      isUncorrected_(isUncorrected(workbench)) {}

void OptionsEdit::write(PreferencesRecord options) {
  // A path that was already too long is let through, or else no other option could be changed
  // while it stands.
  if (const std::string path = findOverlongPath(options); !path.empty() && path != findOverlongPath(options_))
    return tell(fillText(Text::optionPathTooLong, {path}));
  // A monochrome preview can't go with the white filter, so 0 becomes 2 here, whichever control or
  // option set asked for it.
  if (options.Special_Prescan_Monochrome && options.Special_Colour_Filter == whiteFilter)
    options.Special_Colour_Filter = greenFilter;
  // Each frame has its own copy of this switch. The comparison needs the old `options_`, so it
  // comes before the assignment below.
  if (options.Special_Fast_Scan != options_.Special_Fast_Scan) {
    FrameList frames = workbench_.frames();
    for (FrameSettings& frame : frames) frame.fastScan = options.Special_Fast_Scan;
    workbench_.replaceFrames(std::move(frames));
  }
  options_ = std::move(options);
  publish();
}

void OptionsEdit::publish() {
  PreferencesRecord live = options_;
  // The workbench keeps the monitor choice that was last applied, while `options_` already holds
  // the new one.
  live.CMS_Internal_to_Monitor = applied_.CMS_Internal_to_Monitor;
  workbench_.changePreferences(live);
}

OptionsEdit::State OptionsEdit::copyState() const {
  const Session& session = workbench_.session();
  return {options_, session.document().work(), session.profileAssignment()};
}

// This goes past `write`: a saved state needs no adjusting, and its frames come back with `work`.
void OptionsEdit::restore(const State& state) {
  options_ = state.options;
  publish();
  workbench_.session().assignProfile(state.assignment);
  workbench_.takeWork(state.work);
  showAll();
}

void OptionsEdit::undo() {
  // The present state takes the place of the one restored, so a second undo brings back what the
  // first one took away.
  if (undo_) restore(std::exchange(*undo_, copyState()));
}

void OptionsEdit::apply() {
  // This must be compared before `applied_` is overwritten below.
  const bool hasOtherDefault =
      options_.Internal_defaultSettingRsrcId != applied_.Internal_defaultSettingRsrcId;
  // This is set before the copy to `applied_`; afterwards the two records would differ and
  // `canApply` would stay true.
  options_.Internal_saveOptRsrcId = findMatchingOptionSet(workbench_.appStore(), options_);
  applied_ = options_;
  publish();
  // `isUncorrected_` was decided when the editing began, so a picture that had corrections then
  // keeps them.
  if (hasOtherDefault && isUncorrected_) {
    FrameList frames = workbench_.frames();
    frames.front() = frameWithDefaults(workbench_);
    workbench_.takeWork(workbench_.session().document().begunWith(std::move(frames)));
  }
  showAll();
}

void OptionsEdit::reset() {
  noteUndo();
  // `publish` takes the monitor choice from `applied_`, so this has to come before `restore`.
  applied_ = atOpening();
  restore(atOpening_);
}

void OptionsEdit::loadOptionSet(const RecordBytes& record) {
  auto loaded = readOptionSet(record, options_);
  if (!loaded) return tell(stringText(Text::optionSetIsDamaged));
  const HostFacts& host = workbench_.session().host();
  // A start of the program forgets the large preview; a set doesn't.
  const int largePreview = std::clamp(loaded->General_Large_Prescan, 1, device_.options.largestPreviewFactor);
  checkPreferences(*loaded, factoryPreferences(host), host);
  // The value was limited before the check: if the largest factor is 4, a 7 in the set gives 4 and
  // a 0 gives 1.
  loaded->General_Large_Prescan = largePreview;
  loaded->Internal_Negative = options_.Internal_Negative;  // Only hot folders take it from a set.
  // A set may be older than the calibration with which the picture was corrected or saved.
  const ProfileAssignment own = workbench_.session().profileAssignment();
  set(*loaded);
  // The assignment was read before the set came into force. Only one that is marked as kept is put
  // back over it.
  if (!own.isKept) return;
  workbench_.session().assignProfile(own);
  set(options_);
}

void OptionsEdit::loadFactorySettings() {
  Session& session = workbench_.session();
  set(factoryPreferences(session.host()));
  workbench_.changeOrientation(orientationFromExifCode(session.image().exifOrientation));
  workbench_.beginPictureAgain();
}

void OptionsEdit::askForProfile(QWidget* owner, const ProfileQuestion& question) {
  const auto answer = runAssignProfileDialog(owner, question);
  // Without an answer, both the picture and the options stay as they are.
  if (!answer) return;
  workbench_.session().assignProfile(*answer);
  change([&](PreferencesRecord& options) {
    // What the user wishes for one picture says nothing about those that nobody is asked about.
    if (!question.isUsersWish) rememberProfileAnswer(options, *answer);
  });
}
