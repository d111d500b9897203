// deliver_file [--neutral] [--cmyk] [--dust | --infrared] [--turn | --angle DEGREES] IN OUT
//
// Delivers the whole picture at its own size and depth, on the real road and through the real writers: with
// an input profile, a tone curve, a six-sector correction, the default unsharp mask and an output profile, or
// with --neutral without any of them. The type of OUT follows its extension. --dust removes dust by its
// looks, --infrared by the infrared channel of IN.
// --descreen finds and removes a screen and keeps text, --even and --intensive do so without keeping it.
// --contrast lifts the shadows.
// --masks makes four layers with soft masks of the six-sector correction.
// --negative measures IN as a colour negative and converts it with the standard film.
// --time prints how long the delivery alone took, without opening and measuring.
// With --cmyk the default separation makes the output.
//
// --8 delivers 8 bits whatever the source has, --dcs makes ".eps" a DCS file, --lossless is for JPEG 2000.

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <iostream>
#include <string_view>
#include <vector>

#include "colormanagement/profiles/standard_profiles.h"
#include "film/factory_films.h"
#include "film/film_catalogue.h"
#include "imaging/geometry/orientation.h"
#include "imaging/geometry/quad.h"
#include "masked_layers.h"
#include "pipeline/deliver_to_file.h"
#include "platform/files/paths.h"
#include "sharpen/filter_settings.h"

namespace {

struct Arguments {
  bool neutral = false, turn = false, cmyk = false;
  std::optional<EblFilterMode> descreening;
  bool contrast = false;
  bool masks = false;
  bool negative = false, time = false;
  double degrees = 0;
  bool eightBits = false, dcs = false, lossless = false;
  DefectRemovalMode defects = DefectRemovalMode::off;
  std::vector<std::string> files;
};

Arguments readArguments(int count, char** values) {
  Arguments arguments;
  for (int i = 1; i < count; ++i) {
    const std::string_view value = values[i];
    if (value == "--neutral")
      arguments.neutral = true;
    else if (value == "--dust")
      arguments.defects = DefectRemovalMode::layers;
    else if (value == "--infrared")
      arguments.defects = DefectRemovalMode::infraredAutomatic;
    else if (value == "--descreen")
      arguments.descreening = EblFilterMode::autoDescreenKeepText;
    else if (value == "--even")
      arguments.descreening = EblFilterMode::autoDescreen;
    else if (value == "--intensive")
      arguments.descreening = EblFilterMode::autoDescreenIntense;
    else if (value == "--contrast")
      arguments.contrast = true;
    else if (value == "--masks")
      arguments.masks = true;
    else if (value == "--negative")
      arguments.negative = true;
    else if (value == "--time")
      arguments.time = true;
    else if (value == "--cmyk")
      arguments.cmyk = true;
    else if (value == "--turn")
      arguments.turn = true;
    else if (value == "--angle" && i + 1 < count)
      arguments.degrees = std::atof(values[++i]);
    else if (value == "--8")
      arguments.eightBits = true;
    else if (value == "--dcs")
      arguments.dcs = true;
    else if (value == "--lossless")
      arguments.lossless = true;
    else
      arguments.files.emplace_back(value);
  }
  return arguments;
}

void addCorrections(RunOrder& order) {
  if (!order.image.profile.isValid() && !order.image.isCameraRaw)
    order.image.profile = standardProfile(StandardProfile::sRgb);
  ColorSettings& colors = order.settings.colors;
  colors.workingProfile = standardProfilePath(StandardProfile::wideGamut);
  colors.outputProfile = standardProfilePath(StandardProfile::adobeRgb);
  colors.outputColor = OutputColor::profile;

  FrameSettings& frame = order.frame;
  for (ChannelCurveBlock& block : frame.toneBlocks) block.outputLevels = {0, 26, 58, 132, 200, 229, 255};
  auto& sectors = frame.colorLayers.layers[0].sixSectorValues;
  for (std::size_t i = 0; i < sectors.size(); i += 5) sectors[i] = 20;
  frame.filterMode = EblFilterMode::unsharpMask;
}

/// A camera file has no colours of its own that could stay, so it needs a working space; it is set upright.
void developInWorkingSpace(RunOrder& order, bool isTurned) {
  std::string& working = order.settings.colors.workingProfile;
  if (working.empty()) working = standardProfilePath(StandardProfile::sRgb);
  order.workingSpace = setupWorkingSpace(CblIcmProfile(working));
  if (isTurned) return;
  const PreviewOrientation upright = orientationFromExifCode(order.image.exifOrientation);
  order.frame.flipX = upright.flipX;
  order.frame.flipY = upright.flipY;
  order.frame.quarterTurns = upright.quarterTurns;
}

void convertAsNegative(RunOrder& order) {
  order.image.mode.negative = true;
  order.records.films[filmChoiceOf(order.frame)] = factoryFilms().front().curves;
}

RunOrder orderOf(const Arguments& arguments) {
  RunOrder order;
  order.image = openSourceImage(arguments.files[0], order.settings);
  const DeviceDescription& device = order.image.device;
  // Samples that are noted with another gamma stay as they are.
  order.settings.gammas.print = sourceGammaOf(order);

  FrameSettings& frame = order.frame;
  setDefaultFrameSettings(frame, frameSurroundingsOf(device), true);
  frame.scaleY = float(100.0 * order.image.info.yResolution / order.image.info.xResolution);
  frame.bitDepth = device.isHighBit && !arguments.eightBits ? 16 : 8;
  frame.colorMode = device.isGrey ? FrameColorMode::oneChannel : FrameColorMode::color;
  frame.quarterTurns = arguments.turn;
  frame.rotationAngle = float(degreesToRadians(arguments.degrees));
  frame.defectRemovalMode = arguments.defects;
  frame.defectSettings = defaultDefectLayers(false);
  frame.defectSettings.layers[0].defectSize = 5;
  frame.defectSettings.layers[0].detection = 45;
  if (!arguments.neutral) addCorrections(order);
  if (arguments.masks) addMaskedLayers(order);
  if (order.image.isCameraRaw) developInWorkingSpace(order, arguments.turn);
  if (arguments.negative) convertAsNegative(order);
  if (arguments.descreening) pickFilterMode(frame, *arguments.descreening);
  frame.adaptiveContrastOn = arguments.contrast;
  if (arguments.cmyk) {
    order.settings.colors.outputColor = OutputColor::cmyk;
    order.workingSpace = setupWorkingSpace(
        arguments.neutral ? order.image.profile : CblIcmProfile(order.settings.colors.workingProfile));
  }
  return order;
}

}  // namespace

int main(int count, char** values) {
  const Arguments arguments = readArguments(count, values);
  const auto type = arguments.files.size() == 2
                        ? imageTypeOfExtension(splitPath(arguments.files[1]).extension)
                        : std::nullopt;
  if (!type) {
    std::cerr << "usage: deliver_file [--neutral] [--cmyk] [--dust | --infrared] [--turn | --angle DEGREES] "
                 "[--descreen | --even | --intensive] [--contrast] [--masks] [--negative] [--time] IN OUT\n";
    return 2;
  }
  RunOrder order;
  Progress progress;
  Outcome outcome = attempt([&] { order = orderOf(arguments); });
  const FileTarget target{arguments.files[1],
                          arguments.dcs ? EblSaveType::dcs : *type,
                          {.jpeg2000 = {.lossless = arguments.lossless}},
                          {},
                          {arguments.files[1]}};
  const std::clock_t processorStart = std::clock();
  const auto start = std::chrono::steady_clock::now();
  if (outcome.isDone()) outcome = deliverToFile(order, target, progress);
  if (arguments.time) {
    std::cout << (std::chrono::steady_clock::now() - start) / std::chrono::milliseconds(1) << " ms, "
              << (std::clock() - processorStart) * 1000 / CLOCKS_PER_SEC << " ms of processor time\n";
  }
  if (!outcome.isDone()) std::cerr << outcome.reason << '\n';
  return outcome.isDone() ? 0 : 1;
}
