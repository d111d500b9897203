#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <functional>

#include "settings/stores/record_store.h"

enum class AssistantStep : std::int32_t {
  open = 1,
  frame,
  zoom,
  automatic,
  histogram,
  gradation,
  globalColor,
  selectiveColor,
  outputSize,
  sharpen,
  process,
};
constexpr int assistantStepCount = 11, fewestAssistantSteps = 2;

/// Stored as it stands.
struct CadrovelPreferences {
  std::int32_t version = 1;
  AssistantStep step = AssistantStep::open;
  std::uint8_t opensAtStart = 0;
  std::uint8_t reserved9 = 0;
  std::array<std::uint8_t, assistantStepCount> enabled{1, 1, 0, 1, 0, 1, 0, 0, 1, 0, 1};
  std::uint8_t showsHelpTexts = 1;
  std::array<std::uint8_t, 2> reserved22{};

  bool isEnabled(AssistantStep one) const { return enabled[std::size_t(one) - 1] != 0; }
  int enabledStepCount() const;
};
static_assert(sizeof(CadrovelPreferences) == 24);

CadrovelPreferences loadCadrovelPrefs(const TaggedRecordFile& appStore);
bool saveCadrovelPrefs(TaggedRecordFile& appStore, const CadrovelPreferences& preferences);

/// Leads through the work on one picture, step by step or in a run that pauses between the steps. It knows
/// no window.
class CblCadrovel {
 public:
  static constexpr std::chrono::seconds pause{3};

  struct Means {
    /// It is false for a step that can do nothing for the current frame.
    std::function<bool(AssistantStep step)> applies;
    /// Returns when the step's dialog is closed. The frame is drawn afterwards, until `finishStep`.
    std::function<void(AssistantStep step)> perform;
    /// Asks for one call of `onTimer` after the pause, in place of any that was asked for before.
    std::function<void()> startClock;
    std::function<void()> changed;
  };
  CblCadrovel(const CadrovelPreferences& preferences, Means means);

  const CadrovelPreferences& preferences() const { return preferences_; }
  void setPreferences(const CadrovelPreferences& preferences);
  AssistantStep step() const { return preferences_.step; }
  bool isRunning() const { return isRunning_; }
  bool isStepInProgress() const { return isPerforming_ || isWaitingForFrame_; }
  bool isWaitingForFrame() const { return isWaitingForFrame_; }

  /// The user's click: the first chooses a step, the next performs it; any ends the wait for the frame.
  void choose(AssistantStep step);
  /// To this step or the next enabled one, unless the assistant is at work.
  void goToStep(AssistantStep step);
  void start();
  void stop();
  void finishStep();
  void onTimer();

 private:
  void performStep();
  void nextStep();
  void skipToEnabledStep();

  CadrovelPreferences preferences_;
  Means means_;
  bool isRunning_ = false, isPerforming_ = false, isWaitingForFrame_ = false;
};
