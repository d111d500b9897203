#include "tonal/frame_histogram.h"

#include "imaging/parallel_rows.h"
#include "tonal/frame_place.h"

namespace {

struct Total {
  DibHistograms counts;

  Total& operator+=(const Total& other) {
    for (const auto table : {&DibHistograms::red, &DibHistograms::green, &DibHistograms::blue,
                             &DibHistograms::luminance, &DibHistograms::average}) {
      for (std::size_t level = 0; level < 256; ++level)
        (counts.*table)[level] += (other.counts.*table)[level];
    }
    return *this;
  }
};

}  // namespace

DibHistograms FrameHistogram(const PreviewPictures& pictures, const FrameSettings& frame,
                             const HistogramRequest& request) {
  const auto& bitmap = request.fromInput ? pictures.uncorrected : pictures.corrected;
  if (!bitmap) return {};
  const FramePlace place = request.wholePreview
                               ? FramePlace(shrinkByBorder(bitmap->bounds(), request.marginPercent))
                               : FramePlace(frame, pictures.geometry, request.marginPercent);
  if (place.isEmpty()) return {};
  const GreyValue16 lightness = request.lightness ? request.lightness : lightnessOfRgb;
  const auto countRow = [&](int row, Total& total) {
    const int y = place.rect.top + row;
    const auto [first, last] = place.spanOfRow(y);
    buildDibHistograms(*bitmap, {{first, y, last, y + 1}}, frame.invert != 0, lightness, total.counts);
  };
  return sumOverRows<Total>(rectHeight(place.rect), countRow).counts;
}
