#pragma once

#include <functional>

class QWidget;

/// What a person does with a control.
struct UserInput {
  std::function<void()> choose;   ///< clicked, or picked from a list
  std::function<void()> change;   ///< typed, stepped or dragged a little further
  std::function<void()> release;  ///< let go of a slider
  std::function<void()> doubleClick;
};

/// Tells `input` what the user does with `item`, and never what code writes into it.
void connectUserInput(QWidget& item, const UserInput& input);
