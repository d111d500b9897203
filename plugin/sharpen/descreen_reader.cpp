/*
 * Streams a picture through two averaging steps and a resampling, holding only the lines that the
 * next output rows need. readDescreenBand has readLines fetch source rows until enough lines
 * exist; addRows halves them in pairs, averages neighbouring pixels and lines again, and brings
 * the result to output width in lines_. interpolateRow then mixes these lines into output rows.
 * Since rows arrive in portions of any size, unread_ and halved_ carry an unpaired row and the
 * last halved line over to the next portion. firstLine_ is the number of the front line in lines_
 * and has to move with it.
 */
#include "sharpen/descreen_reader.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <span>

#include "imaging/parallel_rows.h"

namespace {

/// Weights of four neighbours for a place between the second and the third.
std::array<double, 4> cubicWeights(double s) {
  // The weights add up to 1. At s = 0 they are 0, 1, 0, 0, so a place right on a sample keeps its
  // value; at 0.5 they are -0.0625, 0.5625, 0.5625, -0.0625. The negative ones can push a result
  // beyond the sample range.
  return {s * s - 0.5 * s * s * s - 0.5 * s, 1.5 * s * s * s - 2.5 * s * s + 1,
          -1.5 * s * s * s + 2 * s * s + 0.5 * s, 0.5 * s * s * s - 0.5 * s * s};
}

/// An odd last row or column is left out, unless it is the only one.
int halfOf(int length) {
  return std::max(length / 2, 1);
}

/// Averages squares of four pixels of two rows.
template <class Sample>
void halveRows(std::span<const Sample> upper, std::span<const Sample> lower, int width,
               std::span<Sample> out) {
  // A single column has no right neighbour and is counted twice instead. The number of planes
  // follows from the size of `out`.
  const int half = halfOf(width), right = width > 1 ? 1 : 0;
  for (std::size_t plane = 0; plane * half < out.size(); ++plane) {
    const Sample *above = upper.data() + plane * width, *below = lower.data() + plane * width;
    Sample* target = out.data() + plane * half;
    for (int x = 0; x < half; ++x)
      target[x] = static_cast<Sample>(
          (above[2 * x] + above[2 * x + right] + below[2 * x] + below[2 * x + right]) >> 2);
  }
}

/// Averages each pixel of a plane with its right neighbour and the two below them.
template <class Sample>
void smoothLinePair(const Sample* line, const Sample* next, int width, Sample* out) {
  for (int x = 0; x + 1 < width; ++x)
    out[x] = static_cast<Sample>((line[x] + line[x + 1] + next[x] + next[x + 1]) >> 2);
  // The last column has no right neighbour and repeats the one before it.
  out[width - 1] = width > 1 ? out[width - 2] : line[0];
}

/// Brings a plane to the output width.
template <class Sample>
void resampleLine(const Sample* line, int width, bool cubic, std::span<double> out) {
  const double step = double(width) / double(out.size());
  const int last = width - 1;
  for (std::size_t i = 0; i < out.size(); ++i) {
    // With 100 pixels brought to 150, the step is 0.667 and output pixel 4 lies at 2.667, between
    // pixels 2 and 3. Neighbours beyond an edge are replaced by the edge pixel.
    const double place = double(i) * step;
    const int x = int(place);
    const double fraction = place - x;
    if (cubic) {
      const std::array<double, 4> weight = cubicWeights(fraction);
      out[i] = weight[0] * line[std::max(x - 1, 0)] + weight[1] * line[x] +
               weight[2] * line[std::min(x + 1, last)] + weight[3] * line[std::min(x + 2, last)];
    } else {
      out[i] = line[x] + fraction * (line[std::min(x + 1, last)] - line[x]);
    }
  }
}

}  // namespace

template <class Sample>
DescreenReader<Sample>::DescreenReader(RowSource source, Size sourceSize, Size outputSize, int channels)
    : source_(std::move(source)), sourceSize_(sourceSize), outputSize_(outputSize), channels_(channels) {}

template <class Sample>
int DescreenReader<Sample>::readDescreenBand(ImageView<Sample> output) {
  const int rows = std::min(output.rows, outputSize_.height - outputRows_);
  if (rows <= 0) return 0;
  readLines(int(placeOf(outputRows_ + rows - 1)) + 3);
  if (lines_.empty()) return 0;
  parallelRows(rows, [&](int y) { interpolateRow(outputRows_ + y, output.row(y)); });
  outputRows_ += rows;
  for (const int needed = int(placeOf(outputRows_)) - 1; firstLine_ < needed && lines_.size() > 1;
       ++firstLine_)
    lines_.pop_front();
  return rows;
}

/// Reads until the smoothed lines below `end` are there, or as many as the source has.
template <class Sample>
void DescreenReader<Sample>::readLines(int end) {
  const std::size_t rowSamples = std::size_t(sourceSize_.width) * channels_;
  // Loops because the source may return fewer rows than asked for; only 0 or less ends it.
  while (!sourceEnded_ && firstLine_ + int(lines_.size()) < end) {
    const int kept = unread_.empty() ? 0 : 1;
    // Two rows for each missing line, and two more because the last halved line has to wait for
    // its successor: 16 lines take 34 rows at the start.
    const int wanted = 2 * (end - firstLine_ - int(lines_.size())) + 2;
    std::vector<Sample> rows(rowSamples * std::size_t(kept + wanted));
    std::ranges::copy(unread_, rows.begin());
    int read = std::max(0, source_({rows.data() + kept * rowSamples, wanted, sourceSize_.width, channels_}));
    sourceEnded_ = read == 0;
    // Doubling the row gives it a partner, so that it passes through the halving unchanged. At
    // least two rows were requested, so there is room for the copy.
    if (sourceEnded_ && kept == 1 && lines_.empty() && halved_.empty()) {  // the picture's only row
      std::copy_n(rows.begin(), rowSamples, rows.begin() + std::ptrdiff_t(rowSamples));
      read = 1;
    }
    addRows({rows.data(), kept + read, sourceSize_.width, channels_});
  }
}

template <class Sample>
void DescreenReader<Sample>::addRows(ImageView<const Sample> rows) {
  const int width = halfOf(sourceSize_.width);
  const std::size_t lineSamples = std::size_t(width) * channels_;
  const int waiting = halved_.empty() ? 0 : 1, halvedRows = rows.rows / 2;
  // The waiting line goes in front of the new ones, so that the smoothing runs across the joint
  // between two portions without a seam.
  std::vector<Sample> halved = std::move(halved_);
  halved.resize(lineSamples * std::size_t(waiting + halvedRows));
  const ImageView<Sample> lines(halved.data(), waiting + halvedRows, width, channels_);
  parallelRows(halvedRows, [&](int y) {
    halveRows<Sample>(rows.row(2 * y), rows.row(2 * y + 1), rows.width, lines.row(waiting + y));
  });

  // The last line has no successor and is left out, unless it is the only one.
  const int finished = sourceEnded_ && lines_.empty() ? lines.rows : std::max(lines.rows - 1, 0);
  const std::size_t before = lines_.size();
  // Resized before the parallel part, so that each task fills a line of its own while the deque
  // itself stays as it is.
  lines_.resize(before + std::size_t(finished));
  parallelRows(finished, [&](int y) {
    std::vector<Sample> smooth(std::size_t(width), 0);
    Line& line = lines_[before + std::size_t(y)];
    line.resize(std::size_t(outputSize_.width) * channels_);
    for (int channel = 0; channel < channels_; ++channel) {
      smoothLinePair(lines.plane(y, channel).data(),
                     lines.plane(std::min(y + 1, lines.rows - 1), channel).data(), width, smooth.data());
      resampleLine(smooth.data(), width, enlarges(),
                   std::span(line).subspan(std::size_t(channel) * outputSize_.width, outputSize_.width));
    }
  });

  // Kept even though it may just have been used as a successor: it still has to be the upper line
  // of the next pair.
  if (lines.rows > 0) halved_.assign(lines.row(lines.rows - 1).begin(), lines.row(lines.rows - 1).end());
  unread_.clear();
  if (rows.rows % 2 == 1) unread_.assign(rows.row(rows.rows - 1).begin(), rows.row(rows.rows - 1).end());
}

template <class Sample>
const typename DescreenReader<Sample>::Line& DescreenReader<Sample>::line(int index) const {
  // Above the first line and past the last one, the nearest line held is repeated. lines_ must not
  // be empty.
  return lines_[std::size_t(std::clamp(index - firstLine_, 0, int(lines_.size()) - 1))];
}

template <class Sample>
void DescreenReader<Sample>::interpolateRow(int outputRow, std::span<Sample> out) const {
  const double place = placeOf(outputRow);
  const int y = int(place);
  const double fraction = place - y;
  const Line &second = line(y), &third = line(y + 1);
  // The linear mix stays between its two lines and needs no clamping.
  if (!enlarges()) {
    for (std::size_t i = 0; i < out.size(); ++i)
      out[i] = static_cast<Sample>(second[i] + fraction * (third[i] - second[i]));
    return;
  }
  const Line &first = line(y - 1), &fourth = line(y + 2);
  const std::array<double, 4> weight = cubicWeights(fraction);
  constexpr double full = std::numeric_limits<Sample>::max();
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double value =
        weight[0] * first[i] + weight[1] * second[i] + weight[2] * third[i] + weight[3] * fourth[i];
    // Clamped before the rounding, so that 258.3 becomes 255, then 255.5, and is cut to 255
    // instead of overflowing.
    out[i] = static_cast<Sample>(std::clamp(value, 0.0, full) + 0.5);
  }
}

// The member templates are defined in this source file, so another sample type needs its own line
// here.
template class DescreenReader<std::uint8_t>;
template class DescreenReader<std::uint16_t>;
