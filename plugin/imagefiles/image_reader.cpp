/*
 * Does the work that all image formats share, around the few operations that each format supplies.
 * `readInfo` fills the record on which everything else depends; `beginReading` then prepares the
 * gamma curve and the colour transform, and `readRows` has the format decode bands of rows and
 * converts them to the depth, columns and channels asked for. Thumbnails come from stored pictures
 * or from the same row path. Exceptions of a format are turned into results by `resultOf`, so
 * metadata questions that fail simply find nothing.
 */
#include "imagefiles/image_reader.h"

#include <lcms2.h>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>
#include <new>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/reader_result.h"
#include "imagefiles/tags/source_tags.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"
#include "imaging/image.h"
#include "imaging/parallel_rows.h"

namespace {

// A longer side is reported as a lack of memory.
constexpr std::int64_t longestSide = 1'000'000;
constexpr std::size_t bandSamples = 1 << 21;  ///< converted at a time

// Both ends of the range are kept: 255 * 257 = 65,535, and 65,535 >> 8 = 255.
template <class Output, class Stored>
Output convertSample(Stored sample) {
  if constexpr (sizeof(Output) > sizeof(Stored)) return Output(sample * 257);
  if constexpr (sizeof(Output) < sizeof(Stored)) return Output(sample >> 8);
  return Output(sample);
}

/// The largest part of the bounds with the shape of a picture, in their middle.
Rect fitSizeInRect(int width, int height, const Rect& bounds) {
  // The bounds must start at 0, 0, as right and bottom serve as width and height. A picture of
  // 3000 by 2000 in 160 by 120 has the scale 0.0533 and a height of 106.7, so the result runs from
  // row 6 to 114.
  const double scale = std::min(double(bounds.right) / width, double(bounds.bottom) / height);
  const int left = int((bounds.right - width * scale) / 2), top = int((bounds.bottom - height * scale) / 2);
  return {left, top, bounds.right - left, bounds.bottom - top};
}

void swapRedAndBlue(Bitmap& picture) {
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) std::swap(picture.pixel(x, y)[0], picture.pixel(x, y)[2]);
  }
}

/// EXIF has no number for Adobe RGB: cameras say "uncalibrated" and name the rule "R03".
std::optional<int> readExifColorSpace(CblImageReader& reader) {
  // A missing tag differs from "uncalibrated" as well, so nothing is returned for it.
  const auto space = reader.readTagDirectory().getTagValueAsInt(Tag::colorSpace);
  if (space != ExifColorSpace::uncalibrated) return space;
  const auto rule = reader.readTagValue(Tag::interoperabilityPointer, Tag::interoperabilityIndex);
  return rule && rule->text() == "R03" ? std::optional<int>(ExifColorSpace::adobeRgb) : space;
}

std::string describeProfile(std::span<const std::byte> bytes) {
  std::string text;
  // An empty or unreadable profile gives no handle, and the text stays empty.
  if (const cmsHPROFILE profile = cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size()))) {
    char buffer[256] = {};
    cmsGetProfileInfoASCII(profile, cmsInfoDescription, "en", "US", buffer, sizeof buffer);
    text = buffer;
    cmsCloseProfile(profile);
  }
  return text;
}

}  // namespace

// Null also lets `convertRows` decode straight into the caller's memory when the shapes agree.
std::unique_ptr<InputTransform> ReaderColors::buildInputTransform(bool, std::span<const std::byte>) const {
  return nullptr;
}

std::vector<std::byte> ReaderColors::defaultProfile(int) const {
  return {};
}

std::vector<std::uint16_t> ReaderColors::gammaCurve(double gamma) const {
  // An empty curve makes `convertRow` skip the step.
  if (std::abs(gamma - 1) < 1e-6) return {};
  std::vector<std::uint16_t> curve(65536);
  for (std::size_t i = 0; i < curve.size(); ++i) {
    // The ends stay at 0 and 65,535. With a gamma of 2 the value 16,384 becomes 32,768.
    curve[i] = std::uint16_t(std::lround(65535 * std::pow(double(i) / 65535, 1 / gamma)));
  }
  return curve;
}

CblImageReader::CblImageReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings)
    : stream_(std::move(stream)), settings_(std::move(settings)) {}

// Takes 64 bits so that a format can check sizes from a file before it narrows them to `int`.
void CblImageReader::checkSize(std::int64_t width, std::int64_t height) {
  if (width < 1) throw ReaderError(ReaderResult::noColumns);
  if (height < 1) throw ReaderError(ReaderResult::noRows);
  if (width > longestSide || height > longestSide) throw ReaderError(ReaderResult::noMemory);
}

ReaderResult CblImageReader::readInfo() {
  // Clearing must come before `parseInfo`, which may set the profile and the transfer function
  // itself. After a failure the width stays 0, and by this `beginReading` and `drawThumbnail` know
  // that there is nothing to read.
  info_ = {};
  profile_.clear();
  transferFunction_.clear();
  return resultOf([&] {
    ImageInfoRecord info = parseInfo();
    checkSize(info.width, info.height);
    info_ = std::move(info);
  });
}

bool CblImageReader::setDecodeRegion(Rect&, int, int) {
  return false;
}

ReaderResult CblImageReader::beginReading() {
  if (info_.width == 0) return ReaderResult::failed;
  return resultOf([&] {
    // The file's own gamma wins over the setting. Samples of gamma 1.0 with an active gamma of 2.2
    // get a curve of 2.2; equal gammas give 1 and so no curve.
    const double gamma = info_.gamma > 0 ? info_.gamma : settings_.imageGamma;
    if (isSixteenBitSource()) gammaCurve_ = settings_.colors->gammaCurve(settings_.activeGamma / gamma);
    // A grey picture is announced as such, though its transform still works on three channels.
    inputTransform_ = settings_.colors->buildInputTransform(info_.samplesPerPixel < 3, getProfileData());
    startDecoding();
  });
}

// The info and the profile are kept, so `beginReading` may follow again without another
// `readInfo`.
void CblImageReader::endReading() {
  stopDecoding();
  inputTransform_.reset();
  band_ = {};
}

ReaderResult CblImageReader::readRows(int firstRow, int firstColumn, ImageView<std::uint8_t> lines,
                                      int channel) {
  return readRowsAs(firstRow, firstColumn, lines, channel);
}

ReaderResult CblImageReader::readRows(int firstRow, int firstColumn, ImageView<std::uint16_t> lines,
                                      int channel) {
  return readRowsAs(firstRow, firstColumn, lines, channel);
}

template <class Output>
ReaderResult CblImageReader::readRowsAs(int firstRow, int firstColumn, ImageView<Output> lines, int channel) {
  // The sizes are subtracted on the right so that a large first row can't overflow the sum. Before
  // a successful `readInfo` the width is 0 and every request fails here.
  const bool inside = firstRow >= 0 && lines.rows > 0 && firstRow <= info_.height - lines.rows &&
                      firstColumn >= 0 && lines.width > 0 && firstColumn <= info_.width - lines.width;
  constexpr int mostChannels = 4;
  // A grey picture has one stored channel but may be asked for several. A colour picture is held
  // to its own count: with 3 channels, three from channel 1 on are refused, as 1 + 3 > 3.
  const int channels = info_.samplesPerPixel > 1 ? info_.samplesPerPixel : mostChannels;
  if (!inside || channel < 0 || channel + lines.channels > channels) return ReaderResult::badData;
  return resultOf([&] {
    if (isSixteenBitSource()) {
      convertRows<std::uint16_t>(firstRow, firstColumn, lines, channel);
    } else {
      convertRows<std::uint8_t>(firstRow, firstColumn, lines, channel);
    }
  });
}

template <class Stored, class Output>
void CblImageReader::convertRows(int firstRow, int firstColumn, ImageView<Output> lines, int channel) {
  // The full width leaves 0 as the only first column that passed the check. Gamma needn't be
  // tested, because the curve is used only on the way from 16 to 8 bits.
  const bool asStored = std::is_same_v<Stored, Output> && lines.width == info_.width &&
                        lines.channels == info_.samplesPerPixel && !inputTransform_;
  const std::size_t rowSamples = std::size_t(info_.width) * std::size_t(info_.samplesPerPixel);
  // A row of 6000 pixels with 3 channels has 18,000 samples, so a band has 116 rows. A row longer
  // than a whole band still gets one.
  const int bandRows = int(std::clamp(bandSamples / rowSamples, std::size_t(1), std::size_t(lines.rows)));
  // Counted in 16-bit elements for both depths, so rows of 8 bits fill only half. The buffer never
  // shrinks between calls.
  if (!asStored) band_.resize(std::max(band_.size(), std::size_t(bandRows) * rowSamples));
  for (int done = 0; done < lines.rows; done += bandRows) {
    const int rows = std::min(bandRows, lines.rows - done);
    // Decided at compile time, because with differing types `decodeRows` would pick the overload
    // for the wrong depth.
    if constexpr (std::is_same_v<Stored, Output>) {
      if (asStored) {
        decodeRows(firstRow + done, lines.band(done, rows));
        continue;
      }
    }
    const ImageView<Stored> stored(reinterpret_cast<Stored*>(band_.data()), rows, info_.width,
                                   info_.samplesPerPixel);
    // Decoding stays on this thread and in rising order, since it uses the stream. Only the
    // conversion is shared out, as each row there depends on no other.
    decodeRows(firstRow + done, stored);
    parallelRows(
        rows, [&](int y) { convertRow(stored.band(y, 1), firstColumn, lines.band(done + y, 1), channel); });
  }
}

/// Takes one row from what is stored to what was asked for.
template <class Stored, class Output>
void CblImageReader::convertRow(ImageView<Stored> stored, int firstColumn, ImageView<Output> line,
                                int channel) const {
  // Declared outside the block because `stored` may refer to its memory until the end.
  Image<Stored> spread;
  // The transform expects red, green and blue, so a grey row is copied into three planes first.
  if (inputTransform_ && stored.channels == 1) {
    spread = Image<Stored>(1, stored.width, 3);
    for (int i = 0; i < 3; ++i) std::ranges::copy(stored.row(0), spread.view().plane(0, i).begin());
    stored = spread.view();
  }
  const bool color = stored.channels >= 3;
  // A fourth channel isn't a colour: it is left out of the gamma and the transform, but can still
  // be delivered below.
  const ImageView<Stored> rgb(stored.data, 1, stored.width, std::min(stored.channels, 3));
  // Works in place on the decoded band. It must come before the transform, which then receives
  // samples in the active gamma. Callers that ask for 16 bits get them without the curve.
  if constexpr (sizeof(Stored) > sizeof(Output)) {
    if (!gammaCurve_.empty())
      for (Stored& sample : rgb.row(0)) sample = gammaCurve_[sample];
  }
  if (inputTransform_) inputTransform_->convert(rgb);

  for (int i = 0; i < line.channels; ++i) {
    const int delivered = channel + i;
    // Without a transform, each channel asked for from a grey row takes plane 0. For colour, one
    // line channel with `channel` 2 gets blue.
    const auto source = stored.plane(0, color ? delivered : 0).subspan(std::size_t(firstColumn));
    const auto out = line.plane(0, i);
    for (std::size_t x = 0; x < out.size(); ++x) out[x] = convertSample<Output>(source[x]);
  }
}

// A format overrides the overload for each depth it can store; a call for another depth ends here.
void CblImageReader::decodeRows(int, ImageView<std::uint8_t>) {
  throw ReaderError(ReaderResult::badDepth);
}
void CblImageReader::decodeRows(int, ImageView<std::uint16_t>) {
  throw ReaderError(ReaderResult::badDepth);
}

bool CblImageReader::drawThumbnail(Bitmap& target, ThumbnailSource source) {
  if (target.isEmpty() || info_.width == 0) return false;
  // A drawing that throws counts as not drawn, so the next source gets its turn. It also makes
  // sure that `endReading` below is reached.
  const auto isDrawnBy = [&](bool (CblImageReader::*draw)(Bitmap&)) {
    bool drawn = false;
    resultOf([&] { drawn = (this->*draw)(target); });
    return drawn;
  };
  // The thumbnail of a changed picture may be that of the former one; camera files are never changed.
  if (source == ThumbnailSource::embeddedOnly || isCameraRaw()) {
    if (isDrawnBy(&CblImageReader::drawEmbeddedThumbnail)) return true;
    if (isDrawnBy(&CblImageReader::drawPhotoshopThumbnail)) return true;
  }
  // For embedded thumbnails only, the search ends here without decoding any pixels.
  if (source == ThumbnailSource::embeddedOnly || beginReading() != ReaderResult::done) return false;
  const bool drawn = isDrawnBy(&CblImageReader::drawThumbnailFromPixels);
  endReading();
  return drawn;
}

// The resource with red and blue swapped is tried first, and the ordinary one only when it is
// missing.
bool CblImageReader::drawPhotoshopThumbnail(Bitmap& target) {
  constexpr std::size_t headerSize = 28;
  bool swapped = true;
  auto resource = getImageResource(ImageResourceId::thumbnailWithRedAndBlueSwapped);
  if (!resource) {
    swapped = false;
    resource = getImageResource(ImageResourceId::thumbnail);
  }
  // The JPEG data follow the header, so there must be at least one byte more.
  if (!resource || resource->data.size() <= headerSize) return false;
  Bitmap picture = readJpegBitmap(std::span(resource->data).subspan(headerSize));
  if (swapped) swapRedAndBlue(picture);
  return drawStoredThumbnail(picture, target);
}

bool CblImageReader::drawStoredThumbnail(const Bitmap& thumbnail, Bitmap& target) {
  // Compares the longer sides: 160 pixels are refused for a target of 256, and equal lengths are
  // accepted. False sends the caller on to its next source.
  if (std::max(thumbnail.width(), thumbnail.height()) < std::max(target.width(), target.height()))
    return false;
  // Programs that turn the pixels often leave the thumbnail as it was.
  if (thumbnail.width() > thumbnail.height() && info_.width < info_.height) return false;
  if (thumbnail.width() < thumbnail.height() && info_.width > info_.height) return false;
  const Bitmap picture = convertBitmapDepth(thumbnail, target.bitsPerPixel());
  // Cameras fill thumbnails up with black bars to a shape that isn't the picture's.
  const Rect withoutBars = fitSizeInRect(info_.width, info_.height, picture.bounds());
  // Only the part with the picture's shape is stretched, which cuts the bars off.
  stretchDibIntoDib(picture, withoutBars, target, target.bounds());
  return true;
}

/// Takes about twice as many rows and columns as the target has.
bool CblImageReader::drawThumbnailFromPixels(Bitmap& target) {
  // With 4000 rows and a target of 200 the step is 10, which gives 400 rows. For 300 rows the
  // division yields 0, so the step is held at 1.
  const int rowStep = std::max(1, info_.height / target.height() / 2);
  const int columnStep = std::max(1, info_.width / target.width() / 2);
  Bitmap picture(info_.width / columnStep, info_.height / rowStep, target.bitsPerPixel());
  std::vector<std::uint8_t> samples(std::size_t(info_.width) * 3);
  const ImageView<std::uint8_t> line(samples.data(), 1, info_.width, 3);
  for (int y = 0; y < picture.height(); ++y) {
    // A file that is cut off still shows its upper part.
    if (readRows(y * rowStep, 0, line) != ReaderResult::done) {
      // A failure in the first row leaves nothing to show.
      if (y == 0) return false;
      break;
    }
    for (int x = 0; x < picture.width(); ++x) {
      const int column = x * columnStep;
      for (int channel = 0; channel < 3; ++channel) {
        picture.pixel(x, y)[channel] = line.plane(0, channel)[std::size_t(column)];
      }
    }
  }
  stretchDibIntoDib(picture, picture.bounds(), target, target.bounds());
  return true;
}

std::span<const std::byte> CblImageReader::getProfileData() {
  // The embedded profile comes first. A default one is stored in its place, so later calls return
  // it until `readInfo` clears it; the returned span refers to that member.
  if (profile_.empty() && wantsDefaultProfile()) {
    if (const auto space = readExifColorSpace(*this)) profile_ = settings_.colors->defaultProfile(*space);
  }
  return profile_;
}

std::string CblImageReader::getProfileDescription() {
  return describeProfile(getProfileData());
}

const CblTagDirectory& CblImageReader::readTagDirectory() {
  // The directory exists before it is filled, so later calls return it without another look at the
  // stream, even when it stayed empty.
  if (!tags_) readExifFromStream(tags_.emplace(), *stream_);
  return *tags_;
}

std::unique_ptr<TiffMetadata> CblImageReader::openMetadata() {
  return nullptr;
}

// Without metadata the question is never asked, and an exception is swallowed. Callers must
// therefore set their result to "nothing" beforehand.
template <class Question>
void CblImageReader::askMetadata(const Question& question) {
  resultOf([&] {
    if (const auto metadata = openMetadata()) question(*metadata);
  });
}

std::optional<TagEntry> CblImageReader::readTagValue(std::uint16_t directoryTag, std::uint16_t tag) {
  std::optional<TagEntry> value;
  askMetadata([&](const TiffMetadata& metadata) { value = metadata.readTagValue(directoryTag, tag); });
  return value;
}

// Fields keep what the caller put there when the format has no metadata.
void CblImageReader::readExifFields(std::span<ExifField> fields) {
  askMetadata([&](const TiffMetadata& metadata) { metadata.readExifFields(fields); });
}

std::optional<ImageResource> CblImageReader::getImageResource(int id) {
  std::optional<ImageResource> resource;
  resultOf([&] { resource = findImageResource(readImageResources(), id); });
  return resource;
}

MetadataBlocks CblImageReader::getMetadataBlocks() {
  MetadataBlocks blocks;
  // Assigned only after the whole reading succeeded, so a failure yields empty blocks rather than
  // half of them.
  resultOf([&] { blocks = readMetadataBlocks(); });
  return blocks;
}

MetadataBlocks CblImageReader::readMetadataBlocks() {
  MetadataBlocks blocks;
  blocks.imageResources = readImageResources();
  // The IPTC data are delivered twice: on their own and still inside the resource block.
  if (auto iptc = findImageResource(blocks.imageResources, ImageResourceId::iptc))
    blocks.iptc = std::move(iptc->data);
  return blocks;
}
