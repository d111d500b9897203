#include "colormanagement/transforms/color_transform.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "colormanagement/pixel_rows.h"
#include "colormanagement/transforms/transform_engine.h"
#include "platform/data_error.h"

namespace {

/// Converts one row, run by run, through buffers where the engine can't take the samples as they lie.
template <class Sample>
void convertRow(const TransformEngine& engine, const Sample* source, SamplePlaces from, Sample* destination,
                SamplePlaces to, std::size_t width) {
  std::uint16_t in[4][TransformEngine::longestRun], out[4][TransformEngine::longestRun];
  for (std::size_t first = 0; first < width; first += TransformEngine::longestRun) {
    const std::size_t count = std::min(TransformEngine::longestRun, width - first);
    TransformEngine::Source sources{};
    for (std::size_t channel = 0; channel < std::size_t(engine.sourceChannels); ++channel) {
      const Sample* samples = source + first * from.pixelStep + channel * from.channelStep;
      sources[channel] = in[channel];
      if constexpr (sizeof(Sample) == 1) {
        for (std::size_t i = 0; i < count; ++i)
          in[channel][i] = std::uint16_t(samples[i * from.pixelStep] * 257);
      } else if (from.pixelStep == 1) {
        sources[channel] = samples;
      } else {
        for (std::size_t i = 0; i < count; ++i) in[channel][i] = samples[i * from.pixelStep];
      }
    }
    engine.convert(sources, {out[0], out[1], out[2], out[3]}, count);
    for (std::size_t channel = 0; channel < std::size_t(engine.destinationChannels); ++channel) {
      Sample* samples = destination + first * to.pixelStep + channel * to.channelStep;
      for (std::size_t i = 0; i < count; ++i) samples[i * to.pixelStep] = toDepth<Sample>(out[channel][i]);
    }
  }
}

}  // namespace

ColorTransform::ColorTransform(const CblIcmProfile& source, const CblIcmProfile& destination,
                               RenderingIntent intent)
    : engine_(makeTransformEngine(source, destination, intent)) {}

int ColorTransform::sourceChannels() const {
  return engine_->sourceChannels;
}
int ColorTransform::destinationChannels() const {
  return engine_->destinationChannels;
}

template <class Sample>
void ColorTransform::convert(SourceView<Sample> source, ImageView<Sample> destination,
                             SampleLayout layout) const {
  assert(source.rows == destination.rows && source.width == destination.width);
  if (source.channels < sourceChannels() || destination.channels < destinationChannels())
    throw DataError("a colour profile is for pictures with more channels");
  const SamplePlaces from(source, layout), to(destination, layout);
  parallelRows(source.rows, [&](int y) {
    convertRow(*engine_, source.row(y).data(), from, destination.row(y).data(), to,
               std::size_t(source.width));
  });
}

template void ColorTransform::convert(SourceView<std::uint8_t>, ImageView<std::uint8_t>, SampleLayout) const;
template void ColorTransform::convert(SourceView<std::uint16_t>, ImageView<std::uint16_t>,
                                      SampleLayout) const;

std::string describeMissingTransform(const CblIcmProfile& source, const CblIcmProfile& destination) {
  for (const CblIcmProfile& profile : {source, destination}) {
    if (!profile.isValid()) return "Es fehlt ein Profil, das die Farben beschreibt.";
    if (readProfileKind(profile)) continue;
    return profile.isValidFile() ? "Das Profil „" + profile.getPath() + "“ lässt sich nicht lesen."
                                 : "Das eingebettete Profil lässt sich nicht lesen.";
  }
  return "Die Profile passen nicht zueinander.";
}

CblIcmProofTransform::CblIcmProofTransform(const CblIcmProfile& source, const CblIcmProfile& target,
                                           RenderingIntent toTarget, RenderingIntent back)
    : forward_(source, target, toTarget), backward_(target, source, back) {
  if (forward_.sourceChannels() != 3) throw DataError("the colours to proof are not red, green and blue");
}

bool CblIcmProofTransform::translateBitmap(Bitmap& bitmap, const Rect& rect, const Device& device) const {
  const auto part = bitmap.view(rect);
  if (part.rows == 0) return true;
  if (device) {
    if (!device(part)) return false;
    backward_.convert(part, SampleLayout::interleaved);
    return true;
  }
  const int channels = forward_.destinationChannels();
  std::vector<std::uint8_t> samples(std::size_t(part.rows) * std::size_t(part.width) * std::size_t(channels));
  const ImageView proof(samples.data(), part.rows, part.width, channels);
  forward_.convert<std::uint8_t>(part, proof, SampleLayout::interleaved);
  backward_.convert<std::uint8_t>(proof, part, SampleLayout::interleaved);
  return true;
}
