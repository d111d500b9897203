/*
 * Applies a frame's defect layers to a whole picture that need not fit in memory. `removeDefects`
 * puts the visible rows, and the infrared ones if a layer needs them, into scratch pictures, and
 * `DefectRemoval` then takes the layers in order, each starting from the result of the one before.
 * A layer works through overlapping bands: the first pass stores codes in a `ScratchMap`, the
 * second fills from them. Bands are read with their margins, but only their cores are written.
 */
#include "retouch/defect_removal.h"

#include <algorithm>
#include <memory>

#include "imaging/scratch_picture.h"
#include "platform/string_table.h"
#include "retouch/defect_fill.h"
#include "retouch/infrared/infrared_filter.h"
#include "retouch/infrared/shift_search.h"
#include "retouch/overlapping_bands.h"
#include "retouch/software/software_detection.h"
#include "settings/frames/color_mode_name.h"
#include "settings/frames/output_size.h"

namespace {

/// The percent of a layer's time at which its defects are found and filling begins.
constexpr int softwareFound = 65, infraredFound = 80;

using Picture = std::unique_ptr<ScratchPicture>;

Picture keepPicture(Rows rows, Text message, const std::string& folder, Progress& progress) {
  const ProgressLevel level(progress, {.message = stringText(message)});
  return keepWholePicture(*rows, folder, progress);
}

/// A whole picture's `DefectMap`.
class ScratchMap {
 public:
  explicit ScratchMap(const ScratchPicture& picture)
      : codes_({picture.format().width, picture.format().height, PixelColor::grey}, picture.folder()) {}

  // Codes in the margins are dropped, because the neighbouring bands find them with more of the
  // surroundings in view.
  void writeCore(const Band& band, const DefectMap& map) {
    codes_.write(band.coreTop, band.coreOf(map.view()));
  }
  DefectMapView read(const Band& band) { return buffer_.readBand(codes_, band); }

 private:
  ScratchPicture codes_;
  BandBuffer<DefectCode> buffer_;
};

/// Each layer passes the picture twice, to find and to fill. Every pass writes a new picture, so that the
/// margins of a band are always as they were before it.
template <class Sample>
class DefectRemoval {
 public:
  DefectRemoval(Picture picture, const DefectRemovalOrder& order, Progress& progress)
      : picture_(std::move(picture)), format_(picture_->format()), order_(order), progress_(progress) {}

  Picture run(const ScratchPicture* infrared) {
    // Done once, before any layer changes the picture. The alignment comes first, as the
    // statistics are gathered with its shift.
    if (infrared) studyInfrared(*infrared);
    const std::string colorName = stringText(getColorModeNameId({.isColor = format_.channels() == 3}));
    for (const DefectLayer& layer : order_.layers) {
      const ProgressLevel level(progress_,
                                {.message = stringText(Text::removingDefects), .prefix = colorName});
      if (usesSoftwareRemoval(layer.settings)) removeBySoftware(layer);
      // At most one of the two applies to a layer. `infrared` isn't null here, because
      // `removeDefects` keeps that picture whenever a layer asks for infrared removal.
      if (usesInfraredRemoval(layer.settings)) removeByInfrared(layer, *infrared);
    }
    // A member isn't moved on return by itself, and this pointer can't be copied. The object has
    // no picture afterwards, so `run` works once.
    return std::move(picture_);
  }

 private:
  void studyInfrared(const ScratchPicture& infrared) {
    const ProgressLevel level(progress_, {.message = stringText(Text::initializing)});
    shift_ = measureAlignment(*picture_, infrared, order_.scan, progress_);
    statistics_ = gatherStatistics(*picture_, infrared, shift_, progress_);
  }

  void removeBySoftware(const DefectLayer& layer) {
    ScratchMap map(*picture_);
    forEachBandOfPhase(detectionReach(layer.settings), 0, softwareFound, [&](const Band& band) {
      // Nothing is written to the map for such a band, so the fill relies on its codes reading as
      // `clean`, which is 0.
      if (isOutsideMask(band, layer)) return;
      const auto rows = buffer_.readBand(*picture_, band);
      map.writeCore(band, detectDefects<Sample>(rows, {0, band.top}, layer, progress_));
    });
    fill(map, softwareFillRule(layer.settings), softwareFound);
  }

  void removeByInfrared(DefectLayer layer, const ScratchPicture& infrared) {
    // The layer is a copy, so the estimate can change its settings while the order stays as it
    // was. It must come before the filter, which is built from them.
    if (order_.isAutomatic) estimateAutomaticStrength(layer.settings, order_.scan, statistics_);
    const InfraredFilter filter(layer, order_.scan, statistics_);
    ScratchMap map(*picture_);
    // Unlike software detection, this pass also writes a new picture, so whatever the filter
    // changes in the rows is what the fill then starts from.
    rewritePicture(filter.reach(), 0, infraredFound, [&](const Band& band, ImageView<Sample> rows) {
      // The infrared part covers the band with its margins, to lie under the same rows that the
      // filter gets.
      auto plane = readInfraredUnder<Sample>(infrared, {0, band.top, format_.width, band.bottom}, shift_);
      map.writeCore(band, filter.filterBand(rows, std::move(plane), {0, band.top}, progress_));
    });
    fill(map, infraredFillRule(order_.scan), infraredFound);
  }

  void fill(ScratchMap& map, const FillRule& rule, int fromPercent) {
    // The margin is as wide as the fill can reach: radius 2 without inner passes gives 2 * 25 = 50
    // rows. The map is read for the same band, so codes and pixels line up.
    rewritePicture(rule.reach(), fromPercent, 100, [&](const Band& band, ImageView<Sample> rows) {
      fillDefects(rows, map.read(band), rule, progress_);
    });
  }

  template <class Change>
  void rewritePicture(int margin, int fromPercent, int toPercent, Change change) {
    Picture changed = std::make_unique<ScratchPicture>(format_, order_.scratchFolder);
    forEachBandOfPhase(margin, fromPercent, toPercent, [&](const Band& band) {
      const auto rows = buffer_.readBand(*picture_, band);
      change(band, rows);
      changed->write(band.coreTop, band.coreOf(rows));
    });
    // Only now may the old picture go, since each band had to read its margins from it. If a band
    // throws, `picture_` is still the old one.
    picture_ = std::move(changed);
  }

  template <class Work>
  void forEachBandOfPhase(int margin, int fromPercent, int toPercent, Work work) {
    const std::int64_t height = format_.height;
    for (const Band& band : overlappingBands(format_, margin, order_.bandRows)) {
      work(band);
      // Reported in hundredths of the height: for 1000 rows, a phase from 65 to 100 and a core
      // ending at 500, that is 65000 + 35 * 500 = 82500 of 100000.
      progress_.report(fromPercent * height + std::int64_t(toPercent - fromPercent) * band.coreBottom,
                       100 * height);
    }
  }

  static bool isOutsideMask(const Band& band, const DefectLayer& layer) {
    // Only the core matters, as nothing else is written. Ends are exclusive: a mask over rows 100
    // to 200 lies outside a core that begins at 200.
    return layer.mask &&
           (layer.mask->bounds().bottom <= band.coreTop || layer.mask->bounds().top >= band.coreBottom);
  }

  Picture picture_;
  // Must be declared after `picture_`, because its initializer reads the format from that member;
  // the constructor's argument is already empty by then.
  const RowFormat format_;
  const DefectRemovalOrder& order_;
  Progress& progress_;
  BandBuffer<Sample> buffer_;
  Point shift_;
  InfraredStatistics statistics_;
};

void checkInfrared(const RowFormat& visible, const RowSource* infrared) {
  if (!infrared) throw WorkFailed(stringText(Text::infraredIsMissing));
  const RowFormat& format = infrared->format();
  // Both pictures are later processed with the same sample type and the same coordinates, so size
  // and depth must agree exactly.
  if (format.width != visible.width || format.height != visible.height || format.channels() != 1 ||
      format.sampleBits != visible.sampleBits) {
    throw WorkFailed(stringText(Text::infraredDoesNotFit));
  }
}

}  // namespace

FrameSettings frameAtFileSize(const FrameSettings& frame, const DeviceDescription& device) {
  FrameSettings unscaled = frame;
  unscaled.resolution = toShort(device.pictureResolution);
  unscaled.scaleX = unscaled.scaleY = 100;
  // The unscaled frame is given up only when it would be too large; then the caller's frame
  // returns unchanged.
  return checkOutputSize(unscaled, device) == SizeProblem::tooLarge ? frame : unscaled;
}

Rows removeDefects(Rows visible, Rows infrared, const DefectRemovalOrder& order, Progress& progress) {
  const bool needsInfrared = std::ranges::any_of(order.layers, usesInfraredRemoval, &DefectLayer::settings);
  const bool needsSoftware = std::ranges::any_of(order.layers, usesSoftwareRemoval, &DefectLayer::settings);
  // With nothing to do, the rows pass straight through and no scratch picture is made.
  if (!needsInfrared && !needsSoftware) return visible;
  // A copy, as `visible` is moved away below while the format is still needed.
  const RowFormat format = visible->format();
  assert(format.color == PixelColor::grey || format.color == PixelColor::rgb);
  // Checked before the long copying starts, so that unsuitable infrared rows fail at once.
  if (needsInfrared) checkInfrared(format, infrared.get());

  Picture picture =
      keepPicture(std::move(visible), needsInfrared ? Text::processingVisible : Text::processingToFile,
                  order.scratchFolder, progress);
  const Picture infraredPicture = needsInfrared ? keepPicture(std::move(infrared), Text::processingInfrared,
                                                              order.scratchFolder, progress)
                                                : nullptr;
  // The argument serves only to name the sample type; its value isn't used.
  return rowsOfScratchPicture(withSampleType(format, [&]<class Sample>(Sample) {
    return DefectRemoval<Sample>(std::move(picture), order, progress).run(infraredPicture.get());
  }));
}
