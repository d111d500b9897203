/*
 * Builds the preview in stages kept from call to call: developed samples, uncorrected picture,
 * background with the other frames, and the current frame on top. Each stage, once made anew,
 * drops or outdates those after it, so the update methods must run in that order.
 * `PreviewRenderer::render` replaces the kept `CorrectedPreview` when its inputs no longer fit,
 * and prepares the monitor's conversion on another thread meanwhile. Marks, soft proof, monitor
 * colours and orientation then go to a separate screen bitmap. The methods of `RenderedPreview`
 * need only the pictures and looks in the result.
 */
#include "pipeline/preview/preview_renderer.h"

#include <oneapi/tbb/task_group.h>

#include <algorithm>
#include <map>
#include <vector>

#include "imaging/parallel_rows.h"
#include "pipeline/preview/bitmap_pool.h"
#include "pipeline/preview/frame_look.h"
#include "pipeline/preview/soft_proof.h"
#include "pipeline/steps/output_space.h"
#include "pipeline/steps/raw_steps.h"
#include "platform/record_text.h"

namespace {

// Development settings are left out on purpose: `develop` deals with a change of them without a
// new `CorrectedPreview`.
bool describesSameSamples(const SourceImage& a, const SourceImage& b) {
  return a.path == b.path && a.mode == b.mode && a.profile.isSameAs(b.profile);
}

/// The way to grey, masks, strokes and films change while the user edits them, and have no say in the input
/// colours.
bool haveSameInputs(FrameRecords a, const FrameRecords& b) {
  // `a` is a copy, so its fields can be made equal to those of `b`; the comparison then sees only
  // the records that matter to the inputs.
  a.masks = b.masks;
  a.films = b.films;
  a.redEyeMasks = b.redEyeMasks;
  a.cloneStrokes = b.cloneStrokes;
  a.greyConversion = b.greyConversion;
  return a == b;
}

/// The preview with the frames' corrections. Each stage is made again only when what it follows from has
/// changed: the inputs, the uncorrected picture, that with the other frames, that with the current one.
class CorrectedPreview {
 public:
  CorrectedPreview(const PreviewPictures& loaded, const RunOrder& order) : pictures_(loaded), order_(order) {}

  /// Tells whether the inputs are right for these too.
  bool serves(const PreviewPictures& loaded, const RunOrder& order) const {
    // The source is compared by pointer, so a newly loaded preview starts afresh. Geometry isn't
    // compared: after a mere turn all stages stay, and the caller turns the screen by the
    // orientation in `loaded`.
    return loaded.source == pictures_.source && describesSameSamples(order.image, order_.image) &&
           order.settings == order_.settings && order.workingSpace == order_.workingSpace &&
           haveSameInputs(order.records, order_.records);
  }

  /// All that a camera file shows follows from its developed samples.
  void develop(const RawDevelopmentSettings& settings) {
    // The constructor has already stored the first settings, so equal settings alone don't prove
    // that anything was developed.
    if (developed_ && settings == order_.image.raw.development) return;
    order_.image.raw.development = settings;
    inputs_.clear();
    // Without `plainLook_` a drag can't wait, and `updateUncorrected` must paint. That drops
    // `background_`, and with it the corrected picture.
    plainLook_ = currentLook_ = nullptr;
    // The picture before the last is on the screen no more, and fresh memory is dear.
    std::swap(developed_, spare_);
    const Image<std::uint16_t>& source = *pictures_.source;
    // A count of 1 means that no earlier result holds this image any more, so it may be
    // overwritten. After developments A and B, the third one swaps A back in and reuses it if it
    // is free; otherwise, and on the first call, where the pointer is null, it takes new memory.
    if (developed_.use_count() != 1)
      developed_ = std::make_shared<Image<std::uint16_t>>(source.rows(), source.width(), source.channels());
    applyCameraMatrixRows16(cameraColorsOf(order_), source.view(), developed_->view());
  }

  /// Fills in the pictures and looks of `result`.
  void render(const FrameRecords& records, const FrameList& frames, const PreviewView& view, BitmapPool& pool,
              Progress& progress, RenderedPreview& result) {
    // A mask may have changed under the same name, so the placed ones go too. The uncorrected
    // picture is checked on its own, against `plainFilms_`.
    if (records != order_.records) {
      order_.records = records;
      masks_.clear();
      background_.reset();
    }
    // A film's conversion is part of the uncorrected picture, which would double the work of each step.
    const bool waits = view.isInDrag && order_.image.mode.negative && plainLook_;
    // A copy, because the stages remember and compare it: with blank defect settings on both
    // sides, a change of these alone repaints nothing.
    FrameSettings current = frames.front();
    current.defectSettings = {};  // they don't show here, and their dialog needs the processors
    // While it waits, `plainLook_` stays together with the old uncorrected picture, so the two
    // still match; the current frame is painted with the new film all the same.
    if (!waits) updateUncorrected(current, pool, progress);
    updateBackground({std::next(frames.begin()), frames.end()}, pool, progress);
    updateCorrected(current, pool, progress);
    result.pictures.source = sourceFor(orderFor(frames.front()));
    result.pictures.uncorrected = pictures_.uncorrected;
    result.pictures.corrected = pictures_.corrected;
    result.plainLook = plainLook_;
    result.currentLook = currentLook_;
  }

 private:
  void updateUncorrected(const FrameSettings& frame, BitmapPool& pool, Progress& progress) {
    const RunOrder order = uncorrectedOrder(orderFor(frame));
    // A film's curves can change while the frame that names the film stays the same, so the films
    // are compared as well.
    if (plainLook_ && order.frame == plainFrame_ && order.records.films == plainFilms_) return;
    auto look = std::make_shared<const FrameLook>(order, inputFor(order));
    // Different settings can still give the same tones. Then the bitmap and the background stay,
    // and only the look and what it was made of are replaced.
    if (!plainLook_ || !look->hasSameTones(*plainLook_)) {
      const auto bitmap = pool.take(pictures_.source->width(), pictures_.source->rows());
      look->paint(FramePlace(bitmap->bounds()), *bitmap, bandRoom_, progress);
      pictures_.uncorrected = bitmap;
      background_.reset();
    }
    // These are stored only after painting. If a cancel throws before, they still describe the old
    // bitmap, and the next call tries again.
    plainLook_ = std::move(look);
    plainFrame_ = order.frame;
    plainFilms_ = order.records.films;
  }

  void updateBackground(FrameList others, BitmapPool& pool, Progress& progress) {
    if (background_ && others == otherFrames_) return;
    // Both go before the painting starts. A cancel halfway then leaves no background that could
    // pass for finished, and `updateCorrected` can't keep a picture painted on the old one.
    background_.reset();
    pictures_.corrected.reset();
    std::shared_ptr<Bitmap> bitmap;
    // From last to first, so that frames earlier in the list cover later ones, as the current
    // frame covers them all.
    for (auto frame = others.rbegin(); frame != others.rend(); ++frame) {
      const FramePlace place(*frame, pictures_.geometry);
      if (place.isEmpty()) continue;
      // The copy is made only for the first frame that has a place on the preview. With none, the
      // background is the uncorrected bitmap itself, so nobody may paint on `background_`.
      if (!bitmap) bitmap = copyOf(*pictures_.uncorrected, pool);
      lookOf(*frame)->paint(place, *bitmap, bandRoom_, progress);
    }
    background_ = bitmap ? bitmap : pictures_.uncorrected;
    otherFrames_ = std::move(others);
  }

  void updateCorrected(const FrameSettings& frame, BitmapPool& pool, Progress& progress) {
    // The current frame is the only thing to compare here: whatever else matters has already reset
    // `pictures_.corrected` through `updateBackground`.
    if (pictures_.corrected && frame == currentFrame_) return;
    auto look = lookOf(frame);
    const auto bitmap = copyOf(*background_, pool);
    look->paint(FramePlace(frame, pictures_.geometry), *bitmap, bandRoom_, progress);
    pictures_.corrected = bitmap;
    currentLook_ = std::move(look);
    currentFrame_ = frame;
  }

  static std::shared_ptr<Bitmap> copyOf(const Bitmap& bitmap, BitmapPool& pool) {
    auto copy = pool.take(bitmap.width(), bitmap.height());
    parallelRows(bitmap.height(), [&](int y) { std::ranges::copy(bitmap.row(y), copy->row(y).begin()); });
    return copy;
  }

  // The pictures stay in the working space, where colours are also measured; the monitor's
  // conversion comes only with `displayPreview`.
  RunOrder orderFor(const FrameSettings& frame) const {
    RunOrder order = order_;
    order.frame = frame;
    order.keepsWorkingSpace = true;
    return order;
  }

  std::shared_ptr<const Image<std::uint16_t>> sourceFor(const RunOrder& order) const {
    return isDeveloped(order) ? developed_ : pictures_.source;
  }

  // Keeps the inputs in order of use, the latest at the back. With A, B, C, D kept, a request for
  // B gives A, C, D, B; a new E then pushes out A and gives C, D, B, E.
  std::shared_ptr<const InputPicture> inputFor(const RunOrder& order) {
    // The longest unused goes first. The uncorrected picture and three kinds of frames have room.
    constexpr std::size_t capacity = 4;
    const auto found = std::ranges::find_if(inputs_, [&](const auto& input) { return input->serves(order); });
    if (found != inputs_.end()) {
      std::rotate(found, found + 1, inputs_.end());
    } else {
      if (inputs_.size() == capacity) inputs_.erase(inputs_.begin());
      // Preview pixels for each pixel of the full image: a picture 600 wide on the preview, from
      // an image 6000 wide, gives 0.1. The conversion to double keeps the division from being cut
      // to 0.
      const double scale =
          double(rectWidth(pictureOnPreview(order.image, pictures_.geometry))) / order.image.info.width;
      inputs_.push_back(std::make_shared<const InputPicture>(order, sourceFor(order), scale));
    }
    return inputs_.back();
  }

  std::shared_ptr<const FrameLook> lookOf(const FrameSettings& frame) {
    const RunOrder order = orderFor(frame);
    const Rect picture = pictureOnPreview(order.image, pictures_.geometry);
    // The rectangle starts at 0, 0, so masks are placed relative to the picture and not to the
    // preview.
    const MaskPlacement placement = maskPlacementOf(order, {0, 0, rectWidth(picture), rectHeight(picture)});
    // It refers to `placement` on this stack and changes `masks_` without a lock, so `FrameLook`
    // may call it only during its construction and from one thread at a time.
    const MaskSource source = [&](const std::string& name) { return maskOf(name, placement); };
    return std::make_shared<const FrameLook>(order, inputFor(order), pictures_.geometry, source);
  }

  std::shared_ptr<const MaskRegion> maskOf(const std::string& name, const MaskPlacement& placement) {
    const auto stored = order_.records.masks.find(name);
    if (stored == order_.records.masks.end()) return nullptr;
    PlacedMask& mask = masks_[name];
    // One place is kept for each name. Two frames that use a mask with feathers 5 and 10 place it
    // anew at each switch, while looks made earlier hold their own region through the shared
    // pointer. A new entry has no region and is placed at once.
    if (!mask.region || mask.feather != placement.feather)
      mask = {placeMask(stored->second, placement), placement.feather};
    return mask.region;
  }

  struct PlacedMask {
    std::shared_ptr<const MaskRegion> region;
    int feather = 0;
  };

  // `source` stays as it was loaded; the developed samples are in `developed_`. The other two
  // pictures are the stages made here.
  PreviewPictures pictures_;
  RunOrder order_;
  std::shared_ptr<Image<std::uint16_t>> developed_, spare_;
  std::vector<std::shared_ptr<const InputPicture>> inputs_;
  std::map<std::string, PlacedMask> masks_;
  BandRoom bandRoom_;

  // What the stages were made of.
  FrameSettings plainFrame_, currentFrame_;
  FilmProfiles plainFilms_;
  FrameList otherFrames_;
  std::shared_ptr<const FrameLook> plainLook_, currentLook_;
  std::shared_ptr<const Bitmap> background_;
};

void darkenOutsideMask(const RunOrder& order, const FrameSettings& frame, const PreviewGeometry& geometry,
                       Bitmap& bitmap) {
  const ColorLayerSet& set = frame.colorLayers;
  // `current` counts from 1 and is clamped first: with 4 layers, 0 gives the first and 9 the last.
  const ColorLayer& layer = set.layers[std::clamp<int>(set.current, 1, int(set.layers.size())) - 1];
  const auto mask = order.records.masks.find(textFromField(layer.maskName));
  // A layer without a stored mask leaves the picture as it is, rather than dark all over.
  if (mask == order.records.masks.end()) return;
  const Region region = placeStoredMask(mask->second, {}, pictureOnPreview(order.image, geometry));
  darkenOutsideRegion(bitmap.view(), {}, region);
}

// The result points into `place`, which must live as long as it is used.
MeasuredArea measuredAreaOf(const FramePlace& place) {
  return {place.rect, place.outline ? &*place.outline : nullptr};
}

/// Puts the marks of a quick view on a copy of the corrected picture.
void markQuickView(QuickView view, const RunOrder& order, const FrameSettings& frame, Bitmap& bitmap,
                   RenderedPreview& result) {
  const PreviewGeometry& geometry = result.pictures.geometry;
  if (view == QuickView::mask) return darkenOutsideMask(order, frame, geometry, bitmap);
  const int border = order.settings.automatic.marginPercent;
  // The search reads the corrected picture, not the copy that is marked, and gives a position on
  // the turned screen. Marking therefore goes by the sum of the colour: 10, 20, 30 marks the
  // pixels in the frame whose channels add up to 60.
  result.extremePoint = result.findExtremePoint(frame, view == QuickView::brightest, border);
  if (!result.extremePoint) return;
  const auto [red, green, blue] = result.extremePoint->color;
  markDibPixelsBySum(bitmap, measuredAreaOf(FramePlace(frame, geometry, border)), red + green + blue);
}

/// What becomes of a pixel doesn't follow from its colour alone.
bool dependsOnSurroundings(const FrameSettings& frame) {
  // For such a frame `readColor` must look at the finished picture, since calculating from the
  // samples under the pointer would miss the neighbours' part.
  return frame.adaptiveContrastOn || frame.cloneStrokesActive || frame.redEyeMaskName[0] != 0;
}

// Shrinks the rectangle to a single pixel, so that the stretch does the averaging.
RgbColor meanColor(const Bitmap& bitmap, const Rect& rect) {
  Bitmap mean(1, 1, bitmap.bitsPerPixel());
  stretchDibIntoDib(bitmap, rect, mean, mean.bounds());
  return mean.color(0, 0);
}

}  // namespace

// `monitor` is shared because each result takes it along and may outlive the renderer.
struct PreviewRenderer::Kept {
  BitmapPool pool;
  std::optional<CorrectedPreview> corrected;
  std::shared_ptr<const MonitorColors> monitor;
  std::optional<SoftProof> softProof;
};

PreviewRenderer::PreviewRenderer() : kept_(std::make_unique<Kept>()) {}
// Defined here because the `unique_ptr` can delete `Kept` only where its definition is known.
PreviewRenderer::~PreviewRenderer() = default;

RenderedPreview PreviewRenderer::render(const PreviewPictures& loaded, const RunOrder& order,
                                        const FrameList& frames, const PreviewView& view,
                                        Progress& progress) {
  if (!loaded.source) return {};
  if (frames.empty()) {
    // The call below has exactly one frame, so it can't come back here.
    FrameSettings whole = order.frame;
    whole.setUprightRect(loaded.geometry.shown);
    return render(loaded, order, {whole}, view, progress);
  }
  auto& [pool, corrected, monitor, softProof] = *kept_;
  RenderedPreview result;
  result.pictures = loaded;
  tbb::task_group meanwhile;
  // Until `wait` returns, `kept.monitor` belongs to this task; the rest of the function may use
  // the other kept members but not that one.
  meanwhile.run([&order, &view, &kept = *kept_] {
    const CblIcmProfile working = correctedProfileOf(order);
    if (!kept.monitor || !kept.monitor->serves(working, view.monitor))
      kept.monitor = std::make_shared<const MonitorColors>(working, view.monitor);
  });
  if (!corrected || !corrected->serves(loaded, order)) corrected.emplace(loaded, order);
  if (order.image.isCameraRaw) {
    corrected->develop(order.image.raw.development);
    result.pictures.largeSource.reset();  // it isn't developed, and would give other measurements
  }
  corrected->render(order.records, frames, view, pool, progress, result);
  if (dependsOnSurroundings(frames.front()))
    result.placeOfDependentColors.emplace(frames.front(), loaded.geometry);
  meanwhile.wait();
  result.monitor = monitor;

  // Grey and unprocessed frames are delivered without the output's conversion.
  const bool showsProof = view.showsProof() && isColorFrame(frames.front()) && !isUnprocessed(frames.front());
  // A proof that isn't shown now is still kept, so switching it on again costs nothing while it
  // fits.
  if (showsProof && !(softProof && softProof->serves(order, view))) softProof.emplace(order, view);
  if (showsProof) result.softProofProblem = softProof->problem();

  // The last chance to cancel, since the steps below don't ask `progress`. The stages made so far
  // are kept for the next call.
  progress.throwIfCancelled();
  const Bitmap* shown = result.pictures.corrected.get();
  // Results and the renderer share the corrected bitmap, so marks and screen colours need one of
  // their own.
  const auto screen = pool.take(shown->width(), shown->height());
  if (view.quickView != QuickView::none) {
    *screen = *shown;
    markQuickView(view.quickView, order, frames.front(), *screen, result);
    shown = screen.get();
  }
  std::vector<FramePlace> places;
  for (const FrameSettings& frame : frames) places.emplace_back(frame, loaded.geometry);
  displayPreview(*shown, {view, *monitor, places, showsProof ? &*softProof : nullptr}, *screen);
  // Turning comes last because marks and frame places are in coordinates of the unturned bitmap.
  result.screen = orientedBitmap(screen, loaded.geometry.orientation, pool);
  return result;
}

std::optional<RenderedPreview::Colors> RenderedPreview::readColor(Point position, int radius) const {
  // A radius of 0 gives the pixel itself on the unturned picture, or an empty rectangle when the
  // position lies outside.
  const Rect pixel = squareOnPicture(position, 0, pictures.geometry);
  if (!currentLook || rectWidth(pixel) <= 0 || rectHeight(pixel) <= 0) return std::nullopt;
  const auto samples = averagePreviewColorAt(pictures, position, radius);
  if (!samples) return std::nullopt;
  const Point place{pixel.left, pixel.top};
  const RgbColor before = plainLook->colorOf(*samples, place);
  // The span is half open: with first 10 and last 20, x from 10 to 19 takes its colour from the
  // picture. Elsewhere the look calculates it from the samples, with `place` divided down: at 2
  // preview pixels to a look pixel, (31, 8) becomes (15, 4).
  const RowSpan span = placeOfDependentColors ? placeOfDependentColors->spanOfRow(place.y) : RowSpan();
  if (place.x >= span.first && place.x < span.last)
    return Colors{before,
                  meanColor(*pictures.corrected, squareOnPicture(position, radius, pictures.geometry))};
  return Colors{before,
                currentLook->colorOf(*samples, {place.x / sizeOfLookPixel, place.y / sizeOfLookPixel})};
}

// Goes over the area twice, first for the extreme sum of the channels and then for a pixel that
// has it.
std::optional<DibPixel> RenderedPreview::findExtremePoint(const FrameSettings& frame, bool brightest,
                                                          int borderPercent) const {
  if (!pictures.corrected) return std::nullopt;
  const PreviewGeometry& geometry = pictures.geometry;
  const FramePlace place(frame, geometry, borderPercent);
  const MeasuredArea area = measuredAreaOf(place);
  const auto found =
      findDibPixelBySum(*pictures.corrected, area, findDibExtremeSum(*pictures.corrected, area, brightest));
  if (!found) return std::nullopt;
  const auto [x, y] = found->position;
  // A whole pixel is turned, not its corner. If a turn sends y to x = 160 - y, the pixel from 30
  // to 31 lands on 129 to 130, and its left edge gives 129; the corner alone would give 130.
  const Rect shown = orientRect({x, y, x + 1, y + 1}, geometry.area, geometry.orientation);
  return DibPixel{found->color, {shown.left, shown.top}};
}

Bitmap RenderedPreview::toScreen(const Bitmap& bitmap) const {
  // `convertRow` works on 32 bits. Without a monitor conversion the colours stay as they are.
  Bitmap shown = convertBitmapDepth(bitmap, 32);
  if (monitor) parallelRows(shown.height(), [&](int y) { monitor->convertRow(shown.row(y)); });
  return shown;
}
