#include "settings/stores/store_files.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <vector>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"

namespace {

/// The letters that tell the caches of one mode from those of another.
std::string modeLetters(const ScanMode& mode) {
  std::string letters;
  if (mode.option) {
    letters += *mode.option > 0 ? std::to_string(*mode.option) : "O";
  } else if (mode.kodachrome) {
    letters += 'K';
  } else if (mode.transparency) {
    letters += 'T';
  }
  if (mode.negative) letters += mode.plainNegative ? 'M' : 'N';
  return letters;
}

/// `start`, then `name` in brackets. Names of sources and kinds come from elsewhere, and kinds end with
/// blanks.
std::string bracketed(std::string start, std::string_view name, std::string_view end = {}) {
  std::string plain(name.substr(0, name.find_last_not_of(' ') + 1));
  std::replace_if(
      plain.begin(), plain.end(), [](unsigned char c) { return c < 32 || c == '/'; }, '_');
  return start.append(" (").append(plain).append(")").append(end);
}

/// The caches keep no Kodachrome mode of their own.
std::string cacheName(const std::string& start, std::string_view source, ScanMode mode) {
  mode.kodachrome = false;
  return bracketed(start + modeLetters(mode), source);
}

std::string previewPath(const std::string& name) {
  return joinPath(getPreviewsFolder(), name);
}

void deletePreviewFile(const std::string& name) {
  std::error_code missing;
  std::filesystem::remove(previewPath(name), missing);
}

std::vector<ScanMode> allModes() {
  std::vector<ScanMode> materials{{.transparency = false}, {.transparency = true}};
  for (int option = 0; option <= 9; ++option) materials.push_back({.option = option});
  std::vector<ScanMode> modes;
  for (ScanMode mode : materials) {
    modes.push_back(mode);
    mode.negative = true;
    modes.push_back(mode);
    mode.plainNegative = true;
    modes.push_back(mode);
  }
  return modes;
}

}  // namespace

std::string appPreferenceFileName() {
  return "BLApp (KSTStudio).prf";
}

std::string deviceStoreFileName(std::string_view source) {
  return bracketed("BL", source, ".prf");
}

std::string previewCacheFileName(std::string_view source, const ScanMode& mode) {
  return cacheName("BLprev", source, mode);
}

std::string largePreviewCacheFileName(std::string_view source, const ScanMode& mode) {
  return cacheName("BLPrevL", source, mode);
}

std::string zoomCacheFileName(std::string_view source, const ScanMode& mode) {
  return cacheName("BLzoom", source, mode);
}

std::string defectMaskFileName(std::string_view kind, bool infrared) {
  return bracketed(infrared ? "BL_KPR_IR" : "BL_KPR", kind);
}

std::string calibrationProfileFileName(const ScanMode& mode) {
  bool reflective = !mode.option && !mode.kodachrome && !mode.transparency;
  return bracketed("BL_" + (reflective ? "R" : modeLetters(mode)), "KST");
}

void deleteCurrentPreviewCache(std::string_view source, const ScanMode& mode) {
  deletePreviewFile(previewCacheFileName(source, mode));
  deletePreviewFile(largePreviewCacheFileName(source, mode));
}

void deleteZoomCacheFile(std::string_view source, const ScanMode& mode) {
  deletePreviewFile(zoomCacheFileName(source, mode));
}

void deleteDefectMaskFiles(std::string_view kind) {
  deletePreviewFile(defectMaskFileName(kind, false));
  deletePreviewFile(defectMaskFileName(kind, true));
}

void deletePreviewCacheFiles(std::string_view source, std::string_view kind, bool previews, bool zooms) {
  for (const ScanMode& mode : allModes()) {
    if (previews) deleteCurrentPreviewCache(source, mode);
    if (zooms) deleteZoomCacheFile(source, mode);
  }
  deleteDefectMaskFiles(kind);
}
