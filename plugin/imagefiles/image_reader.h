#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "imagefiles/tags/exif_fields.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/tag_directory.h"
#include "imaging/bitmap.h"
#include "imaging/image_view.h"
#include "platform/data_error.h"
#include "platform/files/stream.h"
#include "platform/geometry.h"

class TiffMetadata;

// `openImageReader` in image_files.h makes the `CblImageReader` for a file. What stands before that class
// here is what a reader is told and what it answers.

/// What came of reading an image. Values from 200 on are the ids of the texts that tell the user.
enum class ReaderResult {
  cancelled = -128,
  done = 0,
  failed = 1,
  missingTag = 200,
  noColumns = 201,
  noRows = 202,
  noSamples = 203,
  tooManySamples = 204,
  badDepth = 205,
  mixedDepths = 206,
  badColorModel = 207,
  badPlanes = 208,
  badCompression = 209,
  noMemory = 210,
  badDataOffsets = 211,
  badDataLengths = 212,
  badData = 215,
  diskFull = 216,
  onlyLayers = 73501,
};

/// Ends an operation of a reader with a result of its own; other `DataError`s end it with `badData`.
class ReaderError : public DataError {
 public:
  explicit ReaderError(ReaderResult why) : DataError("image cannot be read"), result(why) {}
  ReaderResult result;
};

/// What the program itself noted in a file when it scanned the picture; 0 where nothing was noted.
struct StoredScanValues {
  int makerId = 0;
  int modelNumber = 0;
  bool mirrorX = false, mirrorY = false, swapAxes = false;
  bool flag = false;
  DoubleRect area;                     ///< scanned area in inches
  double bedWidth = 0, bedHeight = 0;  ///< whole scan area in inches
  std::int64_t infraredPosition = 0;   ///< where the infrared channel starts in the file
};

struct ImageInfoRecord {
  int width = 0, height = 0;
  int xResolution = 72, yResolution = 72;  ///< pixels per inch
  int samplesPerPixel = 0;                 ///< 1 grey, 3 red-green-blue, 4 with one more channel
  int bitsPerSample = 0;                   ///< as stored; above 8 the rows have 16 bits
  std::string documentName, artist;
  double gamma = 0;           ///< of the stored samples; 0 = not noted
  double scanResolution = 0;  ///< pixels per inch of the scan; 0 = not noted
  StoredScanValues scan;
};

/// Converts rows of one picture to the working space, in place. The rows are line-planar red, green, blue.
/// Several threads may call it at once.
class InputTransform {
 public:
  virtual ~InputTransform() = default;
  virtual void convert(ImageView<std::uint8_t> lines) const = 0;
  virtual void convert(ImageView<std::uint16_t> lines) const = 0;
};

/// What the readers need of colour management. The defaults know no profiles.
class ReaderColors {
 public:
  virtual ~ReaderColors() = default;

  /// It serves a file with this embedded profile, which may be empty, and is null when its rows stay
  /// unchanged. The rows of a grey picture have the same three times.
  virtual std::unique_ptr<InputTransform> buildInputTransform(bool isGrey,
                                                              std::span<const std::byte> profile) const;
  /// The profile that stands for an EXIF colour space: 1 sRGB, 2 Adobe RGB.
  virtual std::vector<std::byte> defaultProfile(int exifColorSpace) const;
  /// 65,536 values that change samples of 16 bits by a gamma; nothing for no change.
  virtual std::vector<std::uint16_t> gammaCurve(double gamma) const;
};

/// What a reader is told when it is made. It keeps a copy, so readers on different threads share nothing.
struct ImageReaderSettings {
  /// JPEG and JPEG 2000 may decode a smaller image as long as one side keeps this length; 0 = full size.
  int minimumSize = 0;
  /// JPEG: go on where the data are wrong or missing; otherwise such rows can't be read.
  bool acceptsDamage = false;
  /// TIFF: take the reduced image when the file has one.
  bool preferReducedImage = false;
  /// TIFF: take files of cyan, magenta, yellow and black too. `colors` must leave these as they are.
  bool allowCmyk = false;
  double activeGamma = 2.2;
  /// Gamma of 16-bit images that carry none.
  double imageGamma = 2.2;
  std::shared_ptr<const ReaderColors> colors = std::make_shared<ReaderColors>();
};

/// Texts and blocks that image editors keep in a file; empty = not there.
struct MetadataBlocks {
  std::string description;
  std::vector<std::byte> iptc;
  std::vector<std::byte> imageResources;
};

enum class ThumbnailSource { any, embeddedOnly };

/// Reads one image file: first `readInfo`, then, for pixels, `beginReading`, `readRows` and `endReading`. One
/// thread uses a reader at a time; any number of readers may work at once.
///
/// A format derives from it and overrides the protected operations, which throw `DataError` or `ReaderError`.
class CblImageReader {
 public:
  CblImageReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings);
  virtual ~CblImageReader() = default;
  CblImageReader(const CblImageReader&) = delete;
  CblImageReader& operator=(const CblImageReader&) = delete;

  bool isOpen() const { return stream_->isOpen(); }
  const std::string& path() const { return stream_->path(); }

  ReaderResult readInfo();
  /// What `readInfo` found.
  const ImageInfoRecord& info() const { return info_; }
  bool isSixteenBitSource() const { return info_.bitsPerSample > 8; }
  virtual bool isCameraRaw() const { return false; }
  /// The pixels come from a reduced image inside the file.
  virtual bool isReducedImage() const { return false; }

  /// Asks for a part of the image, in pixels of the full size, at about the given size. When the answer is
  /// true, the reader delivers nothing else from then on, and `region` is what it became.
  virtual bool setDecodeRegion(Rect& region, int width, int height);

  ReaderResult beginReading();
  /// Delivers whole or cut rows, counted from 0, as line-planar samples. Three channels are red, green and
  /// blue (three times the same for a grey image); one channel is the one that `channel` names, or the grey
  /// value. Rows in rising order are fast; going back may decode from the start.
  ReaderResult readRows(int firstRow, int firstColumn, ImageView<std::uint8_t> lines, int channel = 0);
  ReaderResult readRows(int firstRow, int firstColumn, ImageView<std::uint16_t> lines, int channel = 0);
  void endReading();

  /// Stretches the picture over the whole target, a bitmap of 24 or 32 bits.
  bool drawThumbnail(Bitmap& target, ThumbnailSource source = ThumbnailSource::any);

  /// The embedded ICC profile, else one for the EXIF colour space where the format allows it.
  std::span<const std::byte> getProfileData();
  /// The profile's own name for itself, or nothing.
  std::string getProfileDescription();
  /// Values of TIFF's TransferFunction: one table, or one for each channel.
  std::span<const std::uint16_t> transferFunction() const { return transferFunction_; }

  /// All tags of the file, read at the first call.
  const CblTagDirectory& readTagDirectory();
  /// A tag of the directory that a pointer tag (34665 EXIF, 34853 GPS) leads to; with `tag` 0 the tag
  /// `directoryTag` itself.
  std::optional<TagEntry> readTagValue(std::uint16_t directoryTag, std::uint16_t tag);
  virtual void readExifFields(std::span<ExifField> fields);

  std::optional<ImageResource> getImageResource(int id);
  MetadataBlocks getMetadataBlocks();

 protected:
  /// Reads what `info` holds, the profile and everything that `decodeRows` needs.
  virtual ImageInfoRecord parseInfo() = 0;
  virtual void startDecoding() {}
  /// Fills whole rows with all channels, line-planar, as they are stored: one of the two for each depth. Rows
  /// mostly come in order, some may be left out, and a row before the last one may be asked for again. Other
  /// operations may have moved the stream's position in between.
  virtual void decodeRows(int firstRow, ImageView<std::uint8_t> lines);
  virtual void decodeRows(int firstRow, ImageView<std::uint16_t> lines);
  virtual void stopDecoding() {}

  /// A thumbnail that the format stores ready-made.
  virtual bool drawEmbeddedThumbnail(Bitmap&) { return false; }
  /// A thumbnail made from the pixels; the default reads as few rows as it needs.
  virtual bool drawThumbnailFromPixels(Bitmap& target);

  /// The tags of the file, for the questions above; nullptr when the format has none.
  virtual std::unique_ptr<TiffMetadata> openMetadata();
  /// The default finds the IPTC data among the image resources.
  virtual MetadataBlocks readMetadataBlocks();
  /// The whole Photoshop image-resource block.
  virtual std::vector<std::byte> readImageResources() { return {}; }
  virtual bool wantsDefaultProfile() const { return false; }

  /// Draws a stored thumbnail unless it is smaller than the target.
  bool drawStoredThumbnail(const Bitmap& thumbnail, Bitmap& target);
  /// Throws the result for a side that is 0 or longer than any picture.
  static void checkSize(std::int64_t width, std::int64_t height);

  CblFileStream& stream() { return *stream_; }
  const ImageReaderSettings& settings() const { return settings_; }
  void setProfileData(std::vector<std::byte> profile) { profile_ = std::move(profile); }
  void setTransferFunction(std::vector<std::uint16_t> table) { transferFunction_ = std::move(table); }

 private:
  template <class Output>
  ReaderResult readRowsAs(int firstRow, int firstColumn, ImageView<Output> lines, int channel);
  template <class Stored, class Output>
  void convertRows(int firstRow, int firstColumn, ImageView<Output> lines, int channel);
  template <class Stored, class Output>
  void convertRow(ImageView<Stored> stored, int firstColumn, ImageView<Output> line, int channel) const;
  template <class Question>
  void askMetadata(const Question& question);
  bool drawPhotoshopThumbnail(Bitmap& target);

  std::shared_ptr<CblFileStream> stream_;
  ImageReaderSettings settings_;
  ImageInfoRecord info_;
  std::vector<std::byte> profile_;
  std::vector<std::uint16_t> transferFunction_;
  std::optional<CblTagDirectory> tags_;
  std::unique_ptr<InputTransform> inputTransform_;
  std::vector<std::uint16_t> gammaCurve_;  ///< to the active gamma; empty = no change
  std::vector<std::uint16_t> band_;        ///< rows as they are stored
};
