#include "pipeline/preview/frame_automatic.h"

#include <algorithm>
#include <cmath>

#include "autodetect/finder/found_frames.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "pipeline/preview/frame_look.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/film_step.h"
#include "pipeline/steps/raw_steps.h"
#include "settings/frames/found_values.h"

namespace {

using Samples = Image<std::uint16_t>;

constexpr int hiddenPreviewSide = 600;
constexpr int fullScale = 65535;

/// The uncorrected picture of just the frame, from samples that fill the preview's area at any size.
PreviewPictures uncorrectedFrame(const RunOrder& order, const Samples& samples, PreviewGeometry geometry) {
  geometry.area = {0, 0, samples.width(), samples.rows()};
  const FramePlace place(order.frame, geometry);
  if (place.isEmpty()) return {};
  const auto part = std::make_shared<Samples>(rectHeight(place.rect), rectWidth(place.rect), 3);
  for (int y = 0; y < part->rows(); ++y) {
    for (int channel = 0; channel < 3; ++channel) {
      const auto row = samples.view().plane(place.rect.top + y, channel);
      std::ranges::copy(row.subspan(place.rect.left, part->width()), part->view().plane(y, channel).begin());
    }
  }
  const RunOrder plain = uncorrectedOrder(order);
  const auto bitmap = std::make_shared<Bitmap>(part->width(), part->rows(), 32);
  if (bitmap->isEmpty()) return {};
  BandRoom room;
  Progress progress;
  FrameLook(plain, std::make_shared<const InputPicture>(plain, part))
      .paint(FramePlace(bitmap->bounds()), *bitmap, room, progress);

  PreviewPictures pictures;
  pictures.geometry.area = bitmap->bounds();
  pictures.geometry.shown = previewRectToImageRect(place.rect, geometry, Oriented::no);
  pictures.uncorrected = bitmap;
  return pictures;
}

DoubleRect areaOfFrame(const RunOrder& order) {
  return intersectRectDouble(order.frame.scanRect(),
                             {0, 0, order.image.device.width, order.image.device.height});
}

void moveOntoLargestPicture(RunOrder& order, const PreviewPictures& pictures) {
  const std::optional<Quad> largest = findLargestPicture(searchedPreviewOf(order, pictures));
  if (largest &&
      placeFrameOnQuad(order.frame, *largest, {pictures.geometry, order.settings.automatic.foundFrameInset}))
    noteFound(order.frame, FrameValue::place);
}

/// What the picture's profile or calibration does to a middle grey, as an exponent for its samples.
double gammaOfProfile(const RunOrder& order) {
  Samples grey(1, 1, 3);
  for (int channel = 0; channel < 3; ++channel) grey.view().plane(0, channel)[0] = fullScale / 2;
  InputColors(uncorrectedOrder(order)).convert(grey.view());
  const int level = std::clamp<int>(grey.view().plane(0, 1)[0], fullScale / 8, fullScale * 7 / 8);
  return std::log(double(level) / fullScale) / std::log(0.5);
}

std::shared_ptr<const Samples> withGamma(Samples samples, double exponent) {
  std::vector<std::uint16_t> table(fullScale + 1);
  for (std::size_t level = 0; level < table.size(); ++level)
    table[level] = std::uint16_t(std::lround(std::pow(double(level) / fullScale, exponent) * fullScale));
  for (int y = 0; y < samples.rows(); ++y)
    for (std::uint16_t& sample : samples.view().row(y)) sample = table[sample];
  return std::make_shared<const Samples>(std::move(samples));
}

PreviewPictures loadHiddenPreview(const RunOrder& order, Progress& progress) {
  const DoubleRect area = areaOfFrame(order);
  if (area.width <= 0) return {};
  // As zoomed in, so that no large preview is read with it.
  return loadPreview(order, fitPreview(area, true, {}, hiddenPreviewSide, hiddenPreviewSide), {}, progress);
}

PreviewPictures developed(PreviewPictures pictures, const RunOrder& order) {
  if (pictures.source && isDeveloped(order)) {
    const Rows rows = developCameraColors(rowsOfImage(pictures.source->view(), PixelColor::rgb), order);
    pictures.source = std::make_shared<const Samples>(readAllRows<std::uint16_t>(*rows));
  }
  return pictures;
}

}  // namespace

PreviewPictures renderHiddenPreview(const RunOrder& order, Progress& progress) {
  return PreviewRenderer()
      .render(loadHiddenPreview(order, progress), order, {order.frame}, {}, progress)
      .pictures;
}

GreyValue16 greyValueOf(const RunOrder& order) {
  if (const auto channel = chosenGreyChannel(order))
    return [index = *channel](int red, int green, int blue) { return std::array{red, green, blue}[index]; };
  return [conversion = GreyConversion(order.records.greyConversion)](int red, int green, int blue) {
    return int(conversion.greyValueOfRgb<std::uint16_t>(red, green, blue));
  };
}

FrameSettings applyImageAutomatic(RunOrder order, const PreviewPictures& pictures,
                                  const UserMotifs& userMotifs, const AutomaticCall& call) {
  if (!pictures.source) return order.frame;
  order.frame = measureFilm(order, pictures);
  const bool takesLarge = order.settings.automatic.measuresLargePreview && pictures.largeSource;
  const bool isShownAsItIs = pictures.uncorrected && !order.image.mode.negative && isColorFrame(order.frame);
  const PreviewPictures measured =
      isShownAsItIs && !takesLarge
          ? pictures
          : uncorrectedFrame(order, takesLarge ? *pictures.largeSource : *pictures.source, pictures.geometry);
  const bool isDone =
      runImageAutomatic(order.frame, measured,
                        {order.settings.automatic, pictureFactsOf(order.image, order.settings.gammas),
                         userMotifs, greyValueOf(order), call});
  // What the user has asked for once wouldn't be found again.
  if (isDone && call == AutomaticCall()) noteTonesFoundFor(order.frame, order.image.mode.negative);
  return order.frame;
}

SearchedPreview searchedPreviewOf(RunOrder order, const PreviewPictures& pictures) {
  SearchedPreview searched{pictures, order.image.info, order.image.mode};
  const bool isConverted =
      !order.image.isCameraRaw && (order.records.calibration || order.image.profile.isValid());
  if (!pictures.source || (pictures.uncorrected && !order.image.mode.negative && !isConverted))
    return searched;
  // The conversion of a negative cuts off its base, and a scanner's profile the lights of its lid and of
  // prints on it. With these go the faint edges.
  order.image.mode.negative = false;
  order.frame.colorMode = FrameColorMode::color;
  order.frame.setUprightRect(pictures.geometry.shown);
  std::shared_ptr<const Samples> samples = pictures.source;
  if (isConverted) {
    // The same frames are found in every working space.
    order.settings.colors.workingProfile = standardProfilePath(StandardProfile::adobeRgb);
    samples = withGamma(*samples, gammaOfProfile(order));
    order.image.profile = {};
    order.records.calibration = nullptr;
  }
  searched.pictures.uncorrected = uncorrectedFrame(order, *samples, pictures.geometry).uncorrected;
  return searched;
}

FrameSettings detectFramesAutomatically(RunOrder order, AutomaticSteps steps, const UserMotifs& userMotifs,
                                        Progress& progress) {
  const bool hasTones = !isLineArt(order.frame) && !isUnprocessed(order.frame);
  steps.imageAutomatic &= hasTones;
  if (!steps.hasAny()) return order.frame;

  const PreviewPictures pictures = developed(loadHiddenPreview(order, progress), order);
  if (!pictures.source) return order.frame;
  if (steps.findFrame) {
    const bool wereFound = hasTones && areTonesFoundFor(order.frame, order.image.mode.negative);
    const DoubleRect before = order.frame.frameRect;
    moveOntoLargestPicture(order, pictures);
    steps.imageAutomatic |= wereFound && order.frame.frameRect != before;
  }
  order.frame = measureFilm(order, pictures);
  return steps.imageAutomatic ? applyImageAutomatic(order, pictures, userMotifs) : order.frame;
}
