#pragma once

#include <span>
#include <vector>

// Low-pass kernels. Their weights add up to 1, and an even size grows to the next odd one. A cutoff lies
// above 0; at 1 the windowed sinc lets everything pass.

std::vector<double> windowedSincKernel(double cutoff, int size);
/// Its width is a share of `size`.
std::vector<double> gaussianKernel(double cutoff, int size);

/// The square kernel that acts in every direction as `taps` do in one, row by row: McClellan's
/// transformation.
std::vector<double> circularKernel(std::span<const double> taps);
