/*
 * Chooses how a preview is searched and returns the pictures as quads in its pixels.
 * runFrameSearch() sends layouts with a usable size to the line finder, after a try at film strips
 * where there are no slots, and leaves the others to the region search. findLargestPicture() picks
 * one of its results and drops doubtful ones, while findSingleFrame() goes its own way through the
 * inked area. Film sizes and slots are in mm, so they depend on the resolution derived from
 * scannedSize().
 */
#include "autodetect/finder/frame_search.h"

#include <algorithm>

#include "autodetect/finder/background.h"
#include "autodetect/finder/inked_area.h"
#include "autodetect/finder/line_finder.h"
#include "autodetect/finder/picture_regions.h"
#include "autodetect/finder/target_corners.h"
#include "platform/lengths.h"

namespace {

constexpr std::array mediumFormatLengths{42, 56, 69, 76, 89};  // mm

std::vector<Quad> searchRegions(const SearchedPreview& preview, RegionMode mode) {
  const DoublePoint size = centimetresPerInch * scannedSize(preview.pictures.geometry, preview.info);
  return detectPictureRegions(*preview.pictures.uncorrected, size.x, size.y, mode);
}

// A width without a height asks for each medium format length, so 56 mm gives 56 x 42 up to 56 x
// 89. With neither, `sizes` stays empty and a picture of any size will do.
FrameSearchParams searchParams(const FrameTemplate& layout) {
  FrameSearchParams params{.filmStrip = layout.filmStrip};
  if (layout.height > 0) {
    params.sizes = {{double(layout.width), double(layout.height)}};
  } else if (layout.width > 0) {
    for (const int length : mediumFormatLengths)
      params.sizes.push_back({double(layout.width), double(length)});
  }
  return params;
}

/// The file may hold only a part of the bed, and hold it turned or mirrored.
std::vector<Rect> slotsOnPreview(const std::vector<DoubleRect>& holderSlots, const StoredScanValues& scan,
                                 const Rect& preview, double pixelsPerInch) {
  const auto toPixels = [](const DoubleRect& rect, double scale) {
    // Sizes from a file can be anything.
    const auto pixel = [&](double place) {
      // The clamp has to come before the conversion, as a double beyond the integer's range has no
      // defined result there.
      return int(toShort(std::int64_t(std::clamp(place * scale, -1e6, 1e6))));
    };
    return Rect{pixel(rect.x), pixel(rect.y), pixel(rect.x + rect.width), pixel(rect.y + rect.height)};
  };
  const bool knowsBed = scan.bedWidth > 0 && scan.bedHeight > 0 && scan.area.x >= 0 && scan.area.y >= 0 &&
                        scan.area.width > 0 && scan.area.height > 0;
  const OrientationEntry steps{scan.mirrorX, scan.mirrorY, scan.swapAxes};
  // Without usable bed values the preview itself counts as the bed, and the slots are measured
  // from its corner.
  const Rect bed =
      knowsBed ? toPixels({0, 0, scan.bedWidth, scan.bedHeight}, pixelsPerInch) : previewArea(preview, steps);
  const Rect area = orientRect(knowsBed ? toPixels(scan.area, pixelsPerInch) : bed, bed, steps);
  std::vector<Rect> regions;
  for (const DoubleRect& slot : holderSlots) {
    const Rect onBed = orientRect(toPixels(slot, pixelsPerInch / millimetresPerInch), bed, steps);
    // At 100 pixels per inch, a slot 12 mm from the bed's edge begins at pixel 47 and a scan 10 mm
    // from it at 39, so unturned the slot begins at 8 on the preview. Slots beside the scan get
    // places outside the bitmap.
    regions.push_back(offsetRect(onBed, -area.left, -area.top));
  }
  return regions;
}

/// A horizon or a post in a photograph that fills the scan can pass for a print's side, when the scan's own
/// edge makes the others. A print that reaches the edge has an even ground beside it.
bool mayBePartOfPhotograph(const Bitmap& scan, const TurnedBox& print) {
  constexpr double edge = 3, beside = 0.03, nearlyAll = 0.85;
  const double width = scan.width(), height = scan.height();
  // Doubt needs all three: less than 85 % of the scan, a side within 3 pixels of its edge, and no
  // even background in a rim 3 % of the print's shorter side wide.
  return print.area() < nearlyAll * width * height &&
         !rectDoubleInside(quadBoundsRect(print.corners()),
                           {edge, edge, width - 2 * edge, height - 2 * edge}) &&
         !backgroundOfRim(scan, print.inset(-beside * std::min(print.width(), print.height())));
}

std::vector<Quad> searchBySize(const SearchedPreview& preview, const FrameTemplate& layout) {
  const Bitmap& bitmap = *preview.pictures.uncorrected;
  const PreviewGeometry& geometry = preview.pictures.geometry;
  const double pixelsPerInch = bitmap.width() / scannedSize(geometry, preview.info).x;
  const bool hasSlots = !layout.holderSlots.empty();
  // True for slide and strip holders, which set just one of the two flags; medium format holders
  // set neither.
  const bool oneFrame =
      hasSlots && layout.width > 0 && layout.height > 0 && layout.slideMount != layout.filmStrip;
  // Slots are placed relative to the whole scan, so a zoomed preview is searched in one piece
  // instead.
  const std::vector<Rect> regions =
      hasSlots && !geometry.isZoomed
          ? slotsOnPreview(layout.holderSlots, preview.info.scan, bitmap.bounds(), pixelsPerInch)
          : std::vector{bitmap.bounds()};
  const CblHoughLineFinder finder(bitmap, pixelsPerInch);
  std::vector<Quad> quads;
  for (const Rect& region : regions)
    std::ranges::copy(finder.findFrames(region, searchParams(layout), oneFrame), std::back_inserter(quads));
  return quads;
}

}  // namespace

DoublePoint scannedSize(const PreviewGeometry& geometry, const ImageInfoRecord& info) {
  // A scan made at 300 per inch whose file now says 150 shows 8 inches for what was 4; the factor
  // 150 / 300 brings that back.
  const double factor =
      info.scanResolution > 0 && info.xResolution > 0 ? info.xResolution / info.scanResolution : 1;
  return {factor * geometry.shown.width, factor * geometry.shown.height};
}

std::vector<Quad> runFrameSearch(const SearchedPreview& preview, const FrameTemplate& layout) {
  if (preview.pictures.isEmpty()) return {};
  if (layout.isSearchedBySize()) {
    // A strip's perforation tells more than the size that the file states.
    const std::vector<Quad> onStrips =
        layout.holderSlots.empty() ? detectStripPictures(*preview.pictures.uncorrected) : std::vector<Quad>();
    return onStrips.empty() ? searchBySize(preview, layout) : onStrips;
  }
  // `negative` decides before `transparency`, so a mode with both set is searched as a negative.
  if (preview.mode.negative) return searchRegions(preview, RegionMode::negative);
  return searchRegions(preview, preview.mode.transparency ? RegionMode::film : RegionMode::prints);
}

std::optional<Quad> findLargestPicture(const SearchedPreview& preview) {
  const std::vector<Quad> quads = runFrameSearch(preview, allFramesTemplate());
  // Measures along the quad's first edge, because upright bounds would overstate the area of a
  // tilted picture.
  const auto boxOf = [](const Quad& quad) {
    const DoublePoint top = quad[1] - quad[0];
    return boxAround(quad, std::atan2(top.y, top.x));
  };
  const auto largest =
      std::ranges::max_element(quads, {}, [&](const Quad& quad) { return boxOf(quad).area(); });
  const bool isPrint = !preview.mode.negative && !preview.mode.transparency;
  // The test for the end comes first: without finds, or with an empty preview, there is no quad to
  // look at.
  if (largest == quads.end() ||
      (isPrint && mayBePartOfPhotograph(*preview.pictures.uncorrected, boxOf(*largest))))
    return std::nullopt;
  return *largest;
}

std::optional<Quad> findSingleFrame(const SearchedPreview& preview) {
  if (preview.pictures.isEmpty()) return std::nullopt;
  // The largest area would be the whole sheet wherever the lid differs from the paper.
  const std::optional<TurnedBox> inked = findInkedArea(*preview.pictures.uncorrected);
  const std::vector<Quad> quads =
      inked ? std::vector{inked->corners()} : searchRegions(preview, RegionMode::everything);
  if (quads.empty()) return std::nullopt;
  const auto& samples = preview.pictures.source;
  // Only samples of more than 8 bits are used for refining, and where that fails the corners found
  // in the preview stand.
  if (!samples || preview.info.bitsPerSample <= 8) return quads.front();
  return refineTargetCorners(samples->view(), quads.front()).value_or(quads.front());
}
