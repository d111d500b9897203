#pragma once

#include <cstddef>

/// The weight of smoothness at which a fit with one or three inputs follows its points and not their noise,
/// which is given as a share of the range of the values.
double optimumSmoothing(std::size_t inputs, std::size_t pointCount, double noise);
