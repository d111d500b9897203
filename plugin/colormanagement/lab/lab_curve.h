#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

// Cube roots of positive numbers, good to the last place or two. Unlike those of the library they give the
// same on every processor, and the compiler can work on several at once.

inline float cubeRoot(float x) {
  float root = std::bit_cast<float>(std::bit_cast<std::uint32_t>(x) / 3 + 0x2A5137A0);
  for (int i = 0; i < 2; ++i) {
    const float cube = root * root * root;
    root *= (cube + 2 * x) / (2 * cube + x);
  }
  return root;
}

inline double cubeRoot(double x) {
  const double root = cubeRoot(float(x));
  const double cube = root * root * root;
  return root * (cube + 2 * x) / (2 * cube + x);
}

/// What L*a*b* takes of a component of XYZ relative to the white, and back.
template <class Real>
Real labCurve(Real t) {
  constexpr auto threshold = Real(0.008856);
  const Real line = Real(7.787) * t + Real(16 / 116.0);
  const Real root = cubeRoot(std::max(t, threshold));
  return t > threshold ? root : line;
}

template <class Real>
Real inverseLabCurve(Real t) {
  const Real cube = t * t * t, line = (t - Real(0.137931)) * Real(0.12842);
  return t > Real(0.206893) ? cube : line;
}
