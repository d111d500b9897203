#pragma once

#include <optional>
#include <string>
#include <string_view>

/// How the pictures of a source are taken. Each mode has its own frames, window sizes and caches.
struct ScanMode {
  bool transparency = false;    ///< film, not a print
  std::optional<int> option{};  ///< number of the film holder or adapter in use, 0 to 9
  bool negative = false;
  bool plainNegative = false;  ///< a negative without film conversion
  bool kodachrome = false;

  bool operator==(const ScanMode&) const = default;
};

// Names of the stores in the preferences folder. `source` is the name of the image source.

std::string appPreferenceFileName();
std::string deviceStoreFileName(std::string_view source);

// Names of the files in the previews folder. `kind` is the kind of the image source.

std::string previewCacheFileName(std::string_view source, const ScanMode& mode);
std::string largePreviewCacheFileName(std::string_view source, const ScanMode& mode);
std::string zoomCacheFileName(std::string_view source, const ScanMode& mode);
std::string defectMaskFileName(std::string_view kind, bool infrared);

/// What a save dialog proposes for a new profile.
std::string calibrationProfileFileName(const ScanMode& mode);

void deleteCurrentPreviewCache(std::string_view source, const ScanMode& mode);
void deleteZoomCacheFile(std::string_view source, const ScanMode& mode);
void deleteDefectMaskFiles(std::string_view kind);
/// Deletes the chosen caches of every mode, and the defect masks.
void deletePreviewCacheFiles(std::string_view source, std::string_view kind, bool previews, bool zooms);
