/*
 * Lays the grey line of one gamut onto that of another in two stages: a motion that brings the
 * lines together, then a curve that acts on lightness alone. The constructor finds the lower end
 * of the target line, derives the motion from it, moves the ends of the source and fits the curve
 * between the two ranges. Each member is computed from earlier ones, so their order of declaration
 * matters.
 */
#include "qtdialogs/profiling/gamut/axis_mapping.h"

#include <algorithm>

#include "qtdialogs/profiling/color/color_math.h"
#include "qtdialogs/profiling/interpolator/multigrid_fit.h"

namespace {

/// Turns the greys of the source to the destination's white, and follows them down to its darkest lightness.
Vector3 findTargetBottom(const CblGamut& source, const CblGamut& destination) {
  const Vector3& top = destination.top();
  const Matrix3 turn = mat3RotationScale(pointAtLightness(source.bottom(), source.top(), top[0]), top);
  Vector3 bottom = multiplyMatrix3Vector(turn, source.bottom());
  // The crossing is a share of the way from `bottom` to `top`, so the lower end moves to where the
  // line enters the destination.
  if (const auto crossings = destination.surface().intersectLine(bottom, top))
    bottom = vec3Lerp(bottom, top, crossings->first);
  const double darkest = destination.bottom()[0];
  // Later steps divide by the difference in lightness between the ends. The negated test also
  // throws when the lightness is NaN.
  if (!(bottom[0] < top[0] - 1)) throw NoGamut();
  // With an end at 12 and a darkest lightness of 8 the line is prolonged to 8; an end at 5 stays.
  return darkest < bottom[0] ? pointAtLightness(top, bottom, darkest) : bottom;
}

// Both segments are equally long, so the motion needn't stretch anything. Differences in range are
// left to the lightness curve, and the moved ends of the source may lie beyond the target's.
AffineMotion motionOntoAxis(const CblGamut& source, const Vector3& top, const Vector3& bottom) {
  const Vector3 head = pointAtLightness(source.bottom(), source.top(), top[0]);
  const Vector3 tail = vec3StepToward(head, source.bottom(), vec3Distance(top, bottom));
  return affineFromSegments(head, tail, top, bottom);
}

/// The first input at which the curve has `value`, or that of the nearest node.
double reverseCurve(const CblDataInterpolator<1>& curve, double value) {
  const RegularGrid<1>& grid = curve.grid();
  const auto miss = [&](std::size_t node) { return curve.value(node)[0] - value; };
  std::size_t nearest = 0;
  for (std::size_t node = 1; node < grid.nodeCount(); ++node) {
    const double before = miss(node - 1), here = miss(node);
    // A change of sign brackets the value. With misses of -0.3 and 0.2 the result lies 0.2 / 0.5 =
    // 0.4 steps before this node. Two equal misses are skipped because they would divide by zero.
    if (before * here <= 0 && before != here)
      return grid.position(node)[0] - grid.step(0) * here / (here - before);
    if (std::abs(here) < std::abs(miss(nearest))) nearest = node;
  }
  return grid.position(nearest)[0];
}

struct LightnessRange {
  double black, white;
};

CblDataInterpolator<1> fitLightnessMap(LightnessRange from, LightnessRange to) {
  const double middle = (from.black + from.white) / 2;
  const double lostBelow = to.black - from.black, lostAbove = from.white - to.white;
  // A knee lies 70 % of the way from the middle to an end. From 0–100 to 10–95, the losses are 10
  // and 5: the upper knee takes 85 to 50 + 0.7 * 56 = 89.2 and the lower one takes 15 to 12.9, so
  // contrast between them grows while the ends are squeezed.
  const auto knee = [middle](double end) { return middle + 0.7 * (end - middle); };
  std::vector<FitPoint<1>> pairs{
      {{from.white}, {to.white}, 10},
      {{from.black}, {to.black}, 10},
      {{knee(from.white)}, {std::min(to.white, knee(to.white + 0.6 * lostBelow + lostAbove))}},
      {{knee(from.black)}, {std::max(to.black, knee(to.black - lostBelow - 0.6 * lostAbove))}}};

  // The curve is always fitted from the larger range to the smaller.
  const bool expands = to.white - to.black > from.white - from.black;
  if (expands) {
    for (FitPoint<1>& pair : pairs) std::swap(pair.input, pair.output);
  }
  const FitSettings<1> settings{{{-1}, {101}}, {{0}, {100}}, 256, 5, {0.005}};
  const CblDataInterpolator<1> fitted = fitWeighted(pairs, settings, [](double) {});
  if (!expands) return fitted;

  CblDataInterpolator<1> inverse({settings.inputs, settings.nodesPerSide});
  // Each node of the inverse looks up the input that gives its own lightness. Values that the
  // fitted curve doesn't reach get the nearest node's input.
  inverse.resetValues([&](auto, GridPoint<1> at) { return GridPoint<1>{reverseCurve(fitted, at[0])}; });
  return inverse;
}

}  // namespace

AxisMapping::AxisMapping(const CblGamut& source, const CblGamut& destination)
    : targetTop_(destination.top()),
      targetBottom_(findTargetBottom(source, destination)),
      motion_(motionOntoAxis(source, targetTop_, targetBottom_)),
      movedTop_(motion_(source.top())),
      movedBottom_(motion_(source.bottom())),
      lightnessMap_(fitLightnessMap({movedBottom_[0], movedTop_[0]}, {targetBottom_[0], targetTop_[0]})) {}

Vector3 AxisMapping::operator()(const Vector3& color) const {
  Vector3 moved = motion_(color);
  moved[0] = lightnessMap_.interpolate({moved[0]})[0];
  return moved;
}

// A lightness beyond the two ends gives a point on the prolonged line; pairsOfGreys relies on this
// when it runs from 0 to 100.
Vector3 AxisMapping::targetGrey(double lightness) const {
  return pointAtLightness(targetBottom_, targetTop_, lightness);
}

Vector3 AxisMapping::mappedGrey(double lightness) const {
  return pointAtLightness(movedBottom_, movedTop_, lightness);
}
