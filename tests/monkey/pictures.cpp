#include "tests/monkey/pictures.h"

#include <tiffio.h>

#include <QDir>
#include <QImage>
#include <filesystem>

#include "batch/hotfolder/hot_folder_list.h"
#include "cameraraw/test_dng.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"

namespace {

/// Colours from 0 to 1 at a place from 0 to 1.
using Scene = Vector3 (*)(double x, double y);

Vector3 landscape(double x, double y) {
  const bool isSpeck = std::hypot(std::fmod(x, 0.23) - 0.1, std::fmod(y, 0.31) - 0.1) < 0.008;
  if (isSpeck) return {0.02, 0.02, 0.02};
  if (std::hypot(x - 0.7, y - 0.3) < 0.06) return {0.85, 0.1, 0.1};
  if (y < 0.5 + 0.1 * std::sin(9 * x)) return {0.3 + y, 0.45 + 0.8 * y, 0.95};
  return {0.6 * x, 0.9 - 0.7 * y, 0.15 + 0.1 * std::sin(200 * x) * std::sin(150 * y)};
}

Vector3 negative(double x, double y) {
  const Vector3 seen = landscape(x, y);
  return {0.8 - 0.6 * seen[0], 0.5 - 0.4 * seen[1], 0.3 - 0.25 * seen[2]};
}

/// Four prints, a little askew, on a white lid.
Vector3 prints(double x, double y) {
  const double across = std::fmod(2 * x + 0.08 * y, 1), down = std::fmod(2 * y + 1 - 0.08 * x, 1);
  const bool isPrint = across > 0.2 && across < 0.85 && down > 0.15 && down < 0.8;
  return isPrint ? landscape(across, down) : Vector3{0.98, 0.98, 0.98};
}

Vector3 black(double, double) {
  return {};
}

struct Kind {
  const char* name;
  int width, height, samples, bits;
  Scene scene;
};

constexpr Kind kinds[] = {
    {"colour8.tif", 300, 200, 3, 8, landscape},  {"colour16.tif", 200, 260, 3, 16, landscape},
    {"grey8.tif", 240, 180, 1, 8, landscape},    {"grey16.tif", 150, 150, 1, 16, negative},
    {"negative.tif", 270, 180, 3, 16, negative}, {"infrared.tif", 240, 160, 4, 16, landscape},
    {"prints.tif", 420, 360, 3, 8, prints},      {"black.tif", 64, 64, 3, 8, black},
    {"tiny.tif", 3, 2, 3, 8, landscape},         {"strip.tif", 900, 5, 3, 8, landscape}};

template <class Sample>
void writeRows(TIFF* file, const Kind& kind) {
  for (int y = 0; y < kind.height; ++y) {
    std::vector<Sample> row;
    for (int x = 0; x < kind.width; ++x) {
      const Vector3 color = kind.scene(double(x) / kind.width, double(y) / kind.height);
      const double infrared = color[0] + color[1] < 0.05 ? 0.1 : 0.9;
      for (int sample = 0; sample < kind.samples; ++sample) {
        const double level = sample < 3 ? color[std::size_t(sample)] : infrared;
        row.push_back(Sample(std::clamp(level, 0.0, 1.0) * std::numeric_limits<Sample>::max()));
      }
    }
    TIFFWriteScanline(file, row.data(), std::uint32_t(y));
  }
}

void writeTiff(const Kind& kind, const std::string& folder) {
  TIFF* file = TIFFOpen(joinPath(folder, kind.name).c_str(), "w");
  for (const auto& [tag, value] :
       {std::pair(TIFFTAG_IMAGEWIDTH, kind.width),
        {TIFFTAG_IMAGELENGTH, kind.height},
        {TIFFTAG_SAMPLESPERPIXEL, kind.samples},
        {TIFFTAG_BITSPERSAMPLE, kind.bits},
        {TIFFTAG_PHOTOMETRIC, kind.samples == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB},
        {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}}) {
    TIFFSetField(file, std::uint32_t(tag), value);
  }
  const std::uint16_t unspecified = EXTRASAMPLE_UNSPECIFIED;
  if (kind.samples == 4) TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, &unspecified);
  TIFFSetField(file, TIFFTAG_XRESOLUTION, 150.0);
  TIFFSetField(file, TIFFTAG_YRESOLUTION, 150.0);
  kind.bits == 8 ? writeRows<std::uint8_t>(file, kind) : writeRows<std::uint16_t>(file, kind);
  TIFFClose(file);
}

namespace fs = std::filesystem;
constexpr char pictures[] = "Pictures", arriving[] = "Arriving";

}  // namespace

std::string pictureFolder() {
  return QDir::home().filePath(pictures).toStdString();
}

void writeOriginals(const std::string& originals, const std::string& real) {
  const fs::path places[] = {fs::path(originals) / pictures, fs::path(originals) / "Card/DCIM/100",
                             fs::path(originals) / arriving};
  fs::remove_all(originals);
  for (const fs::path& place : places) fs::create_directories(place);
  for (const Kind& kind : kinds) writeTiff(kind, places[0]);
  for (const auto& [name, orientation] : {std::pair("camera.dng", 1), {"upright.dng", 6}}) {
    const TestCamera camera{.width = 240, .height = 160, .orientation = orientation};
    camera.photograph(places[0] / name, [&](int x, int y) {
      return landscape(double(x) / camera.width, double(y) / camera.height);
    });
  }
  if (real.empty()) return;
  // Neighbours stay together, since one may be the sidecar of the other.
  std::vector<fs::path> found(fs::directory_iterator(real), {});
  std::ranges::sort(found);
  for (std::size_t i = 0; i < found.size(); ++i)
    fs::copy(found[i], places[i * std::size(places) / found.size()]);
}

void settleIn(const std::string& originals) {
  const fs::path home = QDir::homePath().toStdString();
  fs::copy(originals, home, fs::copy_options::recursive);
  HotFolderRecord hotFolder;
  hotFolder.inputFolder = home / arriving;
  hotFolder.outputFolder = home / "Results";
  hotFolder.archiveFolder = home / "Archive";
  for (const std::string& folder : {hotFolder.outputFolder, hotFolder.archiveFolder})
    fs::create_directory(folder);
  (void)saveHotFolderJobs({hotFolder});
  // The program would take seconds to paint its own first picture.
  QImage first(120, 80, QImage::Format_RGB32);
  first.fill(Qt::darkCyan);
  first.save(QString::fromStdString(joinPath(getAppDataFolder(), "BL_CalImage.jpg")));
}
