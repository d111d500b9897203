/*
 * Scales a picture in two steps: source rows get the output's width as soon as they arrive, and
 * output lines are then mixed from the rows kept in `carried_`. `resample` appends a chunk, counts
 * the lines that are complete, makes them and drops the rows no later line needs, in that order.
 * `carried_` holds the source lines from `linesDropped_` up to `linesTaken_`, and `linesWritten_`
 * is the next output line. With `weighted`, both axes use a table of weights; otherwise samples
 * are mixed from two neighbours in fixed point.
 */
#include "imaging/resampling/line_resampler.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <limits>
#include <numbers>

#include "imaging/parallel_rows.h"
#include "imaging/row_kernel.h"
#include "imaging/sample_kernels.h"

using std::numbers::pi;

namespace {

/// Taps are added up in four sums side by side, so each position has a multiple of four; the last may weigh
/// nothing.
constexpr int lanes = 4;

int roundToInt(double value) {
  return int(value + 0.5);
}

/// Sinc as wide as the reduction asks for.
void setShrinkingWeights(std::span<double> weights, int firstIndex, double x, double step) {
  // The sinc crosses zero at multiples of `step` and is cut off at the second, so a step of 3
  // reaches six source samples to either side.
  const double support = 2 * step, frequency = pi / step;
  double sum = 0;
  for (std::size_t tap = 0; tap < weights.size(); ++tap) {
    const double distance = std::abs(firstIndex + int(tap) - x), phase = distance * frequency;
    // Close to the centre the quotient would approach 0 / 0, so its limit is used.
    weights[tap] = distance >= support ? 0 : phase <= 0.001 * pi ? 1 : std::sin(phase) / phase;
    sum += weights[tap];
  }
  for (double& weight : weights) weight /= sum;
}

/// Cubic convolution.
void setEnlargingWeights(std::span<double> weights, double f) {
  // `f` is how far the position lies behind the second tap. The weights add up to 1: 0 gives 0, 1,
  // 0, 0 and so the sample itself, 0.5 gives -0.0625, 0.5625, 0.5625, -0.0625.
  const double f2 = f * f, f3 = f2 * f;
  weights[0] = f2 - f3 / 2 - f / 2;
  weights[1] = 1.5 * f3 - 2.5 * f2 + 1;
  weights[2] = f / 2 + 2 * f2 - 1.5 * f3;
  weights[3] = f3 / 2 - f2 / 2;
}

template <class Sample>
Sample toSample(double value) {
  constexpr double most = std::numeric_limits<Sample>::max();
  // Negative weights can push a sum below 0 or above the largest sample. Clamping comes first, so
  // 255 becomes 255.5 and is cut back to 255.
  return Sample(int(std::min(std::max(0.0, value), most) + 0.5));
}

/// Scales one channel of a row. `line` has room for the row and as many values as there are taps on either
/// side.
template <class Sample>
BL_ROW_KERNEL void weighRow(const Sample* in, int length, const ResampleTable& table, double* line,
                            Sample* out) {
  const int taps = table.taps;
  // Repeating the border samples spares the loop below all range checks, as first taps may lie
  // before the row and last taps behind it.
  std::fill_n(line, taps, double(in[0]));
  for (int i = 0; i < length; ++i) line[taps + i] = in[i];
  std::fill_n(line + taps + length, taps, double(in[length - 1]));

  using Four = double __attribute__((vector_size(lanes * sizeof(double))));
  const double* weights = table.weights.data();
  for (const int first : table.firstIndices) {
    const double* samples = line + taps + first;
    Four sums{};
    for (int tap = 0; tap < taps; tap += lanes) {
      Four fourWeights, fourSamples;
      std::memcpy(&fourWeights, weights + tap, sizeof(Four));
      std::memcpy(&fourSamples, samples + tap, sizeof(Four));
      sums += fourWeights * fourSamples;
    }
    *out++ = toSample<Sample>((sums[0] + sums[1]) + (sums[2] + sums[3]));
    weights += taps;
  }
}

/// Adds up `count` weighted lines, which have the same length as `out`.
template <class Sample>
BL_ROW_KERNEL void weighLines(const Sample* const* lines, const double* weights, int count,
                              std::span<Sample> out) {
  constexpr std::size_t blockLength = 512;
  double sums[blockLength];
  for (std::size_t begin = 0; begin < out.size(); begin += blockLength) {
    const std::size_t length = std::min(blockLength, out.size() - begin);
    std::fill_n(sums, length, 0.0);
    for (int line = 0; line < count; ++line) {
      const Sample* samples = lines[line] + begin;
      for (std::size_t i = 0; i < length; ++i) sums[i] += weights[line] * samples[i];
    }
    for (std::size_t i = 0; i < length; ++i) out[begin + i] = toSample<Sample>(sums[i]);
  }
}

/// Interpolates between two lines; the second gets the rest of 65,536.
template <class Sample>
BL_ROW_KERNEL void mixLines(const Sample* first, const Sample* second, std::uint32_t firstWeight,
                            std::span<Sample> out) {
  // The weights add up to 65,536, so equal samples keep their value, and even 65,535 * 65,536 fits
  // into 32 bits. The shift drops the fraction: 0 and 100 with weights 21,845 and 43,691 give 66.
  const std::uint32_t secondWeight = 65536 - firstWeight;
  for (std::size_t i = 0; i < out.size(); ++i) {
    out[i] = Sample((first[i] * firstWeight + second[i] * secondWeight) >> 16);
  }
}

struct LinearPosition {
  int left, right;
  std::uint32_t leftWeight;
};

std::vector<LinearPosition> linearPositions(int sourceLength, int targetLength) {
  std::vector<LinearPosition> positions;
  const double step = double(sourceLength) / targetLength;
  double x = 0;
  for (int i = 0; i < targetLength; ++i, x += step) {
    const int left = std::min(int(x), sourceLength - 1);
    positions.push_back(
        {left, std::min(left + 1, sourceLength - 1), std::uint32_t(roundToInt((left + 1 - x) * 65536))});
  }
  return positions;
}

}  // namespace

ResampleTable buildResampleTable(int sourceLength, int targetLength, bool centred) {
  // Here the first and last samples of both sides coincide: 3 to 5 has a step of 0.5. A single
  // output sample gets step 0 and copies the first source sample.
  const double stepBetweenEnds = targetLength > 1 ? double(sourceLength - 1) / (targetLength - 1) : 0;
  const double step = centred ? double(sourceLength) / targetLength : stepBetweenEnds;
  const double start = centred ? (step - 1) / 2 : 0;
  const int usedTaps = step > 1 ? int(4 * step) : 4;
  ResampleTable table;
  // 8 samples to 3 have a step of 3.5 and use 14 taps, rounded up to 16. The two extra weights
  // keep the 0 that `resize` gives them.
  table.taps = (usedTaps + lanes - 1) / lanes * lanes;
  table.weights.resize(std::size_t(targetLength) * std::size_t(table.taps));
  for (int position = 0; position < targetLength; ++position) {
    const double x = start + position * step;
    const auto weights = std::span(table.weights)
                             .subspan(std::size_t(position) * std::size_t(table.taps), std::size_t(usedTaps));
    if (step > 1) {
      const int firstIndex = int(x + 2 * step) - usedTaps + 1;
      table.firstIndices.push_back(firstIndex);
      setShrinkingWeights(weights, firstIndex, x, step);
    } else {
      // Centred enlarging can start before the first sample, which is why this takes `floor` and
      // not a cast: x = -0.25 gives a first tap of -2 and a fraction of 0.75.
      table.firstIndices.push_back(int(std::floor(x)) - 1);
      setEnlargingWeights(weights, x - std::floor(x));
    }
  }
  return table;
}

template <class Sample>
LineResampler<Sample>::LineResampler(const ResamplerSetup& setup)
    : setup_(setup), scale_(double(setup.sourceLines) / setup.outputLines) {
  assert(setup.sourceLines > 0 && setup.outputLines > 0 && setup.sourceWidth > 0 && setup.outputWidth > 0);
  if (!setup.weighted) return;
  horizontal_ = buildResampleTable(setup.sourceWidth, setup.outputWidth, setup.centred);
  // When shrinking without `centred`, the length is chosen so that the table's step stays close to
  // `scale_`. 100 lines to 50 get 51 entries with a step of 1.98, and the last one isn't used.
  // There are never fewer entries than output lines.
  const int lines =
      scale_ < 1 || setup.centred ? setup.outputLines : roundToInt((setup.sourceLines - 1) / scale_) + 1;
  vertical_ = buildResampleTable(setup.sourceLines, lines, setup.centred);
}

template <class Sample>
int LineResampler<Sample>::resample(ImageView<const Sample> chunk, ImageView<Sample> output) {
  assert(output.width == setup_.outputWidth && output.channels == setup_.channels);
  appendScaled(chunk);
  const int lines = linesReady(output.rows);
  // `makeLine` changes no member, so lines can be made side by side. The counters must not move
  // before all of them are done.
  parallelRows(lines, [&](int y) { makeLine(linesWritten_ + y, output.row(y)); });
  finishLines(lines);
  return lines;
}

template <class Sample>
int LineResampler<Sample>::sourceLinesNeeded(int outputLines) const {
  const int last = std::min(linesWritten_ + outputLines, setup_.outputLines) - 1;
  return last < linesWritten_ ? 0 : std::max(sourceLinesOf(last).last + 1 - linesTaken_, 0);
}

template <class Sample>
typename LineResampler<Sample>::SourceLines LineResampler<Sample>::sourceLinesOf(int outputLine) const {
  const int lastLine = setup_.sourceLines - 1;
  if (scale_ == 1) return {outputLine, outputLine};
  if (!setup_.weighted) {
    const int first = int(outputLine * scale_);
    return {first, std::min(first + 1, lastLine)};
  }
  // Both ends are clamped because taps outside the picture repeat its border lines. Without the
  // limit on the last, the final output lines would wait for source lines that don't exist.
  const int first = vertical_.firstIndices[std::size_t(outputLine)];
  return {std::max(first, 0), std::min(first + vertical_.taps - 1, lastLine)};
}

template <class Sample>
void LineResampler<Sample>::appendScaled(ImageView<const Sample> chunk) {
  assert(chunk.width == setup_.sourceWidth && chunk.channels == setup_.channels);
  const std::size_t before = carried_.size();
  carried_.resize(before + lineSamples() * std::size_t(chunk.rows));
  linesTaken_ += chunk.rows;
  const ImageView<Sample> scaled(carried_.data() + before, chunk.rows, setup_.outputWidth, setup_.channels);
  const auto forEachPlane = [&](const auto& work) {
    parallelRows(chunk.rows, [&](int y) {
      for (int channel = 0; channel < chunk.channels; ++channel) {
        work(chunk.plane(y, channel), scaled.plane(y, channel));
      }
    });
  };

  const int surplus = setup_.sourceWidth - setup_.outputWidth;
  if (surplus == 0 || (!setup_.weighted && surplus > 0 && surplus <= setup_.cropTolerance)) {
    forEachPlane([&](auto in, auto out) { std::copy_n(in.begin(), out.size(), out.begin()); });
  } else if (setup_.weighted) {
    forEachPlane([&](auto in, auto out) {
      std::vector<double> line(in.size() + 2 * std::size_t(horizontal_.taps));
      weighRow(in.data(), int(in.size()), horizontal_, line.data(), out.data());
    });
  } else {
    const auto positions = linearPositions(setup_.sourceWidth, setup_.outputWidth);
    forEachPlane([&](auto in, auto out) {
      for (std::size_t x = 0; x < out.size(); ++x) {
        const auto [left, right, weight] = positions[x];
        out[x] = Sample((in[std::size_t(left)] * weight + in[std::size_t(right)] * (65536 - weight)) >> 16);
      }
    });
  }
}

template <class Sample>
int LineResampler<Sample>::linesReady(int room) const {
  const int wanted = std::min(room, setup_.outputLines - linesWritten_);
  int lines = 0;
  while (lines < wanted && sourceLinesOf(linesWritten_ + lines).last < linesTaken_) ++lines;
  const bool reachesEnd = linesWritten_ + lines == setup_.outputLines;
  // With 3 complete lines and room for 4, this returns 2; the third is made by a later call from
  // the lines still carried.
  return room % 2 == 0 && !reachesEnd ? lines / 2 * 2 : lines;
}

template <class Sample>
void LineResampler<Sample>::makeLine(int outputLine, std::span<Sample> output) const {
  const auto line = [&](int index) {
    // Taps outside the picture get its border line. The first line in `carried_` is source line
    // `linesDropped_`, hence the subtraction.
    const int inPicture = std::clamp(index, 0, setup_.sourceLines - 1);
    return carried_.data() + std::size_t(inPicture - linesDropped_) * output.size();
  };
  const auto [first, last] = sourceLinesOf(outputLine);
  if (first == last) {
    std::copy_n(line(first), output.size(), output.begin());
  } else if (setup_.weighted) {
    std::vector<const Sample*> lines;
    for (int tap = 0; tap < vertical_.taps; ++tap) {
      lines.push_back(line(vertical_.firstIndices[std::size_t(outputLine)] + tap));
    }
    weighLines(lines.data(), &vertical_.weights[std::size_t(outputLine) * std::size_t(vertical_.taps)],
               vertical_.taps, output);
  } else {
    mixLines(line(first), line(last), std::uint32_t(roundToInt((first + 1 - outputLine * scale_) * 65536)),
             output);
  }
}

template <class Sample>
void LineResampler<Sample>::finishLines(int lines) {
  linesWritten_ += lines;
  const int needed = linesWritten_ < setup_.outputLines ? sourceLinesOf(linesWritten_).first : linesTaken_;
  const int dropped = std::min(needed, linesTaken_);
  carried_.erase(carried_.begin(),
                 carried_.begin() + std::ptrdiff_t(lineSamples()) * (dropped - linesDropped_));
  linesDropped_ = dropped;
}

template class LineResampler<std::uint8_t>;
template class LineResampler<std::uint16_t>;
