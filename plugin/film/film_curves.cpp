/*
 * Reads and writes the records of film profiles and edits the points of their curves. Levels are
 * stored as whole numbers, while callers work with parts from 0 to 1 of the curve's last point. So
 * that point has to be above 0 in every colour before points are read or set as parts, which
 * hasFullScale tells.
 */
#include "film/film_curves.h"

#include <algorithm>

#include "platform/byte_reader.h"

namespace {

constexpr int mostCurves = 9;

FilmLevels levelsOf(DoublePoint point, FilmLevels scale) {
  const auto level = [](double part, int full) {
    return std::int16_t(std::clamp(part, 0.0, 1.0) * full + 0.5);
  };
  return {level(point.x, scale.input), level(point.y, scale.output)};
}

FilmCurve readCurve(ByteReader& reader) {
  const int count = reader.i16();
  // This also stops a negative count before it sizes the vector. readFilmCurveSet catches the
  // error and gives nothing.
  if (count < 2) throw DataError("a film curve needs two points");
  FilmCurve curve(count);
  for (FilmCurvePoint& point : curve)
    for (FilmLevels& levels : point) levels = {reader.i16(), reader.i16()};
  return curve;
}

}  // namespace

std::optional<FilmCurveSet> readFilmCurveSet(std::span<const std::byte> record) try {
  ByteReader reader(record);
  const int format = reader.i32(), count = reader.i16();
  if (format != 0 || count < 1 || count > mostCurves) return {};
  FilmCurveSet set(count);
  for (FilmCurve& curve : set) curve = readCurve(reader);
  // Bytes left over mean that some count was wrong, even if every read succeeded.
  if (!reader.atEnd()) return {};
  return set;
} catch (const DataError&) {
  return {};
}

std::vector<std::byte> filmCurveSetRecord(const FilmCurveSet& set) {
  ByteWriter writer;
  writer.i32(0);
  writer.i16(std::int16_t(set.size()));
  for (const FilmCurve& curve : set) {
    writer.i16(std::int16_t(curve.size()));
    writer.bytes(std::as_bytes(std::span(curve)));
  }
  return writer.take();
}

bool hasFullScale(const FilmCurve& curve) {
  return std::ranges::all_of(curve.back(), [](FilmLevels last) { return last.input > 0 && last.output > 0; });
}

DoublePoint normalizedPoint(const FilmCurve& curve, int index, int color) {
  const FilmLevels levels = curve[index][color], scale = curve.back()[color];
  return {std::clamp(double(levels.input) / scale.input, 0.0, 1.0),
          std::clamp(double(levels.output) / scale.output, 0.0, 1.0)};
}

void setNormalizedPoint(FilmCurve& curve, int index, int color, DoublePoint point) {
  curve[index][color] = levelsOf(point, curve.back()[color]);
}

FilmCurve makeLinearFilmCurve(int points) {
  FilmCurve curve(points);
  for (int i = 0; i < points; ++i) {
    // Needs at least two points, or it would divide by 0.
    const double part = double(i) / (points - 1);
    curve[i].fill(levelsOf({part, part}, {fullFilmLevel, fullFilmLevel}));
  }
  return curve;
}

void insertFilmCurvePoint(FilmCurve& curve, const std::array<DoublePoint, 3>& point) {
  // The copy of the last point makes room and keeps the full scale at the end.
  curve.push_back(curve.back());
  for (int color = 0; color < 3; ++color) {
    const FilmLevels levels = levelsOf(point[color], curve.back()[color]);
    std::size_t place = curve.size() - 2;
    // Each colour moves up on its own, and the first point stays. Inputs 0, 10, 20, 30 with a new
    // 15 become 0, 10, 15, 20, 30.
    for (; place > 1 && curve[place - 1][color].input > levels.input; --place)
      curve[place][color] = curve[place - 1][color];
    curve[place][color] = levels;
  }
}

void removeFilmCurvePoint(FilmCurve& curve, int index) {
  // With two points the clamp's limits would be 1 and 0, which std::clamp doesn't allow.
  if (curve.size() > 2) curve.erase(curve.begin() + std::clamp(index, 1, int(curve.size()) - 2));
}
