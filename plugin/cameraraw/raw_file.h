#pragma once

#include <libraw.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "cameraraw/raw_picture.h"
#include "platform/progress.h"

/// An open camera file, with LibRaw set up for linear colours. It is too large for the stack.
class RawFile : private LibRaw {
 public:
  enum class Size { full, half };
  /// The result is null when LibRaw doesn't know the file.
  static std::unique_ptr<RawFile> open(const std::string& path, Size size = Size::full);

  bool isDng() const { return imgdata.idata.dng_version != 0; }
  bool hasMosaic() const { return imgdata.idata.filters != 0; }
  std::int64_t samplesStart() const { return libraw_internal_data.unpacker_data.data_offset; }
  /// With white level and damage once the file is decoded.
  const RawCameraRecord& camera() const { return camera_; }
  /// Nothing can be decoded afterwards.
  RawCameraRecord identify();

  /// Reports the first `share` of the progress. Throws `ReaderError`.
  void decode(Progress& progress, double share);
  int decodedWidth() const { return imgdata.sizes.width; }
  int decodedHeight() const { return imgdata.sizes.height; }
  /// One colour of a decoded row. Beyond the picture its edge is repeated.
  void readPlane(int y, int channel, std::span<std::uint16_t> samples) const;

  /// The result is null when there is none. It lives as long as this object.
  const libraw_thumbnail_t* unpackThumbnail();

 private:
  RawFile() = default;
  void describeCamera();
  /// An interrupted copy leaves zeros in place of what is missing. No sensor reads whole rows of them.
  bool endsInZeros() const;
  /// LibRaw's step that balances the sensor's samples: the last moment at which they can be measured.
  void scale_colors_loop(float factors[4]) override;
  /// That step for samples whose black has been taken away already.
  void scaleOnAllProcessors(const float* factors);
  void measureWhiteLevel();
  /// Where the camera's colours stay, all that this step does is to count a histogram that nobody reads.
  void convert_to_rgb_loop(float matrix[3][4]) override;
  /// What undoes LibRaw's balance.
  float unbalancing(int channel) const;

  /// LibRaw's unpackers for some makers don't notice that the file ends before its samples do.
  class Stream : public LibRaw_bigfile_datastream {
   public:
    using LibRaw_bigfile_datastream::LibRaw_bigfile_datastream;
    int read(void* target, size_t size, size_t count) override;
    /// How often the file had ended before.
    int emptyReads() const { return emptyReads_; }

   private:
    std::atomic<int> emptyReads_ = 0;
  };

  std::unique_ptr<Stream> stream_;
  RawCameraRecord camera_;
  bool hasFourColors_ = false;
};
