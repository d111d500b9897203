/*
 * Turns the sensor's samples of a camera raw picture into colours of the working space, reduces
 * their noise and finds their white balance. The development applies one matrix to each pixel,
 * while the noise filter needs neighbours and works through `NoiseBlocks`, which keeps rows
 * between calls. The balance functions read a coarse sample of the picture or of a chosen place
 * and return new settings; they leave the image as it is. Frames that aren't developed pass
 * through the row steps untouched.
 */
#include "pipeline/steps/raw_steps.h"

#include <algorithm>
#include <cmath>

#include "cameraraw/quick_development.h"
#include "colormanagement/lab/lab_converter.h"
#include "colormanagement/profiles/profile_writer.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/band_steps.h"
#include "sharpen/noise_filter.h"

namespace {

using CameraSamples = Image<std::uint16_t>;

CblCameraModel modelOf(const SourceImage& image) {
  return {image.raw.camera, image.raw.development};
}

LabConversion labConversionOf(const WorkingSpace& space) {
  // A space for which no matrix can be computed is treated as sRGB.
  const Matrix3 toXyz = computeWorkingMatrix(space).value_or(*computeWorkingMatrix(sRgbSpace()));
  // The matrix lies row by row, so column 1 consists of its elements 1, 4 and 7.
  const auto column = [&](std::size_t i) { return Vector3{toXyz[i], toXyz[3 + i], toXyz[6 + i]}; };
  const CblLabConverter converter({column(0), column(1), column(2)}, 65535, 1);
  return {[converter](ImageView<float> rows) { converter.rgbToLab(rows); },
          [converter](ImageView<float> rows) { converter.labToRgb(rows); }};
}

/// Filters the rows of a source in blocks that are much higher than the margin which they share.
class NoiseBlocks {
 public:
  NoiseBlocks(Rows source, const NoiseFilterSettings& settings, LabConversion lab)
      : source_(std::move(source)),
        settings_(settings),
        lab_(std::move(lab)),
        margin_(int(std::ceil(reach * settings.scale))),
        taken_(blockRows + 2 * margin_, source_->format().width, 3),
        finished_(blockRows, source_->format().width, 3) {}

  // Rows must be asked for from top to bottom without gaps: a block is filtered only when its
  // first row comes up, and `finished_` holds just one block.
  void read(ImageView<std::uint16_t> band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) {
      const int inBlock = (firstRow + y) % blockRows;
      if (inBlock == 0) filterBlock(firstRow + y);
      std::ranges::copy(finished_.view().row(inBlock), band.row(y).begin());
    }
  }

 private:
  // At a scale of 1 the margin is 14 rows, and `taken_` has room for 128 + 2 * 14 = 156.
  static constexpr int blockRows = 128, reach = 14;

  void filterBlock(int first) {
    const int height = source_->format().height;
    const int top = std::max(first - margin_, 0), end = std::min(first + blockRows + margin_, height);
    // The rows that the previous block has already read. With a margin of 14 and a height of 260,
    // the first block reads rows 0 to 141. The second spans 114 to 259, keeps 28 and reads 118.
    // The third, from 242 on, keeps all of its 18 rows and reads nothing.
    const int kept = source_->nextRow() - top;
    const auto block = taken_.view().band(0, end - top);
    // Moves the kept rows to the start of the buffer. Each comes from further down, so going
    // through them in rising order overwrites none that is still needed. When `top` is still 0,
    // they lie in place already.
    for (int y = 0; y < kept && top > takenTop_; ++y)
      std::ranges::copy(taken_.view().row(top - takenTop_ + y), block.row(y).begin());
    takenTop_ = top;
    if (kept < block.rows) source_->read(block.band(kept, block.rows - kept));
    filterBlockTwoStage16(block, first - top, finished_.view().band(0, std::min(blockRows, height - first)),
                          SampleLayout::linePlanar, settings_, lab_);
  }

  // Must stay declared before the margin and the buffers: members are built in this order, and the
  // buffers take their sizes from the source and `margin_`.
  Rows source_;
  NoiseFilterSettings settings_;
  LabConversion lab_;
  int margin_, takenTop_ = 0;
  CameraSamples taken_, finished_;
};

/// The samples are at most `longestSide` pixels long; they are picked rather than averaged, so clipped ones
/// stay so.
CameraSamples readCameraSamples(const SourceImage& image, const DoubleRect& area, int longestSide) {
  const Rect pixels = filePixelsOf(image, area);
  // Rounded up, so that the longest side stays within the limit: 800 pixels give a step of 1,
  // while 801 give 2 and so 400 samples.
  const int step = (std::max(rectWidth(pixels), rectHeight(pixels)) - 1) / longestSide + 1;
  const PixelSize size{std::max(rectWidth(pixels) / step, 1), std::max(rectHeight(pixels) / step, 1)};
  return readAllRows<std::uint16_t>(*readPictureArea(image, area, size, AreaQuality::plain));
}

std::optional<RawDevelopmentSettings> withGains(const SourceImage& image, std::optional<BalanceGains> gains,
                                                BalanceKind kind) {
  if (!gains) return std::nullopt;
  CblCameraModel model = modelOf(image);
  model.setGains(*gains, kind);
  return model.settings();
}

constexpr int measuredSide = 800;

CameraSamples readWholePicture(const SourceImage& image) {
  return readCameraSamples(image, {0, 0, image.device.width, image.device.height}, measuredSide);
}

}  // namespace

bool isDeveloped(const RunOrder& order) {
  return order.image.isCameraRaw && !isUnprocessed(order.frame);
}

CameraColors cameraColorsOf(const RunOrder& order) {
  // A copy, because the flag is changed for this calculation only.
  SourceImage image = order.image;
  // What leads from the sensor to the working space is the profile then.
  if (!image.mode.negative && describesSensor(image.profile)) image.raw.camera.hasValidCameraProfile = false;
  return modelOf(image).getDevelopmentMatrix(order.workingSpace);
}

Rows developCameraColors(Rows rows, const RunOrder& order) {
  if (!isDeveloped(order)) return rows;
  return changeRowsOf<std::uint16_t>(std::move(rows), [colors = cameraColorsOf(order)](auto band, int) {
    applyCameraMatrixRows16(colors, band, band);
  });
}

bool reducesCameraNoise(const RunOrder& order) {
  const FrameSettings& frame = order.frame;
  return isDeveloped(order) && (frame.rawColorNoiseReduction != 0 || frame.rawLuminanceSmoothing != 0);
}

Rows reduceCameraNoise(Rows rows, const RunOrder& order, double scale) {
  if (!reducesCameraNoise(order)) return rows;
  const RowFormat format = rows->format();
  const NoiseFilterSettings settings{.chromaAmount = order.frame.rawColorNoiseReduction,
                                     .lightnessAmount = order.frame.rawLuminanceSmoothing,
                                     .scale = scale,
                                     .noiseFactor = modelOf(order.image).cameraNoiseFactor()};
  // The function is mutable because the blocks carry their buffers and position from one band to
  // the next.
  return makeRowsOf<std::uint16_t>(
      format, [blocks = NoiseBlocks(std::move(rows), settings, labConversionOf(order.workingSpace))](
                  ImageView<std::uint16_t> band, int firstRow) mutable { blocks.read(band, firstRow); });
}

std::optional<RawDevelopmentSettings> remeasureRawDevelopment(const SourceImage& image) {
  // When no balance can be estimated, `withGains` passes the empty result on and no settings are
  // made.
  return withGains(image, estimateBalance(readWholePicture(image).view(), image.raw.camera.whiteLevel),
                   BalanceKind::measured);
}

std::optional<RawDevelopmentSettings> pickRawGrey(const SourceImage& image, const DoubleRect& area) {
  const CameraSamples place = readCameraSamples(image, area, measuredSide);
  return withGains(image, balanceOfGrey(place.view(), image.raw.camera.whiteLevel), BalanceKind::byHand);
}

RawDevelopmentSettings firstRawDevelopment(const SourceImage& image) {
  const RawCameraRecord& camera = image.raw.camera;
  // A balance recorded by the camera saves reading the picture.
  return camera.hasAsShot ? CblCameraModel(camera).settings()
                          : firstDevelopment(camera, readWholePicture(image).view());
}
