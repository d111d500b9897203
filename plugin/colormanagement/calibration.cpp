/*
 * Reads a calibration from bytes and turns its grey steps into curve points. The byte order mark
 * comes first and governs the numbers after it, and the version decides whether measurements
 * follow the sector values and grey steps. Fields are read strictly in sequence; a mismatch throws
 * DataError, which loadCalibrationFile turns into an empty result. The curve uses the measured
 * grey row if the calibration is measured and has Lab values, or else the plain grey steps.
 */
#include "colormanagement/calibration.h"

#include <algorithm>
#include <cmath>

#include "platform/byte_reader.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

using Patches = It8Calibration::Patches<Vector3>;
constexpr int colorimetricBits = 24, deviceBits = 30;

Vector3 readVector(ByteReader& file, int bits) {
  Vector3 values;
  // Fixed point: with 24 bits after the point, a stored 16777216 becomes 1.
  for (double& value : values) value = std::ldexp(file.i32(), -bits);
  return values;
}

void readPatches(ByteReader& file, Patches& patches) {
  for (auto& row : patches) {
    for (Vector3& color : row) color = readVector(file, deviceBits);
  }
}

It8PatchEntry readReference(ByteReader& file) {
  It8PatchEntry entry;
  entry.isPresent = file.u8() != 0;
  file.skip(3);
  entry.xyz = readVector(file, colorimetricBits);
  entry.lab = readVector(file, colorimetricBits);
  return entry;
}

void expect(bool condition) {
  if (!condition) throw DataError("not a calibration file");
}

/// What version 2 of the file has beyond version 1.
void readMeasurements(ByteReader& file, It8Calibration& calibration) {
  // The order of the operands matters, as each call moves the reader on.
  expect(file.i16() == 3 && file.i16() == 3);
  expect(file.i16() == It8Calibration::rows && file.i16() == It8Calibration::columns);
  calibration.isValid = file.u8() != 0;
  calibration.isMeasured = file.u8() != 0;
  calibration.hasXyz = file.u8() != 0;
  calibration.hasLab = file.u8() != 0;
  for (auto& row : calibration.reference) {
    for (It8PatchEntry& entry : row) entry = readReference(file);
  }
  readPatches(file, calibration.measured);
  readPatches(file, calibration.linearised);
  expect(file.i16() == 3 && file.i16() == ColorTable<double>::nodes);
  for (double& value : calibration.grid.values()) value = std::ldexp(file.i32(), -deviceBits);
  calibration.whiteReference = readReference(file);
  calibration.blackReference = readReference(file);
  calibration.whiteMeasured = readVector(file, deviceBits);
  calibration.blackMeasured = readVector(file, deviceBits);
}

It8Calibration readCalibration(std::span<const std::byte> bytes) {
  ByteReader file(bytes);
  const auto mark = ByteOrder(file.u16());
  expect(mark == ByteOrder::little || mark == ByteOrder::big);
  file.setOrder(mark);
  const int version = file.i16();
  expect(version == 1 || version == 2);

  It8Calibration calibration;
  constexpr int patchValues = 1584;  // of no further use
  // The 88 values are the 22 grey steps of four numbers each.
  expect(file.i32() == std::ssize(calibration.twelveSectorValues) && file.i32() == 88 &&
         file.i32() == patchValues);
  for (std::int16_t& value : calibration.twelveSectorValues) value = file.i16();
  for (auto& step : calibration.greySteps) {
    for (std::int16_t& value : step) value = file.i16();
  }
  file.skip(patchValues * sizeof(std::int16_t));
  if (version == 2) readMeasurements(file, calibration);
  return calibration;
}

}  // namespace

It8Calibration::GreySteps It8Calibration::defaultGreySteps() {
  GreySteps steps;
  // The division is in whole numbers: the second of 22 steps gets 255 - 255 * 1 / 21 = 243, the
  // last gets 0.
  for (std::size_t i = 0; i < steps.size(); ++i)
    steps[i].fill(std::int16_t(255 - 255 * i / (steps.size() - 1)));
  return steps;
}

std::optional<It8Calibration> loadCalibrationFile(const std::string& name) {
  const std::string folder = getAppDataFolder();
  if (!isPlainFileName(name)) return std::nullopt;
  auto bytes = readFile(joinPath(folder, name + ".itp"));
  if (!bytes) bytes = readFile(joinPath(folder, name));
  if (!bytes) return std::nullopt;
  try {
    return readCalibration(*bytes);
  } catch (const DataError&) {
    return std::nullopt;
  }
}

std::vector<DoublePoint> greyStepCurvePoints(const It8Calibration& calibration, int count, int range,
                                             int color, bool limitSlope) {
  std::vector<DoublePoint> points{{0, 0}};
  const auto add = [&](double x, double y) {
    // Keeps x rising: a step no more than 0.1 beyond the last kept point is dropped, as is one at
    // or past `count`, where the end point goes.
    if (x > points.back().x + 0.1 && x < count) points.push_back({x, y});
  };
  // Steps run from dark to light, because add() compares with the point before. Indices above 18
  // are left out even without the limit.
  for (int step = limitSlope ? 15 : 18; step >= 0; --step) {
    if (calibration.isMeasured && calibration.hasLab) {
      constexpr std::size_t greyRow = It8Calibration::rows - 1;
      if (!calibration.reference[greyRow][step].isPresent) continue;
      // The measured value gives x and the linearised one y: 0.4 and 0.6 with a count of 101 and a
      // range of 100 make the point (40, 60).
      add((count - 1) * calibration.measured[greyRow][step][color],
          range * calibration.linearised[greyRow][step][color]);
    } else {
      const auto& levels = calibration.greySteps[step];
      add((count - 1) * levels[color] / 255.0, range * levels[3] / 255.0);
    }
  }
  points.push_back({double(count), double(range)});
  return points;
}
