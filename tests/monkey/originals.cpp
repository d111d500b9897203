#include "tests/monkey/originals.h"

#include <algorithm>

#include "imagefiles/image_files.h"
#include "imaging/geometry/test_orientation.h"
#include "imaging/image.h"
#include "platform/files/files.h"

namespace {

namespace fs = std::filesystem;
using Pixels = Image<std::uint16_t>;

/// It is empty for what is no picture.
Pixels readPixels(const std::string& path) {
  const auto reader = openImageReader(path);
  if (!reader || reader->readInfo() != ReaderResult::done || reader->beginReading() != ReaderResult::done)
    return {};
  const ImageInfoRecord& info = reader->info();
  Pixels pixels(info.height, info.width, info.samplesPerPixel == 1 ? 1 : 3);
  return reader->readRows(0, 0, pixels.view()) == ReaderResult::done ? std::move(pixels) : Pixels();
}

/// A JPEG picture that was turned is decoded with other roundings. They are smaller than what a new
/// compression would change.
bool isTurned(const Pixels& picture, const Pixels& original, const OrientationEntry& steps) {
  const int mostRounding = steps == OrientationEntry() ? 0 : 4 * 257;
  const Rect bounds{0, 0, original.width(), original.rows()};
  for (int y = 0; y < bounds.bottom; ++y) {
    for (int x = 0; x < bounds.right; ++x) {
      const Point place = orientPoint({x, y}, bounds, steps);
      for (int channel = 0; channel < original.channels(); ++channel) {
        if (std::abs(original.view().plane(y, channel)[std::size_t(x)] -
                     picture.view().plane(place.y, channel)[std::size_t(place.x)]) > mostRounding)
          return false;
      }
    }
  }
  return true;
}

bool hasPixelsOf(const Pixels& picture, const Pixels& original) {
  if (picture.isEmpty() || picture.channels() != original.channels()) return false;
  for (int code = 1; code <= 8; ++code) {
    const OrientationEntry steps = orientationEntry(orientationFromExifCode(code));
    const bool fits = steps.turn ? picture.width() == original.rows() && picture.rows() == original.width()
                                 : picture.width() == original.width() && picture.rows() == original.rows();
    if (fits && isTurned(picture, original, steps)) return true;
  }
  return false;
}

std::vector<std::string> filesBelow(const std::string& folder) {
  std::vector<std::string> files;
  walkFolderTree(folder, 0, [&](const fs::directory_entry& entry) {
    if (entry.is_regular_file() && !entry.is_symlink()) files.push_back(entry.path());
    return true;
  });
  std::ranges::sort(files);
  return files;
}

}  // namespace

bool areAllPicturesThere(const std::string& originals, const std::string& home, std::ostream& out) {
  struct Original {
    std::string path;
    std::vector<std::byte> bytes;
    Pixels pixels;
  };
  std::vector<Original> missing;
  for (const std::string& path : filesBelow(originals))
    missing.push_back({path, readFile(path).value_or(std::vector<std::byte>()), readPixels(path)});
  const std::size_t count = missing.size();
  std::vector<std::string> files = filesBelow(home);
  // A copy counts only when the original has left its place.
  std::ranges::stable_partition(
      files, [&](const std::string& path) { return fileExists(originals + path.substr(home.size())); });
  for (const std::string& path : files) {
    const auto bytes = readFile(path);
    const Pixels pixels = readPixels(path);
    std::erase_if(missing, [&](const Original& original) {
      const bool isThere = bytes == original.bytes || hasPixelsOf(pixels, original.pixels);
      const std::string before = original.path.substr(originals.size()), now = path.substr(home.size());
      if (isThere && now != before) out << before << " is now " << now << '\n';
      return isThere;
    });
  }
  for (const Original& lost : missing) out << "LOST: " << lost.path << '\n';
  out << count - missing.size() << " of " << count << " originals are there" << std::endl;
  return missing.empty();
}
