/*
 * Decides into which colours a frame is delivered, converts its rows to them and finds the profile
 * that describes them. For colour frames `conversionOf` makes the decision, and `outputColorOf`,
 * `outputProfileOf` and `convertToOutputSpace` all follow it, so that format, profile and samples
 * agree. Grey frames go through a table of levels instead, and line art passes unchanged. Trouble
 * with a transform is written to the log in its technical form and thrown on as `WorkFailed` with
 * a message that names the profile.
 */
#include "pipeline/steps/output_space.h"

#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/separation/separation.h"
#include "colormanagement/transforms/color_transform_set.h"
#include "imaging/parallel_rows.h"
#include "imaging/sample_depth.h"
#include "pipeline/steps/band_steps.h"
#include "platform/error_log.h"
#include "platform/outcome.h"
#include "platform/string_table.h"

namespace {

constexpr auto planar = SampleLayout::linePlanar;

/// What is done to the frame's colours; without an output profile they stay.
OutputColor conversionOf(const RunOrder& order) {
  const ColorSettings& colors = order.settings.colors;
  // An output by profile without a chosen one counts as no conversion, not as a failure.
  const bool lacksProfile = colors.outputColor == OutputColor::profile && colors.outputProfile.empty();
  const bool stays =
      order.keepsWorkingSpace || !isColorFrame(order.frame) || isUnprocessed(order.frame) || lacksProfile;
  return stays ? OutputColor::rgb : colors.outputColor;
}

[[noreturn]] void failForProfile(const std::string& profile, const std::string& reason) {
  throw WorkFailed(fillText(Text::unusableOutputProfile, {profile, reason}));
}

// Only RGB, CMYK and grey profiles can take the picture. One that can't be read, or that has
// another space, ends in `WorkFailed`.
PixelColor colorOfOutputProfile(const RunOrder& order) {
  const auto kind = readProfileKind(CblIcmProfile(order.settings.colors.outputProfile));
  if (kind && kind->space == ProfileSpace::rgb) return PixelColor::rgb;
  if (kind && kind->space == ProfileSpace::cmyk) return PixelColor::cmyk;
  if (kind && kind->space == ProfileSpace::grey) return PixelColor::grey;
  failForProfile(order.settings.colors.outputProfile, {});
}

ColorTransform outputTransform(const RunOrder& order) {
  const ColorSettings& settings = order.settings.colors;
  try {
    // The transform is returned as a value, because the `SettingsTransform` that it comes from
    // ends with this statement.
    return *SettingsTransform(settings.workingProfile, settings.outputProfile, settings.intent).wanted();
  } catch (const DataError& error) {
    writeErrorLog(error.what());
    failForProfile(settings.outputProfile, describeMissingTransform(CblIcmProfile(settings.workingProfile),
                                                                    CblIcmProfile(settings.outputProfile)));
  }
}

Rows convertToOutputProfile(Rows rows, const RunOrder& order) {
  // Transform and colour are found before the rows are wrapped, so an unusable profile fails in
  // this call and not while rows are being read.
  const ColorTransform transform = outputTransform(order);
  const PixelColor color = colorOfOutputProfile(order);
  // RGB keeps its three channels and can be converted in place; CMYK and grey need a band of
  // another format to be written to.
  if (color == PixelColor::rgb)
    return changeRows(std::move(rows), [transform](auto band, int) { transform.convert(band, planar); });
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return convertRows<Sample, Sample>(
        std::move(rows), color, [transform](auto from, auto to) { transform.convert(from, to, planar); });
  });
}

Rows convertToLab(Rows rows, const RunOrder& order) {
  RowFormat format = rows->format();
  format.color = PixelColor::lab;
  // Lab has three channels as well, so the source reads straight into the requested band and the
  // tables convert it there. `format` had to be copied before `rows` moves into the function.
  return makeRows(format, [rows = std::move(rows), tables = LabTables(order.workingSpace)]<class Sample>(
                              ImageView<Sample> band, int) {
    rows->read(band);
    if constexpr (sizeof(Sample) == 1)
      tables.convertRgb8ToLab8(band, false);
    else
      tables.convertRgb16ToLab16(band, false);
  });
}

Rows separate(Rows rows, const RunOrder& order) {
  // Loaded once, in this call, and shared by all bands.
  const std::shared_ptr separation = loadSeparation(order.settings.colors, order.workingSpace);
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return convertRows<Sample, Sample>(std::move(rows), PixelColor::cmyk, [separation](auto rgb, auto inks) {
      separation->separate(rgb, inks, planar);
    });
  });
}

/// What the picture's own profile says about the delivered colours.
ImageSourceProfiles sourceProfilesOf(const RunOrder& order) {
  ImageSourceProfiles profiles;
  profiles.embedded = order.image.embeddedProfile;
  profiles.isFilm = order.image.mode.transparency;
  profiles.isNegative = order.image.mode.negative;
  // Without a profile of its own, a scan offers just the embedded one and the film flags. A camera
  // picture goes on, since the working space can describe its developed colours.
  if (!order.image.profile.isValid() && !order.image.isCameraRaw) return profiles;
  const CblIcmProfile working(order.settings.colors.workingProfile);
  // A camera's profile describes the developed colours, not the sensor's.
  profiles.unprocessed = order.image.isCameraRaw ? CblIcmProfile() : order.image.profile;
  profiles.processed = working.isValid() ? working : order.image.profile;
  return profiles;
}

std::vector<std::uint16_t> greyLevelsOf(const RunOrder& order) {
  const ColorSettings& settings = order.settings.colors;
  const CblIcmProfile source = correctedProfileOf(order);
  try {
    return greyLevelsOf(source, settings);
  } catch (const DataError& error) {
    writeErrorLog(error.what());
    const CblIcmProfile grey = greyProfileOf(settings);
    failForProfile(grey.getPath(), describeMissingTransform(source, grey));
  }
}

/// The corrections leave a grey frame with neutral colours.
Rows convertToGreyProfile(Rows rows, const RunOrder& order) {
  const auto kind = selectSourceProfileKind(order.settings.colors, &order.frame, sourceProfilesOf(order));
  if (order.keepsWorkingSpace || isUnprocessed(order.frame) || kind == SourceProfileKind::none) return rows;
  return changeRows(std::move(rows),
                    [levels = greyLevelsOf(order)]<class Sample>(ImageView<Sample> band, int) {
                      // The table is indexed with 16 bits. An 8-bit sample is spread by 65535 /
                      // 255 = 257, so 128 looks up entry 32896 and 255 the last one; a 16-bit
                      // sample has a step of 1.
                      constexpr int step = 65535 / std::numeric_limits<Sample>::max();
                      parallelRows(band.rows, [&](int y) {
                        for (Sample& sample : band.row(y))
                          sample = toDepth<Sample>(levels[std::size_t(sample * step)]);
                      });
                    });
}

// A profile that can't be read fits nothing. All colours but grey are compared with RGB, which is
// why `outputProfileOf` lets CMYK through before it asks here.
bool fitsColor(const CblIcmProfile& profile, PixelColor color) {
  const auto kind = readProfileKind(profile);
  return kind && kind->space == (color == PixelColor::grey ? ProfileSpace::grey : ProfileSpace::rgb);
}

}  // namespace

CblIcmProfile correctedProfileOf(const RunOrder& order) {
  const ColorSettings& colors = order.settings.colors;
  const ImageSourceProfiles source = sourceProfilesOf(order);
  // The question is which colours the corrections see, so the copy counts as processed even when
  // the frame is delivered raw.
  FrameSettings processed = order.frame;
  processed.rawOutput = 0;
  if (selectSourceProfileKind(colors, &processed, source) == SourceProfileKind::input) {
    const CblIcmProfile scanner = deliveredProfile(colors, &processed, source);
    if (fitsColor(scanner, PixelColor::rgb)) return scanner;
  }
  // Also reached when the scanner's profile isn't an RGB one. If the working profile is invalid
  // too, the picture's own is the last resort and may itself be invalid.
  const CblIcmProfile working(colors.workingProfile);
  return working.isValid() ? working : order.image.profile;
}

PixelColor outputColorOf(const RunOrder& order) {
  if (!isColorFrame(order.frame)) return isLineArt(order.frame) ? PixelColor::lineArt : PixelColor::grey;
  switch (conversionOf(order)) {
    case OutputColor::profile:
      // Reads the profile, so even asking for the colour can throw.
      return colorOfOutputProfile(order);
    case OutputColor::lab:
      return PixelColor::lab;
    case OutputColor::cmyk:
    case OutputColor::colorBlind:
      return PixelColor::cmyk;
    default:
      return PixelColor::rgb;
  }
}

CblIcmProfile outputProfileOf(const RunOrder& order) {
  if (isLineArt(order.frame)) return {};
  if (conversionOf(order) == OutputColor::profile) return CblIcmProfile(order.settings.colors.outputProfile);
  // The conversion that really takes place replaces the chosen one: an output by profile that
  // lacks its profile has become RGB here, and the result must describe those samples.
  ColorSettings chosen = order.settings.colors;
  chosen.outputColor = conversionOf(order);
  const CblIcmProfile profile = deliveredProfile(chosen, &order.frame, sourceProfilesOf(order));
  // The profile of a grey file doesn't describe the three channels that are made of it.
  const PixelColor color = outputColorOf(order);
  return color == PixelColor::cmyk || fitsColor(profile, color) ? profile : CblIcmProfile();
}

Rows convertToOutputSpace(Rows rows, const RunOrder& order) {
  if (!isColorFrame(order.frame))
    return isLineArt(order.frame) ? std::move(rows) : convertToGreyProfile(std::move(rows), order);
  // The cases mirror those of `outputColorOf` and must change together with them, or the rows
  // would have another format than the one announced.
  switch (conversionOf(order)) {
    case OutputColor::profile:
      return convertToOutputProfile(std::move(rows), order);
    case OutputColor::lab:
      return convertToLab(std::move(rows), order);
    case OutputColor::cmyk:
    case OutputColor::colorBlind:
      return separate(std::move(rows), order);
    default:
      return rows;
  }
}
