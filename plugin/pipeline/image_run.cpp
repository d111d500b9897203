/*
 * Builds the chain of steps from the picture file to the delivered rows. `prepareImageRun`
 * measures the film and then joins three parts: reading with tones, correcting the whole picture,
 * and finishing for the output. The parts can also be called one by one, but then they need the
 * same order and this sequence. Colours are converted at 16 bits, and the tones bring them to the
 * depth of the output. An order that can't be carried out throws `WorkFailed` while the chain is
 * built.
 */
#include "pipeline/image_run.h"

#include "pipeline/source/multi_sampling.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/band_steps.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/descreen_step.h"
#include "pipeline/steps/dust_step.h"
#include "pipeline/steps/film_step.h"
#include "pipeline/steps/filter_steps.h"
#include "pipeline/steps/frame_steps.h"
#include "pipeline/steps/output_space.h"
#include "pipeline/steps/raw_steps.h"
#include "pipeline/steps/reorient.h"
#include "platform/string_table.h"

namespace {

FrameGeometry checkedGeometry(const RunOrder& order) {
  const FrameGeometry geometry = frameGeometry(order.frame, order.image.device);
  // Comes before the check of the size, so an empty frame gets its own message.
  if (geometry.delivered.width == 0) throw WorkFailed(fillText(Text::frameIsEmpty, {order.image.path}));
  if (checkOutputSize(order.frame, order.image.device) == SizeProblem::tooLarge)
    throw WorkFailed(stringText(Text::pictureTooLarge));
  return geometry;
}

int sampleBitsOf(const FrameSettings& frame) {
  // Line art with a depth of 1 also travels as 8-bit samples, as do other depths than 16.
  return frame.bitDepth == 16 ? 16 : 8;
}

Rows readFrameArea(const RunOrder& order, const FrameGeometry& geometry, AreaQuality quality,
                   Progress& progress) {
  // Plain scaling would turn a screen into moiré.
  if (descreens(order.frame)) quality = AreaQuality::centred;
  // Stands last on purpose: for the screen, the preview quality wins even over a descreened frame.
  if (order.isForScreen) quality = AreaQuality::preview;
  return readPasses(order.frame, order.image.device, [&] {
    return readPictureArea(order.image, geometry.area, sizeToRead(order, geometry), quality, &progress);
  });
}

Rows developCameraFile(Rows rows, const RunOrder& order, const FrameGeometry& geometry) {
  // How far reading has shrunk the file's pixels: 500 columns read from 2000 give 0.25. The noise
  // reduction needs it to fit its work to the scale. It is taken before `rows` is moved away.
  const double scale = double(rows->format().width) / rectWidth(filePixelsOf(order.image, geometry.area));
  return reduceCameraNoise(developCameraColors(std::move(rows), order), order, scale);
}

Rows convertColorsAndTones(Rows rows, const RunOrder& order) {
  InputColors input(order);
  // The tones are built from the input colours, so this must happen before `input` is moved into
  // its step.
  FrameTones tones(order, input, sampleBitsOf(order.frame));
  rows = changeRowsOf<std::uint16_t>(std::move(rows),
                                     [input = std::move(input)](auto band, int) { input.convert(band); });
  if (sampleBitsOf(order.frame) == 16) {
    return changeRowsOf<std::uint16_t>(
        std::move(rows), [tones = std::move(tones)](auto band, int) { tones.apply(band, band); });
  }
  // The tones themselves go from 16 to 8 bits, so that they still work on the finer values and
  // rounding comes last.
  return convertRows<std::uint16_t, std::uint8_t>(
      std::move(rows), PixelColor::rgb,
      [tones = std::move(tones)](auto from, auto to) { tones.apply(from, to); });
}

std::shared_ptr<const FrameCorrections> correctionsOf(const RunOrder& order, const FrameGeometry& geometry) {
  // Null stands for no corrections at all; whoever receives the pointer has to check it.
  if (!isColorFrame(order.frame) || isUnprocessed(order.frame)) return nullptr;
  return std::make_shared<const FrameCorrections>(
      frameCorrections(order, maskPlacementOf(order, geometry.picture)));
}

/// L*a*b* is sharpened after its conversion, in its lightness alone.
Rows sharpenLightness(Rows rows, const RunOrder& order) {
  return rows->format().color == PixelColor::lab ? sharpen(std::move(rows), order) : std::move(rows);
}

/// The same rows under their final format. They end as soon as the user cancels.
Rows deliver(Rows rows, const RowFormat& format, Progress& progress) {
  return makeRows(format, [rows = std::move(rows), &progress](auto band, int) {
    // Asked before each band, so a cancelled run stops at the next read. The reference is why
    // `progress` must outlive the rows.
    progress.throwIfCancelled();
    rows->read(band);
  });
}

}  // namespace

Rows prepareImageRun(const RunOrder& order, Progress& progress, const ProgressPicture& picture) {
  RunOrder measured = order;
  // The measured frame goes to all three parts. If one of them got the original order, a negative
  // could be toned and finished by different values.
  measured.frame = measureFilm(order, progress);
  return finishImageRun(correctTonedRows(readTonedRows(measured, progress), measured, progress), measured,
                        progress, picture);
}

Rows readTonedRows(const RunOrder& order, Progress& progress) {
  const auto quality = order.settings.scalesSmoothly ? AreaQuality::best : AreaQuality::plain;
  return readTonedRows(order, quality, progress);
}

Rows readTonedRows(const RunOrder& delivered, AreaQuality quality, Progress& progress) {
  // Reads the area that the corrections need, which may differ from the frame's own.
  // `correctTonedRows` makes the same change to the order, so both agree on the size of the rows
  // between them.
  const RunOrder order = orderUpToRetouching(delivered);
  const FrameGeometry geometry = checkedGeometry(order);
  Rows rows = readFrameArea(order, geometry, quality, progress);
  rows = developCameraFile(std::move(rows), order, geometry);
  rows = convertColorsAndTones(std::move(rows), order);
  return reduceToGrey(std::move(rows), order);
}

Rows correctTonedRows(Rows rows, const RunOrder& order, Progress& progress) {
  // Taken from the order as it came, because the rows have to end at the frame's own size after
  // the corrections on the other area.
  const Rect pixels = checkedGeometry(order).pixels;
  const RunOrder whole = orderUpToRetouching(order);
  rows = correctWholePicture(std::move(rows), whole, checkedGeometry(whole), progress);
  return resampleRows(std::move(rows), {rectWidth(pixels), rectHeight(pixels)}, true, true);
}

Rows finishImageRun(Rows rows, const RunOrder& order, Progress& progress, const ProgressPicture& picture) {
  const FrameGeometry geometry = checkedGeometry(order);
  // Described before the steps are joined; the arriving picture needs its gamma and the last step
  // its format.
  const Delivery delivery = describeDelivery(order);
  rows = correctAndSharpen(std::move(rows), order, geometry, correctionsOf(order, geometry));
  // Shown before the conversion to the output, so the picture on the screen doesn't depend on the
  // output profile.
  rows = showArrivingRows(std::move(rows), order, delivery.gamma, picture);
  rows = convertToOutputSpace(std::move(rows), order);
  // Has to follow the conversion, as there is no lightness channel before it.
  rows = sharpenLightness(std::move(rows), order);
  rows = reorient(std::move(rows), order, geometry, progress);
  return deliver(std::move(rows), delivery.format, progress);
}

Delivery describeDelivery(const RunOrder& order) {
  const FrameSettings& frame = order.frame;
  const PixelSize size = checkedGeometry(order).delivered;
  const double resolution = frame.resolution;
  // An unprocessed frame from a file with gamma 1 is delivered with gamma 1, unless the settings
  // let gammas change such frames too. Then it gets the active one.
  const bool keepsGamma = isUnprocessed(frame) && !order.settings.gammas.changesUnprocessed;
  return {{size.width, size.height, outputColorOf(order), sampleBitsOf(frame), resolution, resolution},
          outputProfileOf(order),
          keepsGamma ? sourceGammaOf(order) : activeGammaOf(order)};
}

std::vector<std::byte> profileToEmbed(const RunOrder& order) {
  if (!order.settings.colors.embedsProfile) return {};
  return outputProfileOf(order).readWholeProfile();
}
