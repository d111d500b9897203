/*
 * Judges whether a JPEG 2000 file can be shown as grey or RGB of up to 16 bits, picks how far to
 * reduce it, and passes decoded rows on. Both setDecodeRegion and parseInfo read the boxes first,
 * because openDecoder takes the place of the codestream from them. A region set beforehand fixes
 * the reduction too; otherwise parseInfo derives it from the settings. startDecoding hands both to
 * a new decoder, which serves decodeRows until stopDecoding drops it.
 */
#include "imagefiles/jpeg2000/jpeg2000_reader.h"

#include <cmath>
#include <string_view>

#include "imagefiles/jpeg2000/jpeg2000_decoder.h"

namespace {

/// The last reduction at which the region isn't smaller than wanted in both directions. Stops as soon as one
/// side is small enough.
int chooseReduction(const Jpeg2000Decoder& decoder, const Rect& region, int width, int height) {
  if (width <= 0 && height <= 0) return 0;
  for (int reduction = 0;; ++reduction) {
    const Rect reduced = decoder.reducedRegion(region, reduction);
    const int columns = rectWidth(reduced), rows = rectHeight(reduced);
    // Of 400 by 300 with 90 by 70 wanted, reduction 2 gives 100 by 75 and the search goes on; 3
    // gives 50 by 38, smaller both ways, so 2 is returned. With 100 by 100 wanted it ends at 100
    // by 75, since one side still suffices.
    if (columns > width && rows > height && reduction < decoder.reductions()) continue;
    // Rounding can leave a thin region without columns or rows, so an empty result steps back as
    // well.
    const bool tooSmall = (columns < width && rows < height) || columns == 0 || rows == 0;
    return tooSmall && reduction > 0 ? reduction - 1 : reduction;
  }
}

/// The colour space that an ICC profile starts from, such as "RGB ".
std::string_view profileColorSpace(std::span<const std::byte> profile) {
  constexpr std::size_t headerBytes = 128, colorSpace = 16;
  // A profile without a full header gives an empty view, which matches none of the names compared
  // below.
  if (profile.size() < headerBytes) return {};
  return {reinterpret_cast<const char*>(profile.data()) + colorSpace, 4};
}

bool hasGreyOrRgb(const Jp2Boxes& boxes) {
  constexpr std::uint32_t sRgb = 16, grey = 17;
  const std::string_view profileSpace = profileColorSpace(boxes.profile);
  if (boxes.hasPalette) return false;
  switch (boxes.colorMethod) {
    case Jp2Boxes::ColorMethod::none:
      return true;
    case Jp2Boxes::ColorMethod::enumerated:
      return boxes.colorSpace == sRgb || boxes.colorSpace == grey;
    case Jp2Boxes::ColorMethod::restrictedProfile:
      return profileSpace == "RGB " || profileSpace == "GRAY";
    case Jp2Boxes::ColorMethod::anyProfile:
      return profileSpace == "RGB ";
  }
  return false;
}

int pixelsPerInch(double pixelsPerMeter) {
  // 11811 pixels per metre give 299.9994, hence 300. The range is tested before the conversion to
  // int; zero, huge values and NaN all fail it and become 72.
  const double resolution = std::round(pixelsPerMeter * 2.54 / 100);
  return resolution >= 1 && resolution < 1e6 ? int(resolution) : 72;
}

}  // namespace

CblJpeg2000Reader::CblJpeg2000Reader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings)
    : CblImageReader(std::move(stream), std::move(settings)) {}

// Stands here because the header only declares Jpeg2000Decoder, and unique_ptr needs the whole
// type to delete it.
CblJpeg2000Reader::~CblJpeg2000Reader() = default;

std::unique_ptr<Jpeg2000Decoder> CblJpeg2000Reader::openDecoder() {
  return std::make_unique<Jpeg2000Decoder>(stream(), boxes_.codestreamPosition, boxes_.codestreamLength);
}

bool CblJpeg2000Reader::setDecodeRegion(Rect& region, int width, int height) try {
  boxes_ = readJp2Boxes(stream());
  const auto decoder = openDecoder();
  // The region may reach past the picture; only a region wholly outside is refused, and then the
  // caller's rectangle stays unchanged.
  const Rect inside = clipRectTo(region, {0, 0, decoder->width(), decoder->height()});
  if (rectWidth(inside) <= 0 || rectHeight(inside) <= 0) return false;
  region_ = inside;
  reduction_ = chooseReduction(*decoder, inside, width, height);
  region = decoder->reducedRegion(inside, reduction_);
  return true;
} catch (const DataError&) {
  return false;
}

ImageInfoRecord CblJpeg2000Reader::parseInfo() {
  try {
    boxes_ = readJp2Boxes(stream());
  } catch (const DataError&) {
    throw ReaderError(ReaderResult::failed);
  }
  // Outside the try block, so damage in the codestream keeps its own error instead of becoming
  // `failed`.
  const auto decoder = openDecoder();
  if (decoder->components() > 3) throw ReaderError(ReaderResult::tooManySamples);
  // Components of different depths report 0 and are refused here too.
  if (decoder->depth() < 1 || decoder->depth() > 16) throw ReaderError(ReaderResult::badDepth);
  if (!hasGreyOrRgb(boxes_)) throw ReaderError(ReaderResult::badColorModel);
  setProfileData(boxes_.profile);

  const Rect all = {0, 0, decoder->width(), decoder->height()};
  if (!region_) reduction_ = chooseReduction(*decoder, all, settings().minimumSize, settings().minimumSize);
  const Rect reduced = decoder->reducedRegion(region_.value_or(all), reduction_);
  ImageInfoRecord info;
  info.width = rectWidth(reduced);
  info.height = rectHeight(reduced);
  // Two components are grey with alpha, of which only the grey is delivered.
  info.samplesPerPixel = decoder->components() == 3 ? 3 : 1;
  info.bitsPerSample = decoder->depth();
  info.xResolution = pixelsPerInch(boxes_.xPixelsPerMeter);
  info.yResolution = pixelsPerInch(boxes_.yPixelsPerMeter);
  return info;
}

void CblJpeg2000Reader::startDecoding() {
  decoder_ = openDecoder();
  decoder_->setRegion(region_.value_or(Rect{0, 0, decoder_->width(), decoder_->height()}), reduction_);
}

void CblJpeg2000Reader::stopDecoding() {
  decoder_.reset();
}

void CblJpeg2000Reader::decodeRows(int firstRow, ImageView<std::uint8_t> lines) {
  decoder_->readRows(firstRow, lines);
}
void CblJpeg2000Reader::decodeRows(int firstRow, ImageView<std::uint16_t> lines) {
  decoder_->readRows(firstRow, lines);
}
