#pragma once

#include <functional>

#include "widgets/node.h"

/// Where help comes from. Until the program sets one, there is none.
struct HelpProvider {
  std::function<bool(int topic)> has;
  std::function<void(QWidget& window, int topic)> show;
};
void setHelpProvider(HelpProvider provider);

/// A small button that shows the help on `topic` by itself. It is hidden when there is none.
Node helpButton(int id, int topic, const Art& art = "help");
