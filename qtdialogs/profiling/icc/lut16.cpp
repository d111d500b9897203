/*
 * Reads, evaluates, fills and writes tables of 16-bit words with three inputs. An input passes
 * through its curve, then through the grid by tetrahedral interpolation, then through the output
 * curves. Words become numbers from 0 to 1 when they are read from the table and are clamped and
 * cut to words when stored. The order of the fields in the parsing constructor and in serialize()
 * must stay the same.
 */
#include "qtdialogs/profiling/icc/lut16.h"

#include <algorithm>
#include <atomic>

#include "imaging/numbers/vector3.h"
#include "imaging/parallel_rows.h"

namespace {

// These ranges make whole words of the usual values: L* 100 gives 100 / 100.390625 * 65535 =
// 65280, and a* 0 gives 128 / 255.99609375 * 65535 = 32768.
constexpr double fullWord = 65535, lightnessRange = 100.390625, opponentRange = 255.99609375;

// The comparison is false for NaN, so that becomes 0 too and never reaches a conversion to an
// integer.
double withinUnit(double value) {
  return value > 0 ? std::min(value, 1.0) : 0;
}

/// A cell is cut into four corners and the tetrahedron between them. Corners are numbered by three bits, the
/// highest for the first input.
std::array<double, 8> tetrahedronWeights(const Vector3& f) {
  std::array<double, 8> weights{};
  // These four corners have no common edge, and each spans a tetrahedron with its three
  // neighbours. For f = (0.1, 0.8, 0.7), corner 011 is 0.1, 0.2 and 0.3 away: it gets 0.4, and
  // 111, 001 and 010 get 0.1, 0.2 and 0.3.
  for (const std::size_t corner : {0b000U, 0b011U, 0b101U, 0b110U}) {
    Vector3 away;
    for (std::size_t i = 0; i < 3; ++i) away[i] = corner & 4U >> i ? 1 - f[i] : f[i];
    const double rest = 1 - away[0] - away[1] - away[2];
    // A negative rest means that the point lies beyond this corner's tetrahedron.
    if (rest < 0) continue;
    weights[corner] = rest;
    for (std::size_t i = 0; i < 3; ++i) weights[corner ^ 4U >> i] = away[i];
    return weights;
  }
  // The middle tetrahedron has the other four corners. These weights add up to 1 and give f back:
  // (0.5, 0.6, 0.45) yields 0.225, 0.325, 0.175 and 0.275, and the first and last make 0.5.
  weights[0b100] = (1 + f[0] - f[1] - f[2]) / 2;
  weights[0b010] = (1 - f[0] + f[1] - f[2]) / 2;
  weights[0b001] = (1 - f[0] - f[1] + f[2]) / 2;
  weights[0b111] = (f[0] + f[1] + f[2] - 1) / 2;
  return weights;
}

}  // namespace

Vector3 encodeLab(const Vector3& lab) {
  return {lab[0] / lightnessRange, (lab[1] + 128) / opponentRange, (lab[2] + 128) / opponentRange};
}

Vector3 decodeLab(const Vector3& encoded) {
  return {encoded[0] * lightnessRange, encoded[1] * opponentRange - 128, encoded[2] * opponentRange - 128};
}

double lookupCurve(std::span<const std::uint16_t> table, double x) {
  const double position = withinUnit(x) * double(table.size() - 1);
  // At x = 1 the index would be the last entry, which has no successor. Holding it at size - 2
  // makes the fraction 1 instead, and needs a table of at least two entries.
  const std::size_t index = std::min(std::size_t(position), table.size() - 2);
  return std::lerp(table[index], table[index + 1], position - double(index)) / fullWord;
}

std::vector<std::uint16_t> readWords(ByteReader& reader, std::size_t count) {
  // The whole block is requested before the words are allocated, and the inner reader takes over
  // the byte order.
  ByteReader block(reader.bytes(2 * count), reader.order());
  std::vector<std::uint16_t> words(count);
  for (std::uint16_t& word : words) word = block.u16();
  return words;
}

// The grid stays at zero until fillFromFunction() runs. Nothing is checked here: callers must pass
// one to three outputs and at least two grid points and curve entries, since the ramp divides by
// the count minus one.
CblICCLut16Entry::CblICCLut16Entry(std::size_t outputs, std::size_t gridPoints, std::size_t curveEntries)
    : gridPoints_(gridPoints), grid_(gridPoints * gridPoints * gridPoints * outputs) {
  std::vector<std::uint16_t> ramp(curveEntries);
  for (std::size_t i = 0; i < ramp.size(); ++i)
    ramp[i] = std::uint16_t(fullWord * double(i) / double(ramp.size() - 1) + 0.5);
  inputCurves_.assign(3, ramp);
  outputCurves_.assign(outputs, ramp);
}

CblICCLut16Entry::CblICCLut16Entry(std::span<const std::byte> element) {
  ByteReader reader = openElement(element, "mft2");
  const std::size_t inputs = reader.u8(), outputs = reader.u8();
  gridPoints_ = reader.u8();
  reader.skip(1);
  for (std::int32_t& entry : matrix_) entry = reader.i32();
  const std::size_t inputEntries = reader.u16(), outputEntries = reader.u16();
  // This has to come before the curves are read, because the lookups subtract 2 from these sizes
  // and a Vector3 holds no more than three outputs.
  if (inputs != 3 || outputs < 1 || outputs > 3 || std::min({gridPoints_, inputEntries, outputEntries}) < 2)
    throw DataError("a table of the profile has other sizes");

  while (inputCurves_.size() < inputs) inputCurves_.push_back(readWords(reader, inputEntries));
  grid_ = readWords(reader, gridPoints_ * gridPoints_ * gridPoints_ * outputs);
  while (outputCurves_.size() < outputs) outputCurves_.push_back(readWords(reader, outputEntries));
}

// The input curves clamp, and the grid relies on that, as it has no clamp of its own. Outputs that
// the table lacks stay 0.
Vector3 CblICCLut16Entry::evaluate(const Vector3& input) const {
  Vector3 value;
  for (std::size_t i = 0; i < 3; ++i) value[i] = lookupCurve(inputCurves_[i], input[i]);
  value = interpolateClut(value);
  for (std::size_t i = 0; i < outputs(); ++i) value[i] = lookupCurve(outputCurves_[i], value[i]);
  return value;
}

Vector3 CblICCLut16Entry::interpolateClut(const Vector3& input) const {
  std::size_t cell = 0;
  Vector3 fractions;
  for (std::size_t i = 0; i < 3; ++i) {
    const double position = input[i] * double(gridPoints_ - 1);
    const std::size_t index = std::min(std::size_t(position), gridPoints_ - 2);
    // Builds the number of the cell's lowest point digit by digit. With 3 grid points, indices 1,
    // 0, 1 give 10.
    cell = cell * gridPoints_ + index;
    fractions[i] = position - double(index);
  }
  const std::array<double, 8> weights = tetrahedronWeights(fractions);
  Vector3 sum{};
  for (std::size_t corner = 0; corner < weights.size(); ++corner) {
    // The bits of the corner become steps of gridPoints_ squared, gridPoints_ and 1, in the same
    // order as the cell's digits.
    const std::size_t offset = ((corner >> 2) * gridPoints_ + (corner >> 1 & 1)) * gridPoints_ + (corner & 1);
    sum = sum + weights[corner] * valueAt(cell + offset);
  }
  return sum;
}

void CblICCLut16Entry::fillFromFunction(const Function& function, const StepProgress& progress) {
  const std::size_t rows = gridPoints_ * gridPoints_;
  const auto input = [this](std::size_t digit) { return double(digit) / double(gridPoints_ - 1); };
  std::atomic<int> done = 0;
  // A row holds the points that share the first two inputs: with 3 grid points, row 5 has 0.5 and
  // 1. Rows write to separate words, but `function` and `progress` may be called from several
  // threads at once.
  parallelRows(int(rows), [&](int index) {
    const auto row = std::size_t(index);
    for (std::size_t i = 0; i < gridPoints_; ++i)
      store(row * gridPoints_ + i, function({input(row / gridPoints_), input(row % gridPoints_), input(i)}));
    progress(++done / double(rows));
  });
}

void CblICCLut16Entry::transformOutputs(const Function& change) {
  parallelRows(int(grid_.size() / outputs()), [&](int index) {
    // A trace above the word makes sure that a value that isn't changed is stored as it was.
    constexpr double trace = 1e-6 / fullWord;
    store(std::size_t(index), change(valueAt(std::size_t(index))) + Vector3{trace, trace, trace});
  });
}

Vector3 CblICCLut16Entry::valueAt(std::size_t point) const {
  Vector3 value{};
  for (std::size_t i = 0; i < outputs(); ++i) value[i] = grid_[point * outputs() + i] / fullWord;
  return value;
}

// Cuts the fraction off rather than rounding: 0.5 becomes 32767. transformOutputs() adds its trace
// for this reason, as a word divided and multiplied again may land just below itself.
void CblICCLut16Entry::store(std::size_t point, const Vector3& value) {
  for (std::size_t i = 0; i < outputs(); ++i)
    grid_[point * outputs() + i] = std::uint16_t(withinUnit(value[i]) * fullWord);
}

IccElement CblICCLut16Entry::serialize() const {
  ByteWriter element = startElement("mft2");
  for (const std::size_t count : {inputCurves_.size(), outputs(), gridPoints_})
    element.u8(std::uint8_t(count));
  element.u8(0);
  for (const std::int32_t entry : matrix_) element.i32(entry);
  // One length stands for all curves of a side, so they must be equally long.
  element.u16(std::uint16_t(inputCurves_.front().size()));
  element.u16(std::uint16_t(outputCurves_.front().size()));
  const auto write = [&](const std::vector<std::uint16_t>& words) {
    for (const std::uint16_t word : words) element.u16(word);
  };
  std::ranges::for_each(inputCurves_, write);
  write(grid_);
  std::ranges::for_each(outputCurves_, write);
  return element.take();
}
