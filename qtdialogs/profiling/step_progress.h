#pragma once

#include <functional>

/// Is told, from any thread, which fraction of one step of a build is done. It stops the build by throwing.
using StepProgress = std::function<void(double fraction)>;

/// Reports a part of a step, which lies between the fractions `from` and `to` of it.
inline StepProgress partOfStep(const StepProgress& step, double from, double to) {
  return [=](double fraction) { step(from + fraction * (to - from)); };
}
