#pragma once

#include <functional>

/// What the options need of other modules. What is left empty isn't offered.
struct OptionsLinks {
  /// Corrects the current frame, to show what an option of the automatic does.
  std::function<void()> runImageAutomatic = {};
  std::function<void()> showWelcome = {};
  /// One entry of a job is edited; options that concern more than that entry can't be changed.
  bool isEditingJob = false;
};
