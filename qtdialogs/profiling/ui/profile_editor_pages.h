#pragma once

#include <map>
#include <string>
#include <vector>

#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/ui/wizard_window.h"

/// The items of the profile editor, and the pages that hold them.
namespace profile_editor {

enum Item {
  guideMovie = 1200,
  sourceName,
  chooseSource,
  intent,
  sampleName,
  chooseSample,
  sampleThumbnail,
  stepSize,
  pageSetup,
  printCharts,
  separatePages,
  commonPage,
  printSample,
  sampleNameAgain,
  chooseSampleAgain,
  firstLevelChoice = 1230,
  firstIndexField = 1240,
};

constexpr int levelChoice(GreyLevel level) {
  return firstLevelChoice + int(level);
}
constexpr int indexField(GreyLevel level, std::size_t channel) {
  return firstIndexField + 3 * int(level) + int(channel);
}

/// These are what the entries of the two lists stand for.
constexpr std::optional<RenderingIntent> intentChoices[] = {
    RenderingIntent::perceptual, RenderingIntent::saturation, RenderingIntent::relativeColorimetric,
    std::nullopt};
constexpr int stepChoices[] = {50, 20, 10, 5};

std::vector<WizardWindow::Page> pages();
std::map<int, std::string> hints();

}  // namespace profile_editor
