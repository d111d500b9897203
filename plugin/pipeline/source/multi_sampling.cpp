#include "pipeline/source/multi_sampling.h"

#include <numeric>
#include <span>
#include <vector>

#include "imaging/parallel_rows.h"
#include "pipeline/steps/band_steps.h"

namespace {

constexpr int mostPasses = 4, white = 65535, clipLevel = 62000;

/// One sample of every pass.
using Samples = std::span<const int>;

int meanOf(Samples samples) {
  return std::accumulate(samples.begin(), samples.end(), 0) / int(samples.size());
}

/// Above this a pass doesn't count, once it is brought to the exposure of the first.
constexpr int thresholdOf(int pass) {
  return white - (white - clipLevel / (pass + 1)) / 2;
}

int mergeExposures(Samples samples) {
  const auto level = [&](int pass) {
    const int sample = samples[std::size_t(pass)];
    return pass > 0 && sample > clipLevel ? white : sample / (pass + 1);
  };
  const int last = int(samples.size()) - 1;
  for (int pass = last; pass > 0; --pass) {
    // The longest exposure fades out over the same levels, however many there are.
    const int threshold = thresholdOf(pass == last ? mostPasses - 1 : pass);
    const int fadeFrom = pass == last ? threshold / 2 : thresholdOf(pass + 1);
    const int longer = level(pass);
    if (longer < fadeFrom) return longer;
    if (longer >= threshold) continue;
    const double share = double(threshold - longer) / (threshold - fadeFrom);
    return int(longer * share + level(pass - 1) * (1 - share));
  }
  return level(0);
}

Rows combinePasses(std::vector<Rows> passes, int (*combine)(Samples)) {
  const RowFormat format = passes.front()->format();
  std::vector<Image<std::uint16_t>> bands(passes.size());
  return makeRowsOf<std::uint16_t>(
      format, [passes = std::move(passes), bands, combine](ImageView<std::uint16_t> band, int) mutable {
        for (std::size_t i = 0; i < passes.size(); ++i) readInto(bands[i], *passes[i], band.rows);
        parallelRows(band.rows, [&](int y) {
          std::vector<int> samples(bands.size());
          for (std::size_t x = 0; x < band.rowSamples(); ++x) {
            for (std::size_t i = 0; i < bands.size(); ++i) samples[i] = bands[i].view().row(y)[x];
            band.row(y)[x] = std::uint16_t(combine(samples));
          }
        });
      });
}

int samplingPassesOf(const FrameSettings& frame, const DeviceDescription& device) {
  const std::size_t level = frame.multiSamplingLevel;
  if (device.samplesOnlyWithExposures || level < 1 || level > device.multiSamplingPasses.size()) return 1;
  return device.multiSamplingPasses[level - 1];
}

}  // namespace

Rows readPasses(const FrameSettings& frame, const DeviceDescription& device,
                const std::function<Rows()>& readPass) {
  const bool exposes = frame.multiExposure && device.exposures > 1;
  const int count = exposes ? std::min(device.exposures, mostPasses) : samplingPassesOf(frame, device);
  if (count <= 1 || frame.bitDepth < 8) return readPass();
  auto passes = std::vector<Rows>(std::size_t(count));
  std::ranges::generate(passes, readPass);
  return combinePasses(std::move(passes), exposes ? mergeExposures : meanOf);
}
