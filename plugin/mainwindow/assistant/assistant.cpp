/*
 * Leads through the enabled steps, by clicks or in a timed run, and loads and saves the choice of
 * steps. A click or onTimer reaches performStep, which hands the work to means_.perform and then
 * calls finishStep; after the frame step it waits until finishStep is called from outside.
 * isRunning_, isPerforming_ and isWaitingForFrame_ decide what a call may do, so that no second
 * step begins inside the first.
 */
#include "mainwindow/assistant/assistant.h"

#include <algorithm>

namespace {

constexpr RecordType preferencesType = "cDvl";

}  // namespace

int CadrovelPreferences::enabledStepCount() const {
  return assistantStepCount - int(std::ranges::count(enabled, 0));
}

CadrovelPreferences loadCadrovelPrefs(const TaggedRecordFile& appStore) {
  CadrovelPreferences preferences;
  appStore.readRecord(preferencesType, firstUserRecordId, preferences);
  if (preferences.step < AssistantStep::open || preferences.step > AssistantStep::process)
    preferences.step = AssistantStep::open;
  // nextStep loops until it meets an enabled step, so it needs at least one; a record with fewer
  // than two gets the default choice.
  if (preferences.enabledStepCount() < fewestAssistantSteps)
    preferences.enabled = CadrovelPreferences().enabled;
  return preferences;
}

bool saveCadrovelPrefs(TaggedRecordFile& appStore, const CadrovelPreferences& preferences) {
  return appStore.writeRecord(preferencesType, firstUserRecordId, preferences, "Cadrovel_Preferences");
}

CblCadrovel::CblCadrovel(const CadrovelPreferences& preferences, Means means)
    : preferences_(preferences), means_(std::move(means)) {
  skipToEnabledStep();
}

void CblCadrovel::setPreferences(const CadrovelPreferences& preferences) {
  preferences_ = preferences;
  skipToEnabledStep();
  means_.changed();
}

void CblCadrovel::choose(AssistantStep chosen) {
  if (isWaitingForFrame_) return finishStep();
  if (chosen == step() && !isRunning_ && !isPerforming_) return performStep();
  goToStep(chosen);
}

void CblCadrovel::goToStep(AssistantStep wanted) {
  if (!isRunning_ && !isStepInProgress()) {
    preferences_.step = wanted;
    skipToEnabledStep();
  }
  means_.changed();
}

void CblCadrovel::start() {
  isRunning_ = true;
  // During a step no clock is needed, since finishStep starts it when the step ends.
  if (!isStepInProgress()) means_.startClock();
  means_.changed();
}

void CblCadrovel::stop() {
  isRunning_ = isWaitingForFrame_ = false;
  means_.changed();
}

void CblCadrovel::onTimer() {
  if (isRunning_ && !isStepInProgress()) performStep();
}

void CblCadrovel::performStep() {
  if (!means_.applies(step())) {
    nextStep();
    means_.changed();
    // In a run, a step that doesn't apply is passed without a pause; outside a run this does
    // nothing and the next step waits for a click.
    return onTimer();
  }
  if (step() == AssistantStep::process) isRunning_ = false;
  isPerforming_ = true;
  means_.changed();
  means_.perform(step());
  isPerforming_ = false;
  isWaitingForFrame_ = step() == AssistantStep::frame;
  isWaitingForFrame_ ? means_.changed() : finishStep();
}

void CblCadrovel::finishStep() {
  isWaitingForFrame_ = false;
  nextStep();
  if (isRunning_) means_.startClock();
  means_.changed();
}

/// A run ends behind the last step.
void CblCadrovel::nextStep() {
  // With zoom off, frame (2) goes on to 3, finds it disabled and ends at automatic (4); process
  // (11) wraps round to open (1).
  do {
    const bool isLast = step() == AssistantStep::process;
    if (isLast) isRunning_ = false;
    preferences_.step = isLast ? AssistantStep::open : AssistantStep(int(step()) + 1);
  } while (!preferences_.isEnabled(step()));
}

void CblCadrovel::skipToEnabledStep() {
  if (!preferences_.isEnabled(step())) nextStep();
}
