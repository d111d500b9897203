/*
 * Works out from a run's order which gammas, profiles, film data and curves its colours need, and
 * applies them to rows of samples. `InputColors` settles whether one channel is spread over the
 * others, a calibration or profile transform runs, or the samples stay; `FrameTones` then builds
 * its tables from the settings kept there, so it needs the `InputColors` first. The kind of frame
 * (unprocessed, line art, colour or grey) steers most choices. Films and masks are looked up in
 * the order's records, and one that isn't found is passed on as a null pointer.
 */
#include "pipeline/steps/color_steps.h"

#include <algorithm>
#include <limits>

#include "cameraraw/camera_curves.h"
#include "film/film_catalogue.h"
#include "imaging/parallel_rows.h"
#include "pipeline/steps/output_space.h"
#include "platform/error_log.h"
#include "platform/outcome.h"
#include "platform/string_table.h"
#include "settings/frames/frame_defaults.h"
#include "tonal/lookup_table.h"

namespace {

constexpr int levels = 65536, green = 1;

// Works in place: the chosen plane is left as it is and overwrites the other planes of its row, so
// rows don't depend on one another.
void spreadChannel(ImageView<std::uint16_t> rows, int channel) {
  parallelRows(rows.rows, [&](int y) {
    for (int other = 0; other < rows.channels; ++other)
      if (other != channel) std::ranges::copy(rows.plane(y, channel), rows.plane(y, other).begin());
  });
}

// Accepts one curve for all colours or three in a row, each with an entry for every sample value.
// With 8 bits that is 256 or 768 entries, and colour 2 of the latter takes 512 to 767. With
// another length it returns false and leaves the table untouched.
bool fillFromTransferFunction(const std::vector<std::uint16_t>& curves, int bits,
                              std::span<std::uint16_t> table, int color) {
  const std::size_t length = std::size_t(1) << bits;
  if (curves.size() != length && curves.size() != 3 * length) return false;
  const auto curve =
      std::span(curves).subspan(curves.size() == length ? 0 : std::size_t(color) * length, length);
  std::ranges::copy(resampleTable16(curve, levels, int(table.size()), levels), table.begin());
  return true;
}

// A profile whose kind can't be read passes here; if it is unusable, building the transform in
// `transformOf` is what reports it.
void checkProfileFits(const SourceImage& image) {
  const auto kind = readProfileKind(image.profile);
  if (!kind || fitsPicture(*kind, image)) return;
  throw WorkFailed(fillText(Text::profileIsNotRgb, {image.profile.getDescription(), image.path}));
}

// Nothing is returned when either profile is invalid or both hold the same bytes, so that equal
// colour spaces cost no conversion and no rounding. Two profiles that both read as empty don't
// count as equal. A transform that can't be built ends the run with a message naming the picture,
// and the library's own words go to the log.
std::optional<ColorTransform> transformOf(const RunOrder& order, const CblIcmProfile& source,
                                          const CblIcmProfile& target) {
  if (!source.isValid() || !target.isValid()) return std::nullopt;
  if (const auto bytes = source.readWholeProfile(); !bytes.empty() && bytes == target.readWholeProfile())
    return std::nullopt;
  try {
    return ColorTransform(source, target, order.settings.colors.intent);
  } catch (const DataError& error) {
    writeErrorLog(error.what());
    throw WorkFailed(
        fillText(Text::unusableInputProfile, {order.image.path, describeMissingTransform(source, target)}));
  }
}

std::optional<ColorTransform> inputTransform(const RunOrder& order) {
  const CblIcmProfile working(order.settings.colors.workingProfile);
  if (working.isValid()) checkProfileFits(order.image);
  return transformOf(order, order.image.profile, working);
}

/// The frame as the tables see it: always with three channels.
FrameSettings frameForTables(FrameSettings frame, int sampleBits) {
  // The order matters: these tests look at the frame's own colour mode, which is overwritten
  // below. A grey frame gets its first curve block in every channel, so the three tables come out
  // alike and the later grey reduction sees the tones the user set.
  if (isUnprocessed(frame) || isLineArt(frame)) frame = withoutTones(frame);
  if (!isColorFrame(frame)) std::ranges::fill(frame.toneBlocks, ChannelCurveBlock(frame.toneBlocks[0]));
  if (!isColorFrame(frame)) frame.imageWhiteBalance = 0;
  frame.colorMode = FrameColorMode::color;
  frame.bitDepth = std::uint8_t(sampleBits);
  return frame;
}

// With equal gammas the tables leave the gamma as it is; only the user's setting for unprocessed
// pictures makes them differ.
ColorConversionSettings unprocessedSettings(const RunOrder& order) {
  ColorConversionSettings settings;
  settings.sourceGamma = settings.activeGamma = sourceGammaOf(order);
  if (order.settings.gammas.changesUnprocessed) settings.activeGamma = activeGammaOf(order);
  settings.limitGammaSlope = order.settings.gammas.limitsSlope;
  return settings;
}

// An empty mix leaves the samples alone. Only a negative that is to be turned into a positive gets
// one.
LayerMix layerMixOf(const RunOrder& order) {
  if (!order.image.mode.negative || order.image.mode.plainNegative || isUnprocessed(order.frame)) return {};
  return {order.frame, sourceGammaOf(order)};
}

// Takes the order by value because the conditions read the frame from inside it, and the caller's
// order must stay as it is.
ToneConditions toneConditionsWith(RunOrder order, const FrameSettings& frame) {
  order.frame = frame;
  return toneConditionsOf(order);
}

}  // namespace

// The setting counts from 1 and channels from 0, so 2 gives channel 1, green. Any value outside 1
// to 3 means that no single channel is chosen.
std::optional<int> chosenGreyChannel(const RunOrder& order) {
  const int filter = order.settings.picture.greyFilter;
  return filter >= 1 && filter <= 3 ? std::optional(filter - 1) : std::nullopt;
}

FilmConversion filmConversionOf(const RunOrder& order) {
  const auto film = order.records.films.find(filmChoiceOf(order.frame));
  return {film != order.records.films.end() ? &film->second : nullptr, sourceGammaOf(order),
          activeGammaOf(order)};
}

Negative negativeOf(const RunOrder& order, const PreviewPictures& pictures) {
  const RunSettings& settings = order.settings;
  return {pictures,
          {settings.picture.filmTolerance, settings.automatic.marginPercent, settings.picture.greyFilter},
          filmConversionOf(order),
          order.image.device.isHighBit};
}

ToneConditions toneConditionsOf(const RunOrder& order) {
  const SourceImage& image = order.image;
  ToneConditions conditions;
  // The samples already carry the source gamma, so the tables add just the quotient: 1.0 in the
  // file and 2.2 wanted gives 2.2, and equal gammas give 1.
  conditions.gamma =
      ToneGamma(activeGammaOf(order) / sourceGammaOf(order), order.settings.gammas.limitsSlope);
  conditions.highBitSource = image.device.isHighBit;
  conditions.negative = image.mode.negative;
  conditions.invertNegative = !image.mode.plainNegative;
  conditions.shortShoulder = image.device.shortShoulder;
  conditions.cameraRawDevelopment = image.isCameraRaw;
  // A film's curve has the contrast of a print already, and a profile says what the tones are.
  if (!conditions.negative && !image.profile.isValid())
    conditions.applyCameraGammaAdjust = applyCameraGammaAdjust;
  conditions.applyCameraToneCurve = applyCameraToneCurve;
  if (conditions.negative) addFilmConversion(conditions, order.frame, filmConversionOf(order));
  if (!image.transferFunction.empty()) {
    // The curve is copied into the bound function, which therefore doesn't depend on the image.
    // The table and the colour follow as arguments at each call.
    conditions.transferTable =
        std::bind_front(fillFromTransferFunction, image.transferFunction, image.info.bitsPerSample);
  }
  return conditions;
}

// Fills `settings_` in every case, since `FrameTones` reads the gammas from it, but makes
// `conversion_` only where colours really change. An unprocessed frame returns before the flags
// for negatives and grey files are set, so they stay false for it.
InputColors::InputColors(const RunOrder& order) : kind_(kindOf(order.frame)) {
  if (isUnprocessed(order.frame)) {
    settings_ = unprocessedSettings(order);
    // What windows show has the colours that the file's profile gives to its samples.
    if (order.keepsWorkingSpace)
      settings_.transform = transformOf(order, outputProfileOf(order), correctedProfileOf(order));
    if (settings_.transform) conversion_.emplace(settings_);
    return;
  }
  settings_.sourceGamma = sourceGammaOf(order);
  settings_.activeGamma = activeGammaOf(order);
  settings_.limitGammaSlope = order.settings.gammas.limitsSlope;
  settings_.tone = toneConditionsOf(order);

  isNegative_ = order.image.mode.negative;
  isMonochrome_ = isNegative_ && isMonochromeFilm(order.frame);
  // A negative's colours come from its film data and line art has none to keep, so neither asks
  // for a profile and an unsuitable one can't stop them.
  if (isNegative_ || kind_ == Kind::lineArt) return;
  settings_.calibration = order.records.calibration;
  // A calibration takes the place of the profile, which is then not even checked.
  if (!settings_.calibration) settings_.transform = inputTransform(order);
  if (settings_.calibration || settings_.transform) conversion_.emplace(settings_);
  isGreyFile_ = order.image.device.isGrey;
}

InputColors::Kind InputColors::kindOf(const FrameSettings& frame) {
  if (isUnprocessed(frame)) return isColorFrame(frame) ? Kind::unprocessed : Kind::unprocessedGrey;
  return isLineArt(frame) ? Kind::lineArt : Kind::processed;
}

// `isNegative_` is false for unprocessed frames, so the film is compared only where it decided
// something. A change from a colour film to a monochrome one needs a new object.
bool InputColors::serves(const FrameSettings& frame) const {
  return kindOf(frame) == kind_ && isMonochrome_ == (isNegative_ && isMonochromeFilm(frame));
}

void InputColors::convert(ImageView<std::uint16_t> rows) const {
  // Has to come before the test of `conversion_`, which a monochrome negative doesn't have.
  if (isMonochrome_) return spreadChannel(rows, monochromeColor);
  if (!conversion_) return;
  conversion_->convertColorRows16(rows);
  // A scanner's profile finds a tint in equal samples, but a grey file has no colours.
  if (isGreyFile_) spreadChannel(rows, green);
}

// `mix_` must stay declared before `tables_`, because members are built in that order and the
// tables are made from the ranges that the mix returns.
FrameTones::FrameTones(const RunOrder& order, const InputColors& input, int sampleBits)
    : mix_(layerMixOf(order)), tables_(frameForTables(mix_.withMixedRanges(order.frame), sampleBits), [&] {
        ColorConversionSettings settings = input.settings_;
        // `input` may have been built for an earlier state of the frame, so the tone conditions
        // are made anew from the present one. The gammas and the transform don't depend on the
        // corrections and are taken over.
        if (!isUnprocessed(order.frame))
          settings.tone = toneConditionsWith(order, mix_.withMixedRanges(order.frame));
        return settings;
      }()) {}

FrameSettings withoutTones(FrameSettings frame) {
  FrameSettings plain;
  setDefaultFrameSettings(plain, {}, true);
  frame.toneBlocks = plain.toneBlocks;
  frame.toneAdjust = {};
  frame.imageExposure = 0;
  frame.imageWhiteBalance = 0;
  return frame;
}

// Outside line art there is no threshold, and the weighted conversion is used unless a channel was
// chosen. Line art always takes one channel, green by default.
GreyReduction::GreyReduction(const RunOrder& order)
    : conversion_(order.records.greyConversion), channel_(chosenGreyChannel(order)) {
  if (!isLineArt(order.frame)) return;
  inverts_ = order.frame.invert != 0;
  const int brightness = order.frame.toneBlocks[0].brightness;
  // More brightness gives more white either way: 20 lowers the limit to 108, from which samples
  // turn white, or raises it to 148 for an inverted frame, where the samples below it do.
  threshold_ = std::clamp(inverts_ ? 128 + brightness : 128 - brightness, 0, 255);
  channel_ = channel_.value_or(green);
}

template <class Sample>
void GreyReduction::apply(SourceView<Sample> rgb, ImageView<Sample> grey) const {
  if (!channel_) return conversion_.convertToGrey<Sample>(rgb, grey);
  constexpr int white = std::numeric_limits<Sample>::max();
  // Brings the limit from 256 levels to those of the sample: 108 stays 108 with 8 bits and becomes
  // 27648 with 16. The largest product, 255 * 65536, still fits an int.
  const int lightest = threshold_.value_or(0) * (white + 1) / 256;
  parallelRows(rgb.rows, [&](int y) {
    std::ranges::transform(rgb.plane(y, *channel_), grey.row(y).begin(), [&](Sample sample) {
      return threshold_ ? Sample((sample >= lightest) != inverts_ ? white : 0) : sample;
    });
  });
}

// The template's body is visible in this file alone, so another sample type needs its own line
// here.
template void GreyReduction::apply(SourceView<std::uint8_t>, ImageView<std::uint8_t>) const;
template void GreyReduction::apply(SourceView<std::uint16_t>, ImageView<std::uint16_t>) const;

MaskPlacement maskPlacementOf(const RunOrder& order, const Rect& picture,
                              const OrientationEntry& orientation) {
  // The soft edge is a share of the whole frame's width, so it is the same at every size and in a detail.
  const int pictureWidth = orientation.turn ? rectHeight(picture) : rectWidth(picture);
  // With a frame half as wide as the device's area and a picture 2000 pixels wide, the feather is
  // worked out for 1000 pixels. The clamp keeps a frame that reaches past the area from widening
  // it.
  const double share = std::clamp(order.frame.rotationBox.width / order.image.device.width, 0.0, 1.0);
  return {picture, orientation,
          maskFeather(int(share * pictureWidth), order.settings.picture.softMaskWidth, 1)};
}

FrameCorrections frameCorrections(const RunOrder& order, const MaskPlacement& placement) {
  return frameCorrections(order, [&](const std::string& name) {
    const auto found = order.records.masks.find(name);
    return found == order.records.masks.end() ? nullptr : placeMask(found->second, placement);
  });
}

FrameCorrections frameCorrections(const RunOrder& order, const MaskSource& masks) {
  return {order.frame, masks, order.image.device.correctsNegatives && order.image.mode.negative};
}
