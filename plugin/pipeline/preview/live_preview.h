#pragma once

#include <chrono>

#include "pipeline/preview/bitmap_pool.h"
#include "pipeline/preview/preview_renderer.h"

/// Renders the preview at the pace of the user's hand: where the steps of a drag take too long, the next ones
/// are made of a quarter of the pixels, until the drag ends. One thread at a time.
class LivePreview {
 public:
  explicit LivePreview(std::chrono::microseconds longestStep = std::chrono::milliseconds(10))
      : longestStep_(longestStep) {}

  /// See `PreviewRenderer::render`. All pictures have their full size, whatever they were made of.
  RenderedPreview render(const PreviewPictures& loaded, const RunOrder& order, const FrameList& frames,
                         const PreviewView& view, Progress& progress);

 private:
  bool canBeCoarse(const PreviewPictures& loaded, const RunOrder& order, const FrameList& frames,
                   const PreviewView& view) const;
  RenderedPreview renderCoarsely(const RunOrder& order, const FrameList& frames, const PreviewView& view,
                                 Progress& progress);

  std::chrono::microseconds longestStep_;
  int slowSteps_ = 0;  ///< one after the other, in this drag
  PreviewRenderer renderer_, coarseRenderer_;
  PreviewPictures loaded_, coarse_;
  RenderedPreview last_;  ///< of all pixels
  RawDevelopmentSettings development_;
  BitmapPool pool_;
};
