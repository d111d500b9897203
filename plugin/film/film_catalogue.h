#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "film/film_curves.h"
#include "platform/string_table.h"
#include "settings/frame_settings.h"

/// A scanner maker or model with film profiles of its own: a film source.
struct FilmCatalogueEntry {
  int key;
  std::string_view typeCode;
  std::string_view name;  ///< of its store
  Text displayText;
  std::string_view sharedType = {};

  /// The type that its profiles have in files to import.
  std::string_view resourceType() const { return sharedType.empty() ? typeCode : sharedType; }
};

constexpr std::string_view otherFilmSource = "NgFz";

/// The entry for all other sources is the last.
std::span<const FilmCatalogueEntry> filmCatalogue();
/// The first with this code, or else that for all other sources.
const FilmCatalogueEntry& findEntryByTypeCode(std::string_view code);
/// The scanners, sorted by what the user reads.
std::vector<const FilmCatalogueEntry*> listFilmScanners();

/// Goes by the numbers that a scan carries in its tags.
std::string_view typeCodeForScanner(int makerId, int modelNumber);

/// Black-and-white film is read through one channel, so the colour of the lamp doesn't count.
bool isMonochromeFilm(const FrameSettings& frame);
constexpr int monochromeColor = 1;

FilmChoice filmChoiceOf(const FrameSettings& frame);
void setFilmChoice(FrameSettings& frame, const FilmChoice& choice);
