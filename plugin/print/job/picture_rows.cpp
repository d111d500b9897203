#include "print/job/picture_rows.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/profiles/standard_profiles.h"
#include "document/picture_document.h"
#include "pipeline/image_run.h"
#include "pipeline/steps/band_steps.h"
#include "settings/frames/frame_defaults.h"

namespace {

/// Beyond these limits more pixels show nothing more, and only a crop of a few pixels gets there.
constexpr double greatestEnlargement = 64, longestScaledSide = 32000;

/// The pixels of a picture under a part of it, and the size that they are to get.
struct PixelCut {
  PixelCut(PixelSize whole, const DoubleRect& wanted, double width, double height) {
    constexpr double noise = 1e-6;
    const auto first = [](double share, int all) { return std::clamp(int(share * all + noise), 0, all - 1); };
    const auto end = [](double share, int all, int from) {
      return std::clamp(int(std::ceil(share * all - noise)), from + 1, all);
    };
    pixels = {first(wanted.x, whole.width), first(wanted.y, whole.height)};
    pixels.right = end(wanted.x + wanted.width, whole.width, pixels.left);
    pixels.bottom = end(wanted.y + wanted.height, whole.height, pixels.top);
    part = {double(pixels.left) / whole.width, double(pixels.top) / whole.height,
            double(rectWidth(pixels)) / whole.width, double(rectHeight(pixels)) / whole.height};
    const auto scaled = [](double length, int own) {
      return int(
          std::lround(std::clamp(length, 1.0, std::min(own * greatestEnlargement, longestScaledSide))));
    };
    size = {scaled(width * part.width, rectWidth(pixels)), scaled(height * part.height, rectHeight(pixels))};
  }

  Rect pixels;
  DoubleRect part;
  PixelSize size;
};

template <class Sample>
Rows cropRowsOf(Rows source, const Rect& pixels) {
  RowFormat format = source->format();
  format.width = rectWidth(pixels);
  format.height = rectHeight(pixels);
  return makeRowsOf<Sample>(format, [source = std::move(source), pixels, buffer = Image<Sample>()](
                                        ImageView<Sample> band, int) mutable {
    while (source->nextRow() < pixels.top)
      readInto(buffer, *source, std::min(band.rows, pixels.top - source->nextRow()));
    const auto whole = readInto(buffer, *source, band.rows);
    for (int y = 0; y < band.rows; ++y) {
      for (int channel = 0; channel < band.channels; ++channel)
        std::copy_n(whole.plane(y, channel).begin() + pixels.left, band.width,
                    band.plane(y, channel).begin());
    }
  });
}

template <class Sample>
Rows spreadGreyRows(Rows grey) {
  return convertRows<Sample, Sample>(std::move(grey), PixelColor::rgb, [](auto from, auto to) {
    for (int y = 0; y < to.rows; ++y) {
      for (int channel = 0; channel < to.channels; ++channel)
        std::ranges::copy(from.row(y), to.plane(y, channel).begin());
    }
  });
}

/// Only what tells how to read files stays; all that the user does to pictures goes.
RunSettings plainSettings(const RunSettings& user) {
  return {.colors = {.workingProfile = user.colors.workingProfile, .intent = user.colors.intent},
          .gammas = {.cameraFile = user.gammas.cameraFile, .deepSamples = user.gammas.deepSamples},
          .scratchFolder = user.scratchFolder,
          .rawCache = user.rawCache};
}

CblIcmProfile validOrSRgb(const CblIcmProfile& profile) {
  return profile.isValid() ? profile : standardProfile(StandardProfile::sRgb);
}

}  // namespace

PictureOrders plainPictureOrders(const RunSettings& settings, const WorkingSpace& workingSpace) {
  return [plain = plainSettings(settings), usersGamma = settings.gammas.print, workingSpace](
             const std::string& path, Progress& progress) {
    RunOrder order{openSourceImage(path, plain, {}, &progress), {}, {}, plain, workingSpace};
    if (const std::string damage = describeDamage(order.image); !damage.empty()) throw WorkFailed(damage);
    // Finished files note the gamma that they were made with. The user may have chosen another since.
    if (const double gamma = order.image.info.gamma; gamma > 0)
      order.settings.gammas.print = hasLinearSamples(order.image) ? usersGamma : gamma;
    setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
    order.frame.bitDepth = 16;
    return order;
  };
}

CblIcmProfile sourceProfileOf(const RunOrder& order, const CblIcmProfile& defaultProfile) {
  if (order.image.profile.isValid()) return order.image.profile;
  return validOrSRgb(order.image.isCameraRaw ? describeDelivery(order).profile : defaultProfile);
}

PictureRows preparePictureRows(RunOrder order, const DoubleRect& part, double width, double height,
                               const CblIcmProfile& defaultProfile, Progress& progress, AreaQuality quality) {
  if (!order.image.isCameraRaw) order.image.profile = sourceProfileOf(order, defaultProfile);
  const PixelCut cut({order.image.info.width, order.image.info.height}, part, width, height);
  const DeviceDescription& device = order.image.device;
  const DoubleRect area{cut.part.x * device.width, cut.part.y * device.height, cut.part.width * device.width,
                        cut.part.height * device.height};
  FrameSettings& frame = order.frame;
  frame.setUprightRect(area);
  frame.scaleX = float(100 * cut.size.width / area.width / frame.resolution);
  frame.scaleY = float(100 * cut.size.height / area.height / frame.resolution);
  Rows rows = correctTonedRows(readTonedRows(order, quality, progress), order, progress);
  rows = finishImageRun(std::move(rows), order, progress);
  return {std::move(rows), validOrSRgb(describeDelivery(order).profile), cut.part};
}

PictureRows prepareFrameRows(const RunOrder& order, const DoubleRect& part, double width, double height,
                             Progress& progress) {
  const Delivery delivery = describeDelivery(order);
  const PixelCut cut({delivery.format.width, delivery.format.height}, part, width, height);
  const bool needsColors = delivery.format.channels() == 1 && !delivery.profile.isValid();
  return withSampleType(delivery.format, [&]<class Sample>(Sample) {
    Rows rows = cropRowsOf<Sample>(prepareImageRun(order, progress), cut.pixels);
    rows = resampleRows(std::move(rows), cut.size, true, true);
    if (needsColors) rows = spreadGreyRows<Sample>(std::move(rows));
    return PictureRows{std::move(rows), validOrSRgb(delivery.profile), cut.part};
  });
}
