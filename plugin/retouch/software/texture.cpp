#include "retouch/software/texture.h"

#include <algorithm>
#include <vector>

#include "imaging/parallel_rows.h"

namespace {

/// The mean of the channels, of 255.
template <class Sample>
Image<std::uint8_t> greyLevelsOf(ImageView<const Sample> image) {
  Image<std::uint8_t> grey(image.rows, image.width, 1);
  parallelRows(image.rows, [&](int y) {
    const Sample *red = image.plane(y, 0).data(), *green = image.plane(y, image.channels / 2).data(),
                 *blue = image.plane(y, image.channels - 1).data();
    std::uint8_t* row = grey.view().row(y).data();
    for (int x = 0, width = image.width; x < width; ++x) {
      row[x] = std::uint8_t((red[x] + green[x] + blue[x]) / (sizeof(Sample) == 1 ? 3 : 3 * 256));
    }
  });
  return grey;
}

/// The sums down each column of a window of rows that moves downwards.
class VarianceProfile {
 public:
  VarianceProfile(ImageView<const std::uint8_t> grey, int window)
      : grey_(grey),
        half_(window / 2),
        rows_(std::min(window, grey.rows)),
        sums_(grey.width),
        squares_(grey.width) {}

  void moveToRow(int y) {
    const int top = std::clamp(y - half_, 0, grey_.rows - rows_);
    if (top_ == bottom_) top_ = bottom_ = top;
    while (bottom_ < top + rows_) addRow(bottom_++, 1);
    while (top_ < top) addRow(top_++, -1);
  }

  /// Near the ends of the row the window narrows, so that it stays centred.
  int textureAt(int x) const {
    const int half = std::min({half_, x, grey_.width - x});
    const int end = std::min(x + half + (x < half_ ? 1 : 0), grey_.width);
    int sum = 0, squares = 0;
    for (int column = x - half; column < end; ++column) sum += sums_[column], squares += squares_[column];
    const int count = (end - x + half) * rows_, mean = sum / count;
    return std::min((squares - count * mean * mean) / (count * 10), 255);
  }

 private:
  void addRow(int y, int sign) {
    const std::uint8_t* row = grey_.row(y).data();
    for (int x = 0, width = grey_.width; x < width; ++x) {
      sums_[x] += sign * row[x];
      squares_[x] += sign * row[x] * row[x];
    }
  }

  ImageView<const std::uint8_t> grey_;
  int half_, rows_, top_ = 0, bottom_ = 0;
  std::vector<int> sums_, squares_;
};

}  // namespace

template <class Sample>
void confirmCandidates(ImageView<const Sample> image, int window, int strength, DefectMap& map) {
  const Image<std::uint8_t> grey = greyLevelsOf(image);
  parallelRowGroups(image.rows, 64, [&](int first, int end) {
    VarianceProfile profile(grey.view(), window);
    for (int y = first; y < end; ++y) {
      profile.moveToRow(y);
      const auto codes = map.view().row(y);
      forEachCode(codes, DefectCode::defect, [&](int x) {
        if (profile.textureAt(x) >= strength) codes[x] = DefectCode::texture;
      });
    }
  });
}

template void confirmCandidates(ImageView<const std::uint8_t>, int, int, DefectMap&);
template void confirmCandidates(ImageView<const std::uint16_t>, int, int, DefectMap&);
