/*
 * Thins a stream of colours to the outermost ones in each direction from gamutCentre. Directions
 * are divided into a tree of sectors that split into four, and only its leaves hold samples.
 * addPoint walks down to a small enough leaf, splitting on the way, and offers the colour there;
 * each leaf keeps one winner for each criterion. vertices() gathers the winners without
 * duplicates. Sectors refer to samples by index, so `samples_` only grows.
 */
#include "qtdialogs/profiling/gamut/gamut_samples.h"

#include <algorithm>
#include <functional>
#include <map>
#include <numbers>

namespace {

// Weights for the offsets in J, a and b. Offsets (20, 46, 0) beat (30, 40, 0) with equal weights,
// 2516 to 2500, but lose under {2, 1, 1}, 3716 to 5200. Corners that a plain radius would miss are
// thus kept.
constexpr std::array<Vector3, 6> criterionWeights{
    {{1, 1, 1}, {0.5, 1, 1}, {2, 1, 1}, {4, 1, 1}, {0, 1, 0.1}, {0, 0.1, 1}}};

double weightedSquaredRadius(const Vector3& color, const Vector3& weights) {
  const Vector3 offset = color - gamutCentre;
  return vec3NormSquared({weights[0] * offset[0], weights[1] * offset[1], weights[2] * offset[2]});
}

}  // namespace

GamutSamples::GamutSamples(double resolution) : resolution_(resolution) {
  using std::numbers::pi;
  // Two squares of side pi cover all directions: longitudes below and above 0, each with latitudes
  // from -pi/2 to pi/2.
  sectors_ = {{-pi / 2, 0, pi}, {pi / 2, 0, pi}};
  split(0);
  split(1);
}

void GamutSamples::addPoint(const Vector3& color) {
  const Vector3 offset = color - gamutCentre;
  const double radius = vec3Norm(offset);
  // The centre itself has no direction, and a colour that isn't finite can't be placed.
  if (!std::isfinite(radius) || radius < 1e-6) return;
  const Sample sample{color, std::atan2(offset[2], offset[1]),
                      std::asin(std::clamp(offset[0] / radius, -1.0, 1.0))};
  samples_.push_back(sample);

  // Far from the centre the same angle spans more colours, so sectors are smaller there.
  const double largestSize = 2 * resolution_ / std::pow(radius, 1.01);
  std::size_t sector = sample.longitude >= 0 ? 1 : 0;
  // At resolution 4 and radius 50 the limit is about 0.154 radians, so sectors halve from pi down
  // to pi/32, or 0.098. A leaf that nearer colours left larger is split when a farther one
  // arrives.
  while (sectors_[sector].firstChild != none || sectors_[sector].size > largestSize) {
    if (sectors_[sector].firstChild == none) split(sector);
    sector = childFor(sector, sample);
  }
  offer(sectors_[sector], samples_.size() - 1);
}

std::vector<GamutSamples::Vertex> GamutSamples::vertices() const {
  std::map<std::size_t, bool> isPrimary;
  for (const Sector& sector : sectors_) {
    for (const std::size_t sample : sector.best) {
      // One sample may win several criteria but lies in a single leaf, so the map lists it once.
      // It is primary if it wins the unweighted radius.
      if (sample != none) isPrimary[sample] = sample == sector.best.front();
    }
  }
  std::vector<Vertex> kept;
  for (const auto& [sample, primary] : isPrimary) kept.push_back({samples_[sample].color, primary});
  // The farthest come first, the order in which convexHullAroundOrigin is quickest. Equal
  // distances keep the order of sampling.
  std::ranges::stable_sort(kept, std::greater(), [](const Vertex& vertex) {
    return vec3DistanceSquared(vertex.color, gamutCentre);
  });
  return kept;
}

std::size_t GamutSamples::childFor(std::size_t sector, const Sample& sample) const {
  const Sector& parent = sectors_[sector];
  // The numbering must match the order in which split() appends the children: longitude varies
  // fastest, then latitude.
  return parent.firstChild + (sample.longitude >= parent.longitude ? 1 : 0) +
         (sample.latitude >= parent.latitude ? 2 : 0);
}

void GamutSamples::split(std::size_t sector) {
  // A copy, because the entry is overwritten next and push_back may move the whole vector.
  const Sector whole = sectors_[sector];
  sectors_[sector] = {whole.longitude, whole.latitude, whole.size, sectors_.size()};
  for (const double up : {-0.25, 0.25}) {
    for (const double across : {-0.25, 0.25})
      sectors_.push_back(
          {whole.longitude + across * whole.size, whole.latitude + up * whole.size, whole.size / 2});
  }
  for (const std::size_t sample : whole.best) {
    // The winners move down to the children, since a sector with children is no longer offered
    // anything.
    if (sample != none) offer(sectors_[childFor(sector, samples_[sample])], sample);
  }
}

void GamutSamples::offer(Sector& sector, std::size_t sample) const {
  const Vector3& color = samples_[sample].color;
  for (std::size_t i = 0; i < criteria; ++i) {
    if (sector.best[i] != none) {
      const Vector3 &holder = samples_[sector.best[i]].color, &weights = criterionWeights[i];
      // A colour within 1e-4 of the holder counts as the same, so edges sampled from two faces of
      // the cube don't replace each other.
      if (vec3DistanceSquared(color, holder) < 1e-8) continue;
      if (weightedSquaredRadius(color, weights) <= weightedSquaredRadius(holder, weights)) continue;
    }
    sector.best[i] = sample;
  }
}
