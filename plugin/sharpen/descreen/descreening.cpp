#include "sharpen/descreen/descreening.h"

#include <cmath>

#include "platform/string_table.h"
#include "settings/frames/output_size.h"
#include "sharpen/box_line_filter.h"
#include "sharpen/descreen/adaptive_descreen.h"
#include "sharpen/descreen/descreen_kernel.h"
#include "sharpen/descreen/mirrored_band.h"
#include "sharpen/descreen/screen_detector.h"
#include "sharpen/filter_settings.h"

namespace {

constexpr int largestFilter = 65;
/// Here the coarsest screen, of 60 lines, has the longest period that is found and that the largest filter
/// takes out. What is finer than the screen doesn't outlast descreening anyway.
constexpr int finestResolution = 1200;

struct Screen {
  double linesPerInch;
  double strength = 1;  ///< divides the cutoff

  double period(int resolution) const { return resolution / linesPerInch; }
  double cutoff(int resolution) const { return std::min(linesPerInch / resolution / 1.25, 0.8) / strength; }
};

/// A screen in one ink is harsher than several on top of each other, and 16 bits show more of what is left.
Screen detectedScreen(std::optional<double> found, const RowFormat& format) {
  const double forGrey = found && format.channels() == 1 ? 1.4 : 1;
  return {found.value_or(usualScreenFrequency), forGrey * (format.sampleBits == 16 ? 1.1 : 1)};
}

CblBoxLineFilter evenFilter(Screen screen, const DescreenSettings& settings) {
  // Nothing may stay that the output is too coarse for.
  if (screen.linesPerInch * 1.2 > settings.outputResolution) screen = {settings.outputResolution / 1.2};
  // A kernel of less than three periods lets the screen through.
  const double needed = (settings.isIntensive ? 4 : 3) * screen.period(settings.resolution);
  const int size = std::max(settings.filterSize, int(std::min<double>(needed, largestFilter))) | 1;
  return {circularKernel(windowedSincKernel(screen.cutoff(settings.resolution), size)), size};
}

Rows descreenEvenly(std::shared_ptr<const ScratchPicture> picture, const Screen& screen,
                    const DescreenSettings& settings) {
  const RowFormat format = picture->format();
  return makeRows(
      format,
      [picture = std::move(picture), filter = evenFilter(screen, settings),
       buffers =
           std::tuple<MirroredBandBuffer<std::uint8_t>, MirroredBandBuffer<std::uint16_t>>()]<class Sample>(
          ImageView<Sample> band, int firstRow) mutable {
        filter.filterBand<Sample>(std::get<MirroredBandBuffer<Sample>>(buffers).read(
                                      *picture, firstRow, band.rows, filter.radius()),
                                  band);
      });
}

}  // namespace

bool descreensWholePicture(const FrameSettings& frame) {
  return isAutoDescreening(frame.filterMode) ||
         (isManualDescreening(frame.filterMode) && frame.inScanFilter != 0);
}

DescreenSettings::DescreenSettings(const FrameSettings& frame, const DeviceDescription& device)
    : detects(isAutoDescreening(frame.filterMode)),
      linesPerInch(std::max<int>(frame.inputScreen, 1)),
      isIntensive(frame.descreenFlag == 0),
      keepsEdges(frame.descreenKeepEdges != 0),
      keepsText(frame.descreenKeepText != 0),
      sensitivity(frame.descreenSensitivity),
      adaptation(frame.descreenAdaptation) {
  const FrameGeometry geometry = frameGeometry(frame, device);
  outputResolution = std::max(geometry.xScale, 1.0);
  // Enlarging a file further brings no detail, only work: one of 72 ppi would get 70 times its pixels.
  const int highest = std::min(2 * device.pictureResolution, finestResolution);
  FrameSettings scan = frame;
  scan.scaleX = 100;
  scan.resolution = toShort(std::lround(std::min<double>(outputResolution, highest)));
  chooseDescreenScanResolution(scan, device.resolutions, false);
  resolution = std::min<int>(scan.resolution, highest);
  filterSize = scan.descreenValueB;
  // Only the search for edges needs more pixels than the file has; an even filter shrinks with them.
  if (keepsEdges || resolution <= device.pictureResolution) return;
  filterSize = filterSize * device.pictureResolution / resolution | 1;
  resolution = device.pictureResolution;
}

Rows descreenPicture(Rows rows, const DescreenSettings& settings, const std::string& scratchFolder,
                     Progress& progress) {
  const ProgressLevel level(progress, {.message = stringText(Text::descreening)});
  const RowFormat format = rows->format();
  std::shared_ptr<const ScratchPicture> picture;
  Screen screen{settings.linesPerInch};
  if (settings.detects) {
    ScreenDetector detector(format);
    picture = keepWholePicture(*detector.surveyTiles(std::move(rows)), scratchFolder, progress);
    screen = detectedScreen(detector.detect(*picture, settings.resolution), format);
  } else {
    picture = keepWholePicture(*std::exchange(rows, {}), scratchFolder, progress);
  }
  if (!settings.keepsEdges) return descreenEvenly(std::move(picture), screen, settings);

  if (settings.resolution > 2 * settings.outputResolution) screen.strength *= 1.2;
  return descreenAdaptively(std::move(picture),
                            {screen.cutoff(settings.resolution), screen.period(settings.resolution),
                             settings.adaptation, settings.sensitivity, settings.keepsText},
                            progress);
}
