#include "qtdialogs/profiling/profiling_patches.h"

#include <cmath>
#include <cstdint>

namespace {

std::vector<Vector3> makeRgbGrid(int steps) {
  const auto level = [steps](int step) { return double(float(step % steps / (steps - 1.0))); };
  std::vector<Vector3> grid;
  for (int i = 0; i < steps * steps * steps; ++i)
    grid.push_back({level(i / steps / steps), level(i / steps), level(i)});
  return grid;
}

}  // namespace

std::vector<Vector3> makeProfilingPatches() {
  std::vector<Vector3> patches(4, {0, 0, 0}), left = makeRgbGrid(10);
  patches.resize(8, {1, 1, 1});
  for (auto random = std::uint32_t(left.size()); !left.empty(); left.pop_back()) {
    random = random * 1664525 + 1013904223;
    Vector3& drawn = left[random % left.size()];
    patches.push_back(drawn);
    drawn = left.back();
  }
  return patches;
}

Vector3 printedColorOf(const Vector3& patch) {
  Vector3 printed = patch;
  for (double& channel : printed) channel = std::trunc(channel * 255) / 255;
  return printed;
}

PatchLayout layOutPatches(int count) {
  const int columns = int(std::sqrt(float(count) / std::sqrt(2.0F)) + 0.5F);
  return {columns, columns > 0 ? (count + columns - 1) / columns : 0, count};
}
