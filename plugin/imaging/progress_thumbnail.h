#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"
#include "imaging/image_view.h"

/// A thumbnail is made of every `factor`-th pixel of every `factor`-th row of the image.
struct ThumbnailSize {
  int factor = 1;
  int width = 0, height = 0;
};

struct ThumbnailLimits {
  std::int64_t pixels = 0;    ///< the size comes as near to this as it can
  int width = 0, height = 0;  ///< of the thumbnail as it is shown
};

/// `turned` exchanges width and height for the limits only.
ThumbnailSize computeThumbnailLayout(int imageWidth, int imageHeight, bool turned,
                                     const ThumbnailLimits& limits);

/// What the samples of a row are. Three channels are red, green and blue.
struct ThumbnailRows {
  enum class Channel { all, red, green, blue };

  SampleLayout layout = SampleLayout::interleaved;
  Channel only = Channel::all;  ///< which colour rows with one channel show; `all` makes them grey
  bool inverted = false;
  std::span<const std::uint8_t> curve = {};  ///< 256 values that the picture is sent through
};

/// A small picture of an image that grows while the rows of the image pass by. What hasn't come yet is
/// transparent.
class ProgressThumbnail {
 public:
  /// The area is the one in which the picture will be shown.
  ProgressThumbnail(int imageWidth, int imageHeight, bool turned, int areaWidth, int areaHeight);

  /// Takes a band that begins with row `firstRow` of the image. It answers true when the picture has grown.
  /// Sample is std::uint8_t or std::uint16_t.
  template <class Sample>
  bool addRows(SourceView<Sample> band, int firstRow, const ThumbnailRows& rows);

  const Bitmap& picture() const { return picture_; }

 private:
  ThumbnailSize size_;
  Bitmap picture_;
};

/// A thumbnail in the image's own samples, for files that hold one.
template <class Sample>
struct SampledThumbnail {
  int width = 0, height = 0, channels = 0;
  std::vector<Sample> samples;  ///< pixel after pixel
};

template <class Sample>
class ThumbnailCollector {
 public:
  /// An image with at most `minimum` pixels gets no thumbnail; the others get one of about `budget`.
  ThumbnailCollector(int imageWidth, int imageHeight, int channels, bool turned, std::int64_t minimum,
                     std::int64_t budget);

  void addRows(SourceView<Sample> band, int firstRow, const ThumbnailRows& rows);

  /// The thumbnail, mirrored and turned; nothing for a small image.
  std::optional<SampledThumbnail<Sample>> finish(const OrientationEntry& orientation) const;

 private:
  ThumbnailSize size_;
  SampledThumbnail<Sample> thumbnail_;
};
