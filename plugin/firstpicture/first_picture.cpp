/*
 * Draws the start picture, encodes it as a JPEG in memory and stores it in the data folder if no
 * file of that name is there. Painting goes from the distance through the foreground to the chart,
 * and the file is written only once encoding has finished.
 */
#include "firstpicture/first_picture.h"

#include <algorithm>
#include <vector>

#include "colormanagement/profiles/standard_profiles.h"
#include "firstpicture/lake_scene.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "platform/data_error.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"

namespace {

constexpr int firstPictureWidth = 2400, resolution = 300, quality = 96;
constexpr std::uint8_t profileMarker = 0xE2;

std::vector<std::byte> profileSegment() {
  // The length is given because the text contains a zero byte, at which the view would otherwise
  // end. The last two bytes say part 1 of 1, so the whole profile has to fit into a single JPEG
  // segment.
  constexpr std::string_view firstOfOne{"ICC_PROFILE\0\1\1", 14};
  std::vector<std::byte> segment = standardProfile(StandardProfile::sRgb).readWholeProfile();
  const auto head = std::as_bytes(std::span(firstOfOne));
  segment.insert(segment.begin(), head.begin(), head.end());
  return segment;
}

void encode(const Painting& painting, CblFileStream& stream) {
  const auto encoder = createJpegEncoder(stream, {.width = painting.width(),
                                                  .height = painting.height(),
                                                  .quality = quality,
                                                  .xDensity = resolution,
                                                  .yDensity = resolution});
  encoder->writeMarker(profileMarker, profileSegment());
  std::vector<std::uint8_t> row(std::size_t(painting.width()) * 3);
  for (int y = 0; y < painting.height(); ++y) {
    auto sample = row.begin();
    for (int x = 0; x < painting.width(); ++x) {
      const Paint paint = painting.pixel(x, y);
      // Blending can leave 0 to 1, so values are clamped before rounding: 0.5 becomes 128 and 1.2
      // becomes 255.
      for (const float part : {paint.red, paint.green, paint.blue}) {
        *sample++ = std::uint8_t(std::clamp(part, 0.0F, 1.0F) * 255 + 0.5F);
      }
    }
    encoder->writeRow(row);
  }
  encoder->finish();
}

}  // namespace

std::string firstPicturePath() {
  std::string path = joinPath(getAppDataFolder(), "BL_CalImage.jpg");
  // An existing file is used as it is, without a look at its contents.
  return fileExists(path) || writeFirstPicture(path, firstPictureWidth) ? path : "";
}

bool writeFirstPicture(const std::string& path, int width) try {
  // The height is cut to a whole number: 2400 gives 1600, 100 gives 66.
  Painting painting(width, int(float(width) / sceneWidth));
  paintDistance(painting);
  paintForeground(painting);
  paintChart(painting);
  CblMemoryStream jpeg(std::vector<std::byte>{});
  encode(painting, jpeg);
  return writeFile(path, jpeg.contents());
} catch (const DataError&) {
  return false;
}
