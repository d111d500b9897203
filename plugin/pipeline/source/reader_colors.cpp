#include "pipeline/source/reader_colors.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/transforms/color_transform.h"
#include "imagefiles/tags/tag_numbers.h"
#include "tonal/gamma_table.h"

namespace {

class ProfileTransform final : public InputTransform {
 public:
  explicit ProfileTransform(ColorTransform transform) : transform_(std::move(transform)) {}
  void convert(ImageView<std::uint8_t> lines) const override { convertAny(lines); }
  void convert(ImageView<std::uint16_t> lines) const override { convertAny(lines); }

 private:
  template <class Sample>
  void convertAny(ImageView<Sample> lines) const {
    transform_.convert(lines, SampleLayout::linePlanar);
  }
  ColorTransform transform_;
};

class WorkingSpaceColors final : public StoredSampleColors {
 public:
  WorkingSpaceColors(ColorSettings colors, bool limitsSlope, GreyConversion grey)
      : colors_(std::move(colors)), limitsSlope_(limitsSlope), grey_(std::move(grey)) {}

  std::unique_ptr<InputTransform> buildInputTransform(const std::string&,
                                                      std::span<const std::byte> embedded) const override {
    const CblIcmProfile source = sourceProfile(embedded), working(colors_.workingProfile);
    const auto kind = readProfileKind(source);
    if (!kind || kind->space != ProfileSpace::rgb || !working.isValid()) return nullptr;
    if (source.readWholeProfile() == working.readWholeProfile()) return nullptr;
    try {
      return std::make_unique<ProfileTransform>(ColorTransform(source, working, colors_.intent));
    } catch (const DataError&) {
      return nullptr;
    }
  }

  std::vector<std::uint16_t> gammaCurve(double gamma, int) const override {
    if (gamma == 1) return {};
    return buildGammaTable(65536, 65536, gamma, limitsSlope_);
  }

  void convertToGrey(ImageView<const std::uint8_t> rgb, ImageView<std::uint8_t> grey) const override {
    grey_.convertToGrey(rgb, grey);
  }
  void convertToGrey(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> grey) const override {
    grey_.convertToGrey(rgb, grey);
  }

 private:
  CblIcmProfile sourceProfile(std::span<const std::byte> embedded) const {
    if (colors_.inputMatching == InputMatching::profile) return CblIcmProfile(colors_.inputProfile);
    if (colors_.inputMatching != InputMatching::embeddedProfile || embedded.empty()) return {};
    return CblIcmProfile(std::vector(embedded.begin(), embedded.end()));
  }

  ColorSettings colors_;
  bool limitsSlope_;
  GreyConversion grey_;
};

}  // namespace

std::vector<std::byte> StoredSampleColors::defaultProfile(int exifColorSpace) const {
  using ExifColorSpace::sRgb, ExifColorSpace::adobeRgb;
  if (exifColorSpace != sRgb && exifColorSpace != adobeRgb) return {};
  return standardProfile(exifColorSpace == sRgb ? StandardProfile::sRgb : StandardProfile::adobeRgb)
      .readWholeProfile();
}

std::vector<std::uint16_t> StoredSampleColors::gammaCurve(double, int) const {
  return {};
}

ImageReaderSettings workingSpaceReaderSettings(const ColorSettings& colors, const GammaSettings& gammas,
                                               const GreyConversion& grey) {
  ImageReaderSettings settings;
  settings.activeGamma = gammas.activeFor(false, false);
  settings.imageGamma = gammas.deepSamples;
  settings.colors = std::make_shared<WorkingSpaceColors>(colors, gammas.limitsSlope, grey);
  return settings;
}
