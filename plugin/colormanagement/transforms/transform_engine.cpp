/*
 * Picks the way in which samples get from one profile to another. The matrix engine is asked
 * first; when it declines, a LittleCMS transform is built and either kept in an engine that runs
 * it on each call or used once to fill a table for grey sources. Engines take and give one array
 * per channel, while LittleCMS wants the channels of a pixel side by side, so the samples are
 * rearranged around it. Profiles that can't be opened, have another colour space or can't be
 * joined end in a DataError.
 */
#include "colormanagement/transforms/transform_engine.h"

#include <algorithm>
#include <vector>

#include "colormanagement/lcms_handles.h"
#include "colormanagement/transforms/matrix_engine.h"
#include "platform/data_error.h"

namespace {

/// Our L*a*b* in the coding of `TYPE_Lab_16`. LittleCMS' own widening comes out too low.
std::uint16_t widenLab(std::uint16_t sample) {
  // The factor 257 / 256 takes white from 65280 to 65535 and neutral from 32768 to 32896. Samples
  // above 65280 would pass the 16-bit range, hence the limit.
  return std::uint16_t(std::min((sample * 257 + 128) / 256, 65535));
}

/// Profiles with tables, and all other cases.
class LcmsEngine : public TransformEngine {
 public:
  LcmsEngine(LcmsTransform transform, int sources, int destinations, bool isLabSource)
      : TransformEngine(sources, destinations), transform_(std::move(transform)), isLabSource_(isLabSource) {}

  void convert(const Source& source, const Destination& destination, std::size_t count) const override {
    // There is room for four channels, the most that pixelFormat admits, so count must not exceed
    // longestRun.
    std::uint16_t in[4 * TransformEngine::longestRun], out[4 * TransformEngine::longestRun];
    for (int channel = 0; channel < sourceChannels; ++channel) {
      // For RGB, channel 2 of pixel 5 lands at 5 * 3 + 2 = 17.
      for (std::size_t i = 0; i < count; ++i) in[i * sourceChannels + channel] = source[channel][i];
    }
    // This must match the format given to cmsCreateTransform, which expects widened samples for a
    // L*a*b* source.
    if (isLabSource_) std::transform(in, in + 3 * count, in, widenLab);
    cmsDoTransform(transform_.get(), in, out, cmsUInt32Number(count));
    for (int channel = 0; channel < destinationChannels; ++channel) {
      for (std::size_t i = 0; i < count; ++i)
        destination[channel][i] = out[i * destinationChannels + channel];
    }
  }

 private:
  // Calls from several threads share this handle, which works because it was created without a
  // cache.
  LcmsTransform transform_;
  bool isLabSource_;
};

/// A source with one channel has so few colours that all results fit a table.
class GreyEngine : public TransformEngine {
  static constexpr int levels = 65536;

 public:
  explicit GreyEngine(const LcmsTransform& transform, int destinations)
      : TransformEngine(1, destinations), colors_(std::size_t(levels) * destinations) {
    std::vector<std::uint16_t> greys(levels);
    for (int i = 0; i < levels; ++i) greys[i] = std::uint16_t(i);
    // One call converts all 65536 greys. The transform isn't needed afterwards, so the engine
    // doesn't keep it.
    cmsDoTransform(transform.get(), greys.data(), colors_.data(), levels);
  }

  void convert(const Source& source, const Destination& destination, std::size_t count) const override {
    for (std::size_t i = 0; i < count; ++i) {
      // The channels of a colour are neighbours: with three of them, grey 1000 starts at entry
      // 3000.
      const std::uint16_t* color = &colors_[std::size_t(source[0][i]) * destinationChannels];
      for (int channel = 0; channel < destinationChannels; ++channel)
        destination[channel][i] = color[channel];
    }
  }

 private:
  std::vector<std::uint16_t> colors_;
};

struct PixelFormat {
  cmsUInt32Number code;
  int channels;
};

PixelFormat pixelFormat(cmsHPROFILE profile) {
  switch (cmsGetColorSpace(profile)) {
    case cmsSigGrayData:
      return {TYPE_GRAY_16, 1};
    case cmsSigRgbData:
      return {TYPE_RGB_16, 3};
    case cmsSigLabData:
      // As a source this format is replaced by TYPE_Lab_16 later; as a destination it is used as
      // it stands.
      return {TYPE_LabV2_16, 3};
    case cmsSigCmykData:
      return {TYPE_CMYK_16, 4};
    default:
      throw DataError("a colour profile is for other colours than RGB, CMYK, L*a*b* and grey");
  }
}

LcmsProfile openForTransform(const CblIcmProfile& profile) {
  LcmsProfile opened = openColorProfile(profile);
  // A null handle becomes an error here, so the code after it can rely on open profiles.
  if (!opened) throw DataError("the colour profile \"" + profile.getPath() + "\" can't be read");
  return opened;
}

/// Many printer profiles have one table for all intents, the colorimetric one, in which everything that is
/// darker than the printer's black is that black.
cmsUInt32Number blackPointFlag(cmsHPROFILE destination, RenderingIntent intent) {
  // Compensation maps the source's black to the printer's, so that dark tones stay apart. The
  // colorimetric intents go without it, since they should reproduce colours as measured.
  const bool fitsColors = intent == RenderingIntent::perceptual || intent == RenderingIntent::saturation;
  return fitsColors && cmsGetDeviceClass(destination) == cmsSigOutputClass ? cmsFLAGS_BLACKPOINTCOMPENSATION
                                                                           : 0;
}

}  // namespace

std::unique_ptr<const TransformEngine> makeTransformEngine(const CblIcmProfile& source,
                                                           const CblIcmProfile& destination,
                                                           RenderingIntent intent) {
  const LcmsProfile from = openForTransform(source), to = openForTransform(destination);
  // Null means only that the profiles need more than a matrix and curves, so it isn't an error.
  if (auto engine = makeMatrixEngine(from.get(), to.get(), intent)) return engine;

  const PixelFormat in = pixelFormat(from.get()), out = pixelFormat(to.get());
  const bool isLabSource = in.code == TYPE_LabV2_16;
  // Only pictures have so many pixels that a table with fewer colours pays off.
  const bool isPicture = in.channels > 1 && !isLabSource && out.code != TYPE_LabV2_16;
  // Pictures get a precalculated table with a fine grid; the others run through all steps of the
  // profiles, which is slower but free of the table's interpolation.
  const cmsUInt32Number quality = isPicture ? cmsFLAGS_HIGHRESPRECALC : cmsFLAGS_NOOPTIMIZE;
  // Without its cache of the last pixel, a transform serves several threads at once.
  const cmsUInt32Number flags = cmsFLAGS_NOCACHE | quality | blackPointFlag(to.get(), intent);
  LcmsTransform transform(cmsCreateTransform(from.get(), isLabSource ? TYPE_Lab_16 : in.code, to.get(),
                                             out.code, cmsUInt32Number(intent), flags));
  if (!transform) throw DataError("there is no conversion between the colour profiles");
  // The table is filled in the constructor, so the transform may be released when this function
  // returns.
  if (in.channels == 1) return std::make_unique<GreyEngine>(transform, out.channels);
  return std::make_unique<LcmsEngine>(std::move(transform), in.channels, out.channels, isLabSource);
}
