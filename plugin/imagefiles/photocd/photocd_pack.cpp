/*
 * Finds the pictures of an image pack by their fixed positions and builds the largest one. The
 * constructor picks the largest whole picture that the file holds in full and notes where
 * differences begin. `decode` starts from that picture and, for each noted position, doubles it
 * and adds the differences. Colour conversion and turning come last, because the differences count
 * stored rows and change luminance and chroma.
 */
#include "imagefiles/photocd/photocd_pack.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "imagefiles/photocd/photocd_differences.h"
#include "imaging/parallel_rows.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/byte_reader.h"

// Until they become red, green, blue, the pixels of a bitmap here are luminance and two chromas.

namespace {

constexpr std::size_t headerBytes = 31, sectorBytes = 2048;
constexpr std::size_t rotationPosition = 0xE02;
constexpr std::size_t firstDifferences = 794624;
/// The gap reaches from the end of the first differences to the second ones.
constexpr std::size_t gapBytes = 24576;

/// Two rows of luminance are followed by a row of each chroma, which serves both at half the width.
Bitmap readStoredPicture(ByteReader pack, int width, int height) {
  Bitmap picture(width, height, 24);
  const auto columns = std::size_t(width);
  for (int y = 0; y < height; y += 2) {
    // Each pass takes 3 bytes per column: two rows of luminance, then both chromas in one run. For
    // 192 columns that is 384 and 192 bytes.
    const auto luminance = pack.bytes(2 * columns), chroma = pack.bytes(columns);
    for (const int lower : {0, 1}) {
      std::uint8_t* pixel = picture.row(y + lower).data();
      for (std::size_t x = 0; x < columns; ++x, pixel += 3) {
        pixel[0] = std::uint8_t(luminance[std::size_t(lower) * columns + x]);
        pixel[1] = std::uint8_t(chroma[x / 2]);
        // The second chroma starts halfway through the run: with 192 columns, x = 5 reads byte 98,
        // while the first chroma reads byte 2.
        pixel[2] = std::uint8_t(chroma[(columns + x) / 2]);
      }
    }
  }
  return picture;
}

/// Twice the width and height; new pixels lie halfway between their neighbours.
Bitmap doublePicture(const Bitmap& picture) {
  Bitmap doubled(picture.width() * 2, picture.height() * 2, 24);
  const int samples = picture.width() * 3;
  parallelRows(picture.height(), [&](int y) {
    const std::uint8_t* row = picture.row(y).data();
    const std::uint8_t* below = picture.row(std::min(y + 1, picture.height() - 1)).data();
    std::uint8_t *upper = doubled.row(2 * y).data(), *lower = doubled.row(2 * y + 1).data();
    for (int i = 0; i < samples; ++i) {
      // The last pixel of a row has no right neighbour and stands in for it, as the last row does
      // for the one below.
      const int beside = i + 3 < samples ? i + 3 : i;
      // Sample 4 belongs to pixel 1 and goes to 7, the same sample of pixel 2 in the doubled row.
      const int out = i / 3 * 6 + i % 3;
      upper[out] = row[i];
      upper[out + 3] = std::uint8_t((row[i] + row[beside] + 1) / 2);
      lower[out] = std::uint8_t((row[i] + below[i] + 1) / 2);
      lower[out + 3] = std::uint8_t((row[i] + row[beside] + below[i] + below[beside] + 2) / 4);
    }
  });
  return doubled;
}

/// What the values of a PhotoYCC pixel add to its primary colours.
struct ColorTables {
  std::array<int, 256> luminance, chroma1ToGreen, chroma1ToBlue, chroma2ToRed, chroma2ToGreen;

  // Chromas 156 and 137 add nothing, so such a pixel is grey: luminance 137 gives int(192.8) = 192
  // in red, green and blue.
  ColorTables() {
    for (int i = 0; i < 256; ++i) {
      const auto entry = std::size_t(i);
      luminance[entry] = int(i * 1.407488);
      chroma1ToGreen[entry] = int((i - 156) * -0.3954176);
      chroma1ToBlue[entry] = int((i - 156) * 2.0360448);
      chroma2ToRed[entry] = int((i - 137) * 1.3230336);
      chroma2ToGreen[entry] = int((i - 137) * -0.67392);
    }
  }
};

void convertToRgb(Bitmap& picture) {
  const ColorTables tables;
  const auto clampedByte = [](int value) { return std::uint8_t(std::clamp(value, 0, 255)); };
  parallelRows(picture.height(), [&](int y) {
    std::uint8_t* pixel = picture.row(y).data();
    for (int x = 0; x < picture.width(); ++x, pixel += 3) {
      const int light = tables.luminance[pixel[0]];
      const std::uint8_t chroma1 = pixel[1], chroma2 = pixel[2];
      pixel[0] = clampedByte(light + tables.chroma2ToRed[chroma2]);
      pixel[1] = clampedByte(light + tables.chroma1ToGreen[chroma1] + tables.chroma2ToGreen[chroma2]);
      pixel[2] = clampedByte(light + tables.chroma1ToBlue[chroma1]);
    }
  });
}

Bitmap turnLeft(Bitmap picture, int turns) {
  if (turns == 0) return picture;
  // Left turns are handed on as what is missing to four: 1 becomes 3 and 3 becomes 1.
  return orientBitmap(picture, orientationEntry(0, 0, 4 - turns));
}

bool startsWithOnes(std::span<const std::byte> bytes, std::size_t count) {
  const auto isOnes = [](std::byte byte) { return byte == std::byte(0xFF); };
  return bytes.size() >= count && std::ranges::all_of(bytes.first(count), isOnes);
}

}  // namespace

// The order from small to large matters, as the constructor keeps the last one that fits. The
// first ends at 8192 + 192 * 128 * 3 / 2 = 45056.
const PhotoCdPack::StoredPicture PhotoCdPack::storedPictures[] = {
    {8192, 192, 128}, {47104, 384, 256}, {196608, 768, 512}};

PhotoCdPack::PhotoCdPack(std::vector<std::byte> file) : file_(std::move(file)) {
  const std::span<const std::byte> all(file_);
  if (!startsWithOnes(all, headerBytes)) throw DataError("no PhotoCD image pack");
  for (const StoredPicture& picture : storedPictures) {
    const std::size_t end = picture.position + std::size_t(picture.width * picture.height) * 3 / 2;
    if (all.size() >= end) base_ = picture;
  }
  if (base_.width == 0) throw DataError("PhotoCD image pack is cut off");
  // The size check above guarantees this byte, since the smallest picture ends far behind it.
  leftTurns_ = int(all[rotationPosition]) & 3;
  if (all.size() <= firstDifferences) return;

  differences_.push_back(firstDifferences);
  // They end before a sector that begins with ones.
  std::size_t end = firstDifferences;
  while (end < all.size() && !startsWithOnes(all.subspan(end), 4)) end += sectorBytes;
  // Without such a sector `end` runs to the end of the file or past it, and no second doubling is
  // noted. At least one byte must follow the gap.
  if (end + gapBytes < all.size()) differences_.push_back(end + gapBytes);
}

Bitmap PhotoCdPack::decode() const {
  Bitmap picture = readBase();
  for (const std::size_t position : differences_) {
    // Doubling stands outside the `try`, so the size matches `width()` and `height()` even when
    // the differences fail.
    picture = doublePicture(picture);
    try {
      addPhotoCdDifferences(picture.view(), std::span(file_).subspan(position));
    } catch (const DataError&) {
      // Without them the picture is only softer.
    }
  }
  convertToRgb(picture);
  return turnLeft(std::move(picture), leftTurns_);
}

Bitmap PhotoCdPack::decodeBase() const {
  Bitmap picture = readBase();
  convertToRgb(picture);
  return turnLeft(std::move(picture), leftTurns_);
}

Bitmap PhotoCdPack::readBase() const {
  return readStoredPicture(ByteReader(std::span(file_).subspan(base_.position)), base_.width, base_.height);
}
