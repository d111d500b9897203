/*
 * Goes through both scans once, band by band, and gathers three things side by side: a histogram
 * of how far the infrared strays from its blurred self, samples for fitting the crosstalk, and the
 * rectangle that light came through. StatisticsPass holds these sums; addBand adds only the core
 * rows of a band, so that overlapping rows aren't counted twice, and result() evaluates them at
 * the end. The bands must come from top to bottom, because the rectangle grows downwards.
 */
#include "retouch/infrared/infrared_statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "imaging/numbers/polynomial_fit.h"
#include "imaging/parallel_rows.h"
#include "retouch/infrared/infrared_scan.h"
#include "retouch/overlapping_bands.h"

namespace {

// Levels of 255.
constexpr int unexposedLevel = 20, clearFilmLevel = 100, flatRange = 14;

constexpr int residueRadius = 10, residuePercent = 10;
constexpr double leastCorrelation = 0.7;

struct Residues {
  ResidueHistogram counts{};

  Residues& operator+=(const Residues& more) {
    std::ranges::transform(counts, more.counts, counts.begin(), std::plus());
    return *this;
  }
};

/// Counts how far each sample lies from the smoothed row.
template <class Sample>
void accumulateResidueHistogram(std::span<const Sample> row, std::span<const double> weights,
                                Residues& residues) {
  // The end samples are repeated ten times, so padded[x + k] is the sample at x + k - 10 and the
  // middle weight, k = 10, meets x itself. The row must not be empty.
  std::vector<float> padded(residueRadius, row.front()), smooth(row.size());
  padded.insert(padded.end(), row.begin(), row.end());
  padded.insert(padded.end(), residueRadius, row.back());
  for (std::size_t k = 0; k < weights.size(); ++k) {
    const float weight = float(weights[k]);
    for (std::size_t x = 0; x < row.size(); ++x) smooth[x] += weight * padded[x + k];
  }
  for (std::size_t x = 0; x < row.size(); ++x) {
    // Bins are levels of 255 for both depths: a 16-bit sample that is 5,200 off falls into bin
    // 5200 / 256 = 20.
    ++residues.counts[int(std::abs(float(row[x]) - smooth[x])) / scaledLevel<Sample>(1)];
  }
}

template <class Sample>
bool isFlat(ImageView<const Sample> image, int channel, const Rect& window) {
  int low = scaledLevel<Sample>(256), high = 0;
  for (int y = window.top; y < window.bottom; ++y) {
    for (const int sample : image.plane(y, channel).subspan(window.left, rectWidth(window))) {
      low = std::min(low, sample), high = std::max(high, sample);
    }
  }
  return high - low < scaledLevel<Sample>(flatRange);
}

/// Every tenth row and column; fewer of a huge picture, whose samples would fill the memory.
int sampleStepFor(const RowFormat& format) {
  // 20,000 x 15,000 pixels are 300 times the limit; the root, 17.3, is rounded up to a step of 18.
  // Up to 100 million pixels the step stays 10.
  constexpr double mostSamples = 1e6;
  return std::max(10, int(std::ceil(std::sqrt(double(format.width) * format.height / mostSamples))));
}

template <class Sample>
class StatisticsPass {
 public:
  explicit StatisticsPass(const RowFormat& format)
      : sampleStep_(sampleStepFor(format)), samples_(format.channels()) {}

  void addBand(const Band& band, ImageView<const Sample> visible, const InfraredPlane<Sample>& plane) {
    // In rows of the band, as the plane counts them; band.top + y is the row in the picture.
    const Rect core =
        clipRectTo(plane.valid, {0, band.coreTop - band.top, visible.width, band.coreBottom - band.top});
    if (plane.isEmpty() || rectHeight(core) <= 0) return;
    const auto infraredRow = [&](int y) {
      return plane.samples.view().row(y).subspan(core.left, rectWidth(core));
    };
    residues_ += sumOverRows<Residues>(rectHeight(core), [&](int index, Residues& residues) {
      const int y = core.top + index;
      // Half the rows are enough for the histogram. The picture's row decides, so the choice
      // doesn't depend on where bands begin.
      if ((band.top + y) % 2 == 0) accumulateResidueHistogram(infraredRow(y), weights_, residues);
    });
    for (int y = core.top; y < core.bottom; ++y) {
      addExposedPart(infraredRow(y), {core.left, band.top + y});
      if ((band.top + y) % sampleStep_ == 0) collectCrosstalkSamples(visible, plane, y);
    }
  }

  InfraredStatistics result() const {
    return {fitCrosstalk(), residueLevel(residues_.counts, residuePercent), exposed_};
  }

 private:
  void addExposedPart(std::span<const Sample> row, Point start) {
    const auto isLit = [](int sample) { return sample > scaledLevel<Sample>(unexposedLevel); };
    const auto first = std::ranges::find_if(row, isLit);
    if (first == row.end()) return;
    const int left = start.x + int(first - row.begin());
    // One past the last lit sample: if that is number 7 of 10, the backward search stops after 2,
    // and 10 - 2 = 8.
    const int right = start.x + int(row.rend() - std::find_if(row.rbegin(), row.rend(), isLit));
    // An empty rectangle means that no lit row has come yet. The first one fixes the top, and
    // later ones move the bottom, so dark rows in between stay inside.
    if (exposed_ == Rect{}) exposed_ = {left, start.y, right, start.y};
    exposed_ = {std::min(exposed_.left, left), exposed_.top, std::max(exposed_.right, right), start.y + 1};
  }

  /// Only clear film under an even picture tells of the dyes.
  void collectCrosstalkSamples(ImageView<const Sample> visible, const InfraredPlane<Sample>& plane, int y) {
    for (int x = 0; x < plane.valid.right; x += sampleStep_) {
      const int level = plane.samples.view().row(y)[x];
      if (x < plane.valid.left || level <= scaledLevel<Sample>(clearFilmLevel)) continue;
      // The neighbouring rows may lie outside the core, which is why the bands overlap by a row.
      const Rect window = clipRectTo({x - 1, y - 1, x + 2, y + 2}, plane.valid);
      bool isEven = isFlat(plane.samples.view(), 0, window);
      for (int c = 0; c < visible.channels; ++c) isEven = isEven && isFlat(visible, c, window);
      if (!isEven) continue;
      std::array<double, 3> roots{};
      for (int c = 0; c < visible.channels; ++c) roots[c] = std::cbrt(visible.plane(y, c)[x]);
      // Cube roots on both sides, as removeInfraredCrosstalk applies the factors to cube roots.
      samples_.appendDoubleRow(std::span(roots).first(visible.channels), std::cbrt(level));
    }
  }

  std::vector<double> fitCrosstalk() const {
    PolynomialModel model(0, 1, samples_.inputs());
    // Put as a negated comparison so that a correlation that is NaN also gives no factors.
    if (!solveLeastSquares(model, samples_) || !(correlationOfFit(model, samples_) >= leastCorrelation))
      return {};
    return {model.coefficients.begin() + 1, model.coefficients.end()};
  }

  const int sampleStep_;
  const std::vector<double> weights_ = normalisedGaussian(residueRadius, residueRadius);
  DoubleTable samples_;
  Residues residues_;
  Rect exposed_;
};

}  // namespace

InfraredStatistics gatherStatistics(const ScratchPicture& visible, const ScratchPicture& infrared,
                                    Point shift, Progress& progress) {
  const RowFormat& format = visible.format();
  return withSampleType(format, [&]<class Sample>(Sample) {
    StatisticsPass<Sample> pass(format);
    BandBuffer<Sample> buffer;
    for (const Band& band : overlappingBands(format, 1)) {
      pass.addBand(band, buffer.readBand(visible, band),
                   readInfraredUnder<Sample>(infrared, {0, band.top, format.width, band.bottom}, shift));
      progress.report(band.coreBottom, format.height);
    }
    return pass.result();
  });
}

// The roots keep the many clean pixels from drowning the few defects. Counts of 810,000 in bin 0,
// 10,000 in bin 10 and 400 in bin 50 become 900, 100 and 20; bins 50 and 10 make up the first 10
// percent, and the level is 2000 / 120 = 16.7. The last bin is taken whole. `percent` must be from
// 1 to 100.
double residueLevel(ResidueHistogram histogram, int percent) {
  for (std::int64_t& count : histogram) count = std::llround(std::sqrt(double(count)));
  const std::int64_t total = std::accumulate(histogram.begin(), histogram.end(), std::int64_t(0));
  if (total == 0) return -1;
  std::int64_t taken = 0, moment = 0;
  for (int bin = 255; taken * 100 < total * percent; --bin) {
    taken += histogram[bin];
    moment += bin * histogram[bin];
  }
  return double(moment) / double(taken);
}
