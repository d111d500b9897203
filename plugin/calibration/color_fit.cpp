/*
 * Fits polynomials that turn device colours into XYZ, and samples two such models into the node
 * grid of a profile. Least squares gives one polynomial per XYZ component; the model can then be
 * evaluated, inverted, or scored by its mean distance in L*a*b*. For the grid, a node's colour is
 * blended from an exact and a calm model, faded towards black near the origin, and last of all
 * clamped and encoded as XYZ or L*a*b*.
 */
#include "calibration/color_fit.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/color_table.h"
#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/profiles/color_profile.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr int nodes = ColorTable<double>::nodes;

double distance(const Vector3& a, const Vector3& b) {
  return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

Vector3 mix(const Vector3& a, const Vector3& b, double shareOfB) {
  return {std::lerp(a[0], b[0], shareOfB), std::lerp(a[1], b[1], shareOfB), std::lerp(a[2], b[2], shareOfB)};
}

double meanOf(const Vector3& color) {
  return (color[0] + color[1] + color[2]) / 3;
}

// Two ramps in L*a*b* decide the share of the calm colour: disagreement starts at a distance of 6
// and reaches 1 at 18, strength runs from chroma 20 to 40. Distance 12 at chroma 30 gives 0.5 *
// 0.5, a quarter. Disagreement isn't capped by itself, so a great one can win even at low
// strength.
Vector3 calmedColor(const Vector3& exact, const Vector3& calm) {
  const Vector3 lab = labOfXyz(exact);
  const double disagreement = std::max((distance(lab, labOfXyz(calm)) - 6) / 12, 0.0);
  const double strength = std::clamp((std::hypot(lab[1], lab[2]) - 20) / 20, 0.0, 1.0);
  return mix(exact, calm, std::min(disagreement * strength, 1.0));
}

/// Only the nodes next to the grey axis change: further out, pale colours would lose their hue.
Vector3 withNeutralGreys(const Vector3& xyz, const Vector3& device) {
  const double grey = meanOf(device), lightness = meanOf(xyz) / meanOf(d50White);
  // On the axis this is 0, which leaves white scaled by lightness. A node with one channel a step
  // away lies sqrt(2/3) of a step off the axis and keeps over 0.8 of its own colour.
  const double colorfulness = std::min(nodes * distance(device, {grey, grey, grey}), 1.0);
  return mix(mix({}, d50White, lightness), xyz, colorfulness);
}

Vector3 encodedNode(const Vector3& xyz, bool isLab) {
  if (!isLab)
    return {std::clamp(xyz[0], 0.0, 2.0), std::clamp(xyz[1], 0.0, 2.0), std::clamp(xyz[2], 0.0, 2.0)};
  const Vector3 lab = labOfXyz(xyz);
  return {std::clamp(lab[0] / 100, 0.0, 1.0), std::clamp(lab[1] / 128, -1.0, 1.0),
          std::clamp(lab[2] / 128, -1.0, 1.0)};
}

}  // namespace

std::optional<ColorModel> ColorModel::fitColorModels(std::span<const ColorSample> samples,
                                                     int highestDegree) {
  ColorModel model;
  for (std::size_t component = 0; component < 3; ++component) {
    DoubleTable table(3);
    for (const ColorSample& sample : samples) table.appendDoubleRow(sample.device, sample.xyz[component]);
    // One unsolved component voids the whole model, so a model that is handed out has the three
    // polynomials that evaluation indexes.
    if (!solveLeastSquares(model.polynomials_.emplace_back(1, highestDegree, 3), table)) return {};
  }
  return model;
}

Vector3 ColorModel::operator()(const Vector3& device) const {
  return {evaluatePolynomialModel(polynomials_[0], device), evaluatePolynomialModel(polynomials_[1], device),
          evaluatePolynomialModel(polynomials_[2], device)};
}

// Newton's method in three rounds, with slopes taken from tiny forward differences. The result
// isn't clamped, so it may lie outside 0 to 1.
Vector3 ColorModel::invert(const Vector3& xyz, const Vector3& start) const {
  constexpr double nudge = 0.000001;
  Vector3 device = start;
  for (int round = 0; round < 3; ++round) {
    const Vector3 here = (*this)(device);
    Matrix3 slopes;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      Vector3 beside = device;
      beside[channel] += nudge;
      const Vector3 there = (*this)(beside);
      // Rows are XYZ components and columns are channels, so the inverse turns an error in XYZ
      // into a step in device values.
      for (std::size_t i = 0; i < 3; ++i) slopes[3 * i + channel] = (there[i] - here[i]) / nudge;
    }
    const auto inverse = invertMatrix3(slopes);
    if (!inverse) return start;
    const Vector3 step =
        multiplyMatrix3Vector(*inverse, {here[0] - xyz[0], here[1] - xyz[1], here[2] - xyz[2]});
    for (std::size_t channel = 0; channel < 3; ++channel) device[channel] -= step[channel];
  }
  return std::ranges::all_of(device, [](double value) { return std::isfinite(value); }) ? device : start;
}

Vector3 labOfXyz(const Vector3& xyz) {
  return labFromXyz({xyz[0] / d50White[0], xyz[1] / d50White[1], xyz[2] / d50White[2]});
}

double fitMeanDeltaE(const ColorModel& model, std::span<const ColorSample> samples) {
  double sum = 0;
  for (const ColorSample& sample : samples)
    sum += distance(labOfXyz(model(sample.device)), labOfXyz(sample.xyz));
  // Without samples this is 0 / 0, a NaN, which callers have to expect.
  return sum / double(samples.size());
}

MeasuredGrid fillCalibrationGrid(const ColorModel& exact, const ColorModel& calm,
                                 const GridOptions& options) {
  const auto colorAt = [&](const Vector3& device) {
    if (!options.isCameraGrid) return calmedColor(exact(device), calm(device));
    Vector3 linear = device;
    for (double& value : linear) value = std::pow(value, options.gamma);
    // The models get linear values, but nearness to grey is judged by the device values, in which
    // the nodes are evenly spaced.
    return withNeutralGreys(calmedColor(exact(linear), calm(linear)), device);
  };
  // No patch is as dark as the first nodes, so the models can't be trusted there.
  const auto fadedColorAt = [&](const Vector3& device) {
    constexpr double fadedNodes = 10;
    // Depth is the distance from black, 1 at ten node steps. At five steps it is 0.5: the colour
    // is taken twice as far out on the same ray, then scaled by 0.5 to the power of gamma, about
    // 0.22 for 2.2. Black itself has no ray and would divide by 0.
    const double depth = distance(device, {}) * (nodes - 1) / fadedNodes;
    if (depth >= 1) return colorAt(device);
    return depth == 0 ? Vector3{}
                      : mix({}, colorAt(mix({}, device, 1 / depth)), std::pow(depth, options.gamma));
  };

  MeasuredGrid grid{nodes, std::vector<double>(ColorTable<double>::valueCount), options.isCameraGrid};
  // A line holds one red and one green level, with blue running fastest. Each line writes its own
  // 3 * nodes values, so the rows can run in parallel without a lock.
  parallelRows(nodes * nodes, [&](int line) {
    for (int blue = 0; blue < nodes; ++blue) {
      const Vector3 node{double(line / nodes), double(line % nodes), double(blue)};
      const Vector3 xyz = fadedColorAt(mix({}, node, 1.0 / (nodes - 1)));
      std::ranges::copy(encodedNode(xyz, grid.isLab), grid.values.begin() + 3 * (line * nodes + blue));
    }
  });
  return grid;
}
