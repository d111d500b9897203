#include "colormanagement/separation/separation.h"

#include <optional>

#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/output_channels.h"
#include "colormanagement/pixel_rows.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/separation/hsv_separation.h"
#include "colormanagement/separation/separation_list.h"
#include "colormanagement/separation/separation_tables.h"
#include "imaging/image.h"
#include "platform/data_error.h"
#include "platform/files/files.h"
#include "platform/outcome.h"
#include "platform/string_table.h"

namespace {

using enum SampleLayout;

/// Through L*a*b* and the tables of a separation.
class TableSeparation : public Separation {
 public:
  TableSeparation(std::span<const std::byte> file, const WorkingSpace& space) : tables_(file), lab_(space) {}
  TableSeparation(const CblIcmProfile& profile, RenderingIntent intent, const WorkingSpace& space)
      : tables_(profile, intent),
        lab_(space),
        inksToLab_(std::in_place, profile, standardProfile(StandardProfile::lab),
                   RenderingIntent::relativeColorimetric) {}

  void separate(ImageView<const std::uint8_t> rgb, ImageView<std::uint8_t> inks,
                SampleLayout layout) const override {
    parallelRows(rgb.rows, [&](int y) {
      Image<std::uint16_t> lab(1, rgb.width, 3);
      lab_.convertRgb8ToLab16(rgb.band(y, 1), lab.view(), layout);
      tables_.separateRow(lab.view(), inks.band(y, 1), layout);
    });
  }

  void separate(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> inks,
                SampleLayout layout) const override {
    parallelRows(rgb.rows, [&](int y) {
      Image<std::uint16_t> lab(1, rgb.width, 3);
      lab_.convertRgb16ToLab16(rgb.band(y, 1), lab.view(), layout);
      tables_.separateRow(lab.view(), inks.band(y, 1), layout);
    });
  }

  void showInks(ImageView<const std::uint8_t> inks, ImageView<std::uint8_t> rgb) const override {
    if (inksToLab_) {
      showInksByProfile(inks, rgb);
    } else if (tables_.hasReverseTable()) {
      showInksByTable(inks, rgb);
    }
  }

  bool isPrintable(const std::array<std::uint8_t, 3>& color) const override {
    Lab16 lab;
    lab_.convertRgb8ToLab16({color.data(), 1, 1, 3}, {lab.data(), 1, 1, 3}, interleaved);
    return tables_.isInSeparationGamut(lab);
  }

 private:
  void showInksByProfile(ImageView<const std::uint8_t> inks, ImageView<std::uint8_t> rgb) const {
    Image<std::uint16_t> wideInks(inks.rows, inks.width, 4), lab(inks.rows, inks.width, 3);
    convertPixels(inks, wideInks.view(), interleaved, [](const auto& in, const auto& out) {
      for (std::size_t k = 0; k < 4; ++k) out[k] = std::uint16_t(in[k] * 257);
    });
    inksToLab_->convert<std::uint16_t>(wideInks.view(), lab.view(), interleaved);
    lab_.convertLab16ToRgb8(lab.view(), rgb, interleaved);
  }

  void showInksByTable(ImageView<const std::uint8_t> inks, ImageView<std::uint8_t> rgb) const {
    Image<std::uint16_t> color(inks.rows, inks.width, 3);
    Image<std::uint8_t> black(inks.rows, inks.width, 3);
    tables_.unseparateCmyk8(inks, color.view(), black.view());
    lab_.convertLab16ToRgb8(color.view(), rgb, interleaved);
    lab_.convertLab8ToRgb8(black.view(), black.view(), interleaved);
    multiplyChannels8(rgb, black.view());
  }

  SeparationTables tables_;
  LabTables lab_;
  std::optional<ColorTransform> inksToLab_;
};

/// Converts from the working profile to an output profile for inks.
class ProfileSeparation : public Separation {
 public:
  ProfileSeparation(const CblIcmProfile& working, const CblIcmProfile& output, RenderingIntent intent)
      : toInks_(working, output, intent), back_(output, working, intent) {}

  void separate(ImageView<const std::uint8_t> rgb, ImageView<std::uint8_t> inks,
                SampleLayout layout) const override {
    toInks_.convert<std::uint8_t>(rgb, inks, layout);
  }
  void separate(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> inks,
                SampleLayout layout) const override {
    toInks_.convert<std::uint16_t>(rgb, inks, layout);
  }
  void showInks(ImageView<const std::uint8_t> inks, ImageView<std::uint8_t> rgb) const override {
    back_.convert<std::uint8_t>(inks, rgb, interleaved);
  }

 private:
  ColorTransform toInks_, back_;
};

/// Its table has 8 bits, whatever the rows have.
class HsvSeparation : public Separation {
 public:
  explicit HsvSeparation(std::span<const std::byte> file) : table_(file) {}

  void separate(ImageView<const std::uint8_t> rgb, ImageView<std::uint8_t> inks,
                SampleLayout layout) const override {
    separateRows(rgb, inks, layout);
  }
  void separate(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> inks,
                SampleLayout layout) const override {
    separateRows(rgb, inks, layout);
  }

 private:
  template <class Sample>
  void separateRows(ImageView<const Sample> rgb, ImageView<Sample> inks, SampleLayout layout) const {
    constexpr int unit = Sample(-1) / 255;
    const auto narrow = [](Sample sample) { return std::uint8_t((sample + unit / 2) / unit); };
    convertPixels(rgb, inks, layout, [&](const auto& in, const auto& out) {
      const auto amounts = table_.separate(narrow(in[0]), narrow(in[1]), narrow(in[2]));
      for (std::size_t k = 0; k < amounts.size(); ++k) out[k] = Sample(amounts[k] * unit);
    });
  }

  HsvSeparationTable table_;
};

/// Tells the user which file it was when `load` fails with it.
template <class Load>
std::unique_ptr<const Separation> loadFile(const std::string& name, const std::string& path,
                                           const Load& load) {
  auto contents = readFile(path);
  if (!contents) throw WorkFailed(fillText(Text::separationNotFound, {name}));
  try {
    return load(std::move(*contents));
  } catch (const DataError&) {
    throw WorkFailed(fillText(Text::separationIsDamaged, {name}));
  }
}

}  // namespace

InkReading Separation::readInks(const std::array<std::uint8_t, 3>& color) const {
  std::array<std::uint8_t, 4> inks;
  const ImageView inkPixel(inks.data(), 1, 1, 4);
  separate(ImageView(color.data(), 1, 1, 3), inkPixel, interleaved);
  InkReading reading{.isPrintable = isPrintable(color), .printed = color};
  for (std::size_t k = 0; k < inks.size(); ++k) reading.percent[k] = inks[k] * 100 / 255;
  showInks(inkPixel, {reading.printed.data(), 1, 1, 3});
  return reading;
}

bool isOutputCmyk(const ColorSettings& colors) {
  const OutputColor output = colors.outputColor;
  if (output != OutputColor::profile) return output == OutputColor::cmyk || output == OutputColor::colorBlind;
  const auto kind = readProfileKind(CblIcmProfile(colors.outputProfile));
  return kind && kind->space == ProfileSpace::cmyk;
}

std::unique_ptr<const Separation> loadSeparation(const ColorSettings& colors, const WorkingSpace& space) {
  using Bytes = std::vector<std::byte>;
  if (colors.outputColor == OutputColor::colorBlind) {
    return loadFile(colors.inkTable, hsvSeparationPath(colors.inkTable),
                    [](const Bytes& file) { return std::make_unique<HsvSeparation>(file); });
  }
  if (colors.outputColor == OutputColor::profile && isOutputCmyk(colors)) {
    const std::string& path = colors.outputProfile;
    return loadFile(getFileNamePart(path), path, [&](Bytes file) {
      return std::make_unique<ProfileSeparation>(CblIcmProfile(colors.workingProfile),
                                                 CblIcmProfile(std::move(file)), colors.intent);
    });
  }
  const std::string name = separationName(colors.separation);
  return loadFile(name, resolveSeparationPath(name), [&](Bytes file) {
    if (hasExtension(name, "ast")) return std::make_unique<TableSeparation>(file, space);
    return std::make_unique<TableSeparation>(CblIcmProfile(std::move(file)), colors.intent, space);
  });
}
