#include "print/job/device_colors.h"

#include <array>

#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/parallel_rows.h"
#include "imaging/sample_depth.h"
#include "pipeline/steps/band_steps.h"
#include "platform/data_error.h"
#include "platform/error_log.h"
#include "platform/outcome.h"

namespace {

std::string quotedProfile(const CblIcmProfile& profile) {
  return "\"" + (profile.isValidFile() ? profile.getPath() : profile.getDescription()) + "\"";
}

}  // namespace

ColorTransform transformForPrint(const CblIcmProfile& source, const CblIcmProfile& destination,
                                 RenderingIntent intent) {
  try {
    return {source, destination, intent};
  } catch (const DataError& error) {
    writeErrorLog(error.what());
    throw WorkFailed("Die Farben lassen sich nicht vom Profil " + quotedProfile(source) + " in das Profil " +
                     quotedProfile(destination) + " umrechnen.\n\n" +
                     describeMissingTransform(source, destination));
  }
}

Rows transformRows(Rows rows, const ColorTransform& transform) {
  const PixelColor color = transform.destinationChannels() == 4 ? PixelColor::cmyk : PixelColor::rgb;
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return convertRows<Sample, Sample>(std::move(rows), color, [transform](auto from, auto to) {
      transform.convert(from, to, SampleLayout::linePlanar);
    });
  });
}

Rows reduceToEightBits(Rows rows) {
  if (rows->format().sampleBits == 8) return rows;
  const PixelColor color = rows->format().color;
  return convertRows<std::uint16_t, std::uint8_t>(std::move(rows), color, [](auto from, auto to) {
    parallelRows(from.rows, [&](int y) {
      std::ranges::transform(from.row(y), to.row(y).begin(),
                             [](std::uint16_t sample) { return toDepth<std::uint8_t>(sample); });
    });
  });
}

const std::optional<ColorTransform>& TransformsTo::from(const CblIcmProfile& source) {
  std::vector<std::byte> bytes = source.readWholeProfile();
  if (const auto known = known_.find(bytes); known != known_.end()) return known->second;
  std::optional<ColorTransform> transform;
  if (bytes != destination_.readWholeProfile()) transform = transformForPrint(source, destination_, intent_);
  return known_.emplace(std::move(bytes), std::move(transform)).first->second;
}

Rows TransformsTo::convert(Rows rows, const CblIcmProfile& source) {
  const std::optional<ColorTransform>& transform = from(source);
  return transform ? transformRows(std::move(rows), *transform) : std::move(rows);
}

DeviceColors::DeviceColors(const CblIcmProfile& printerProfile, RenderingIntent intent)
    : device_(printerProfile.isValid() ? TransformsTo(printerProfile, intent)
                                       : TransformsTo(standardProfile(StandardProfile::sRgb), {})) {
  if (const auto kind = readProfileKind(device_.destination()); !kind || kind->space != ProfileSpace::rgb) {
    throw WorkFailed("Das Druckerprofil " + quotedProfile(printerProfile) +
                     (kind ? " ist kein RGB-Profil." : " kann nicht gelesen werden."));
  }
  fromSRgb_ = device_.from(standardProfile(StandardProfile::sRgb));
}

Rows DeviceColors::convert(Rows rows, const CblIcmProfile& source) {
  return reduceToEightBits(device_.convert(std::move(rows), source));
}

PageColor DeviceColors::convert(PageColor color) {
  if (!fromSRgb_ || color == PageColor()) return color;
  const auto widened = [](std::uint8_t sample) { return std::uint16_t(sample * 257); };
  std::array samples{widened(color.red), widened(color.green), widened(color.blue)};
  fromSRgb_->convert(ImageView<std::uint16_t>(samples.data(), 1, 1, 3), SampleLayout::interleaved);
  return {toDepth<std::uint8_t>(samples[0]), toDepth<std::uint8_t>(samples[1]),
          toDepth<std::uint8_t>(samples[2])};
}
