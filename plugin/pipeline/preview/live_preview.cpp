#include "pipeline/preview/live_preview.h"

#include <algorithm>

#include "imaging/parallel_rows.h"
#include "pipeline/preview/preview_display.h"

namespace {

/// A single slow step may be another program's fault.
constexpr int slowStepsToBeCoarse = 3;

int halfOf(int size) {
  return (size + 1) / 2;
}

std::shared_ptr<const Image<std::uint16_t>> halvedSource(const Image<std::uint16_t>& source) {
  auto half = std::make_shared<Image<std::uint16_t>>(halfOf(source.rows()), halfOf(source.width()),
                                                     source.channels());
  parallelRows(half->rows(), [&](int y) {
    for (int channel = 0; channel < source.channels(); ++channel) {
      const auto above = source.view().plane(2 * y, channel),
                 below = source.view().plane(std::min(2 * y + 1, source.rows() - 1), channel);
      const auto row = half->view().plane(y, channel);
      for (int x = 0; x < half->width(); ++x) {
        const int left = 2 * x, right = std::min(left + 1, source.width() - 1);
        row[x] = std::uint16_t((above[left] + above[right] + below[left] + below[right] + 2) / 4);
      }
    }
  });
  return half;
}

PreviewPictures halvedPreview(const PreviewPictures& loaded) {
  PreviewPictures half{loaded.geometry, halvedSource(*loaded.source), {}, {}, {}};
  PreviewGeometry& geometry = half.geometry;
  const int width = rectWidth(geometry.area), height = rectHeight(geometry.area);
  geometry.area = {0, 0, halfOf(width), halfOf(height)};
  geometry.shown.width *= 2.0 * halfOf(width) / width;
  geometry.shown.height *= 2.0 * halfOf(height) / height;
  geometry.orientation = {};
  return half;
}

/// Each new byte lies nearer to one of two old ones.
void mixBytes(const std::uint8_t* near, const std::uint8_t* far, std::size_t count, std::uint8_t* to) {
  for (std::size_t i = 0; i < count; ++i) to[i] = std::uint8_t((3 * near[i] + far[i] + 2) / 4);
}

/// Gives twice the pixels in both directions, without steps between them.
void doubleBitmap(const Bitmap& half, Bitmap& full) {
  const std::size_t pixels = half.width(), bytes = pixels * sizeof(std::uint32_t);
  parallelRowGroups(full.height(), 16, [&](int begin, int end) {
    // One more pixel on either side, where the outermost are repeated.
    std::vector<std::uint32_t> mixed(pixels + 2), left(pixels), right(pixels);
    const auto bytesOf = [](std::uint32_t* pixel) { return reinterpret_cast<std::uint8_t*>(pixel); };
    for (int y = begin; y < end; ++y) {
      const int beside = std::clamp(y % 2 ? y / 2 + 1 : y / 2 - 1, 0, half.height() - 1);
      mixBytes(half.row(y / 2).data(), half.row(beside).data(), bytes, bytesOf(&mixed[1]));
      mixed.front() = mixed[1];
      mixed.back() = mixed[pixels];
      mixBytes(bytesOf(&mixed[1]), bytesOf(&mixed[0]), bytes, bytesOf(left.data()));
      mixBytes(bytesOf(&mixed[1]), bytesOf(&mixed[2]), bytes, bytesOf(right.data()));
      auto* row = reinterpret_cast<std::uint32_t*>(full.row(y).data());
      const int pairs = full.width() / 2;
      for (int x = 0; x < pairs; ++x) row[2 * x] = left[x], row[2 * x + 1] = right[x];
      if (full.width() % 2) row[full.width() - 1] = left.back();
    }
  });
}

}  // namespace

RenderedPreview LivePreview::render(const PreviewPictures& loaded, const RunOrder& order,
                                    const FrameList& frames, const PreviewView& view, Progress& progress) {
  if (!view.isInDrag) slowSteps_ = 0;
  if (slowSteps_ >= slowStepsToBeCoarse && canBeCoarse(loaded, order, frames, view))
    return renderCoarsely(order, frames, view, progress);
  const auto start = std::chrono::steady_clock::now();
  last_ = renderer_.render(loaded, order, frames, view, progress);
  const bool isSlow = std::chrono::steady_clock::now() - start > longestStep_;
  slowSteps_ = view.isInDrag && isSlow ? slowSteps_ + 1 : 0;
  if (loaded_.source != loaded.source) coarse_ = {};
  loaded_ = loaded;
  development_ = order.image.raw.development;
  return last_;
}

/// Only the corrections of frames may have changed since the last step.
bool LivePreview::canBeCoarse(const PreviewPictures& loaded, const RunOrder& order, const FrameList& frames,
                              const PreviewView& view) const {
  return loaded.source == loaded_.source && loaded.geometry == loaded_.geometry &&
         order.image.raw.development == development_ && view.quickView == QuickView::none && !frames.empty();
}

RenderedPreview LivePreview::renderCoarsely(const RunOrder& order, const FrameList& frames,
                                            const PreviewView& view, Progress& progress) {
  if (!coarse_.source) coarse_ = halvedPreview(loaded_);
  const RenderedPreview coarse = coarseRenderer_.render(coarse_, order, frames, view, progress);
  const auto doubled = [&](const Bitmap& half) {
    auto full = pool_.take(rectWidth(loaded_.geometry.area), rectHeight(loaded_.geometry.area));
    doubleBitmap(half, *full);
    return full;
  };
  RenderedPreview result = last_;
  result.pictures.corrected = doubled(*coarse.pictures.corrected);
  result.screen = orientedBitmap(doubled(*coarse.screen), loaded_.geometry.orientation, pool_);
  result.currentLook = coarse.currentLook;
  result.sizeOfLookPixel = 2;
  result.placeOfDependentColors.reset();
  if (coarse.placeOfDependentColors) result.placeOfDependentColors.emplace(frames.front(), loaded_.geometry);
  return result;
}
