/*
 * Computes the weights of low-pass filters. The windowed sinc and the Gaussian give symmetric taps
 * for one direction, and circularKernel turns such taps into a square matrix by building up powers
 * of a small cosine matrix. Each result passes through normalised last.
 */
#include "sharpen/descreen/descreen_kernel.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace {

// The sum must not be 0. Dividing by its absolute value keeps the sign of each weight.
std::vector<double> normalised(std::vector<double> weights) {
  const double sum = std::abs(std::accumulate(weights.begin(), weights.end(), 0.0));
  for (double& weight : weights) weight /= sum;
  return weights;
}

/// Convolves a square matrix with the one whose response stands for the cosine of the radius.
std::vector<double> timesCosine(const std::vector<double>& matrix, int size) {
  // The columns add up to 0.5, 0 and 0.5, which is a cosine along one axis.
  constexpr double cosine[3][3] = {{0.125, 0.25, 0.125}, {0.25, -0.5, 0.25}, {0.125, 0.25, 0.125}};
  std::vector<double> result(matrix.size());
  // What is convolved never reaches the rim.
  for (int y = 1; y < size - 1; ++y) {
    for (int x = 1; x < size - 1; ++x) {
      for (int i = 0; i < 9; ++i)
        result[(y + i / 3 - 1) * size + x + i % 3 - 1] += cosine[i / 3][i % 3] * matrix[y * size + x];
    }
  }
  return result;
}

}  // namespace

std::vector<double> windowedSincKernel(double cutoff, int size) {
  const int radius = size / 2;
  std::vector<double> taps(2 * radius + 1, 1);
  // The middle tap stays 1, the limit of the sinc at 0, where the division would fail. The window
  // falls to 0 at the outermost taps.
  for (int i = 1; i <= radius; ++i) {
    const double angle = std::numbers::pi * cutoff * i;
    const double window = (1 + std::cos(std::numbers::pi * i / radius)) / 2;
    taps[radius - i] = taps[radius + i] = std::sin(angle) / angle * window;
  }
  return normalised(std::move(taps));
}

std::vector<double> gaussianKernel(double cutoff, int size) {
  const int radius = size / 2;
  // A higher cutoff makes the curve narrower: 0.1 with 25 taps leaves about 0.14 of the middle
  // weight at the rim.
  const auto exponent = [&](int i) { return -0.5 * std::pow(20 * cutoff * (i + 0.5) / (radius + 0.5), 2); };
  std::vector<double> taps(2 * radius + 1);
  // Relative to the middle, which can't vanish then.
  for (int i = 0; i <= radius; ++i) taps[radius - i] = taps[radius + i] = std::exp(exponent(i) - exponent(0));
  return normalised(std::move(taps));
}

std::vector<double> circularKernel(std::span<const double> taps) {
  const int size = int(taps.size()), radius = size / 2;
  // Chebyshev polynomials of the cosine matrix, each from the two before it.
  std::vector<double> term(taps.size() * taps.size()), earlier(term.size()), kernel(term.size());
  // The centre of an odd square: 289 / 2 = 144 is row 8, column 8 of 17. An even number of taps
  // would miss it.
  term[term.size() / 2] = 1;
  kernel[term.size() / 2] = taps[radius];
  for (int n = 1; n <= radius; ++n) {
    std::vector<double> next = timesCosine(term, size);
    for (std::size_t i = 0; i < next.size(); ++i) {
      // The first polynomial is the cosine itself; from the second on, the recurrence T(n) = 2 cos
      // T(n-1) - T(n-2) holds.
      if (n > 1) next[i] = 2 * next[i] - earlier[i];
      kernel[i] += 2 * taps[radius + n] * next[i];
    }
    earlier = std::exchange(term, std::move(next));
  }
  return normalised(std::move(kernel));
}
