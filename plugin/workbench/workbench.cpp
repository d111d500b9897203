#include "workbench/workbench.h"

#include "settings/preferences.h"

void Workbench::editPreferences(const std::function<void(PreferencesRecord& preferences)>& edit) {
  PreferencesRecord changed = preferences();
  edit(changed);
  changePreferences(changed);
}

bool Workbench::isRgbModel() const {
  return preferences().General_Colour_Model_RGB;
}
