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
  WorkingSpaceColors(ColorSettings colors, bool limitsSlope)
      : colors_(std::move(colors)), limitsSlope_(limitsSlope) {}

  std::unique_ptr<InputTransform> buildInputTransform(bool isGrey,
                                                      std::span<const std::byte> embedded) const override {
    const CblIcmProfile source = sourceProfile(embedded), working(colors_.workingProfile);
    const auto kind = readProfileKind(source);
    const bool fits =
        kind && (kind->space == ProfileSpace::rgb || (isGrey && kind->space == ProfileSpace::grey));
    if (!fits || !working.isValid()) return nullptr;
    if (source.readWholeProfile() == working.readWholeProfile()) return nullptr;
    try {
      return std::make_unique<ProfileTransform>(ColorTransform(source, working, colors_.intent));
    } catch (const DataError&) {
      return nullptr;
    }
  }

  std::vector<std::uint16_t> gammaCurve(double gamma) const override {
    if (gamma == 1) return {};
    return buildGammaTable(65536, 65536, gamma, limitsSlope_);
  }

 private:
  CblIcmProfile sourceProfile(std::span<const std::byte> embedded) const {
    if (colors_.inputMatching == InputMatching::profile) return CblIcmProfile(colors_.inputProfile);
    if (colors_.inputMatching != InputMatching::embeddedProfile || embedded.empty()) return {};
    return CblIcmProfile(std::vector(embedded.begin(), embedded.end()));
  }

  ColorSettings colors_;
  bool limitsSlope_;
};

}  // namespace

std::vector<std::byte> StoredSampleColors::defaultProfile(int exifColorSpace) const {
  using ExifColorSpace::sRgb, ExifColorSpace::adobeRgb;
  if (exifColorSpace != sRgb && exifColorSpace != adobeRgb) return {};
  return standardProfile(exifColorSpace == sRgb ? StandardProfile::sRgb : StandardProfile::adobeRgb)
      .readWholeProfile();
}

std::vector<std::uint16_t> StoredSampleColors::gammaCurve(double) const {
  return {};
}

ImageReaderSettings workingSpaceReaderSettings(const ColorSettings& colors, const GammaSettings& gammas) {
  ImageReaderSettings settings;
  settings.activeGamma = gammas.activeFor(false, false);
  settings.imageGamma = gammas.deepSamples;
  settings.colors = std::make_shared<WorkingSpaceColors>(colors, gammas.limitsSlope);
  return settings;
}
