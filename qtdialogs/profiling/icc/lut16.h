#pragma once

#include <functional>

#include "qtdialogs/profiling/icc/icc_profile.h"
#include "qtdialogs/profiling/step_progress.h"

/// Takes L*a*b* to the range from 0 to 1 that the tables of version 2 have, and back.
Vector3 encodeLab(const Vector3& lab);
Vector3 decodeLab(const Vector3& encoded);

/// Interpolates in a table of at least two entries; `x` and the result go from 0 to 1.
double lookupCurve(std::span<const std::uint16_t> table, double x);
std::vector<std::uint16_t> readWords(ByteReader& reader, std::size_t count);

/// The element 'mft2' with three inputs: a curve for each input, a grid, and a curve for each of up to three
/// outputs. All values that go in and out are from 0 to 1.
class CblICCLut16Entry {
 public:
  using Function = std::function<Vector3(const Vector3&)>;

  /// Its curves change nothing.
  CblICCLut16Entry(std::size_t outputs, std::size_t gridPoints, std::size_t curveEntries);
  /// Throws `DataError`.
  explicit CblICCLut16Entry(std::span<const std::byte> element);

  std::size_t outputs() const { return outputCurves_.size(); }
  Vector3 evaluate(const Vector3& input) const;

  /// Sets each grid point to what `function` gives for its inputs, on all processors.
  void fillFromFunction(const Function& function, const StepProgress& progress);
  /// Sends the outputs of each grid point through `change`.
  void transformOutputs(const Function& change);

  IccElement serialize() const;

 private:
  using Curves = std::vector<std::vector<std::uint16_t>>;

  Vector3 interpolateClut(const Vector3& input) const;
  Vector3 valueAt(std::size_t point) const;
  void store(std::size_t point, const Vector3& value);

  std::size_t gridPoints_;
  std::array<std::int32_t, 9> matrix_{0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x10000};  ///< It is only for XYZ.
  Curves inputCurves_, outputCurves_;
  std::vector<std::uint16_t> grid_;  ///< The first input runs slowest.
};
