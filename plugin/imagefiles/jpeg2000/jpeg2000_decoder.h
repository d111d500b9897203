#pragma once

#include <openjpeg.h>

#include <cstdint>
#include <memory>

#include "imaging/image_view.h"
#include "platform/files/stream.h"
#include "platform/geometry.h"

/// Decodes a JPEG 2000 codestream band by band. Throws `DataError` when it is damaged.
class Jpeg2000Decoder {
 public:
  /// `position` and `length` say where the codestream lies in the stream, which must outlive the decoder.
  Jpeg2000Decoder(CblFileStream& stream, std::int64_t position, std::int64_t length);

  int width() const { return rectWidth(picture_); }
  int height() const { return rectHeight(picture_); }
  int components() const { return int(image_->numcomps); }
  /// Bits per sample; 0 when the components differ.
  int depth() const;
  /// Tells how often the picture can be halved.
  int reductions() const { return reductions_; }

  /// What a part of the picture becomes when the picture is halved `reduction` times.
  Rect reducedRegion(const Rect& region, int reduction) const;
  /// Chooses what `readRows` delivers; comes before the first rows.
  void setRegion(const Rect& region, int reduction);

  /// Fills line-planar rows of the region with all components, stretched to the full range of the samples.
  void readRows(int firstRow, ImageView<std::uint8_t> lines) { readRowsAs(firstRow, lines); }
  void readRows(int firstRow, ImageView<std::uint16_t> lines) { readRowsAs(firstRow, lines); }

 private:
  /// The part of the file that the library reads.
  struct Source {
    CblFileStream& stream;
    std::int64_t begin, length, position;
  };
  template <auto release>
  struct Release {
    template <class Object>
    void operator()(Object* object) const {
      release(object);
    }
  };

  void open(int threads);
  void decodeBand(int row);
  int endOfBand(int firstRow) const;
  template <class Sample>
  void readRowsAs(int firstRow, ImageView<Sample> lines);

  Source source_;
  std::unique_ptr<opj_stream_t, Release<opj_stream_destroy>> stream_;
  std::unique_ptr<opj_codec_t, Release<opj_destroy_codec>> codec_;
  std::unique_ptr<opj_image_t, Release<opj_image_destroy>> image_;  ///< has the samples of the last band

  // Samples stand at every so many places of the codestream's grid. Rectangles count samples, from the start
  // of the grid.
  int columnStep_ = 1, rowStep_ = 1;
  Rect picture_;
  int reductions_ = 0;
  int tileTop_ = 0, tileHeight_ = 0;
  bool singleTile_ = false;

  Rect region_;
  Rect reduced_;  ///< the region in samples of the reduced picture
  int reduction_ = 0;
  int bandFirst_ = 0, bandEnd_ = 0;
};
