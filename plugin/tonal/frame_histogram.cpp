#include "tonal/frame_histogram.h"

#include "imaging/parallel_rows.h"
#include "tonal/frame_place.h"

namespace {

constexpr int pixelsOfQuickCount = 400000;
constexpr std::array tables = {&DibHistograms::red, &DibHistograms::green, &DibHistograms::blue,
                               &DibHistograms::luminance, &DibHistograms::average};

struct Total {
  DibHistograms counts;

  Total& operator+=(const Total& other) {
    for (const auto table : tables) {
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
  const int rows = rectHeight(place.rect);
  const int step = request.isQuick ? std::max(rows * rectWidth(place.rect) / pixelsOfQuickCount, 1) : 1;
  const auto countRow = [&](int row, Total& total) {
    const int y = place.rect.top + row * step;
    const auto [first, last] = place.spanOfRow(y);
    buildDibHistograms(*bitmap, {{first, y, last, y + 1}}, frame.invert != 0, lightness, total.counts);
  };
  DibHistograms counts = sumOverRows<Total>((rows + step - 1) / step, countRow).counts;
  for (const auto table : tables) {
    for (std::uint32_t& count : counts.*table) count *= std::uint32_t(step);
  }
  return counts;
}
