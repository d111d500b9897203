#pragma once

#include "tests/monkey/controls.h"
#include "tests/monkey/hands.h"
#include "tests/monkey/step.h"

/// The name of one that suits the control.
QString chooseGesture(ControlKind kind, Dice& dice);

/// The events of the step; what a reader would like to know of them is added to its remark. Scrolls the
/// control into view.
Hands::Events planGesture(Step& step, QWidget& control);
