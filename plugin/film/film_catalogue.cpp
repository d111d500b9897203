#include "film/film_catalogue.h"

#include <algorithm>

#include "film/factory_films.h"
#include "platform/string_table.h"
#include "settings/frames/frame_defaults.h"

namespace {

// Two entries repeat the code of an earlier one. Choosing them chooses that.
constexpr FilmCatalogueEntry catalogue[] = {
    {0, "NgFa", "Epson", 2000},
    {1, "NgFb", "Kodak", 2031},
    {2, "NgFc", "Microtek", 2017},
    {3, "NgFd", "Minolta", 2036},
    {4, "NgFe", "Nikon", 2003},
    {5, "NgFf", "Plustek", 2035},
    {6, "NgFg", "Umax", 2006},
    {7, "NgFh", "Leaf", 232},
    {8, "NgFi", "HP", 2019},
    {9, "Ng20", "Microtek i800", 2254},
    {10, "NgFj", "LinoHellPro", 245},
    {11, "Ng04", "Canon 8400F", 2260},
    {12, "Ng05", "Canon 8600F", 2258},
    {13, "Ng06", "Canon 8800F", 2266},
    {14, "Ng07", "Canon 4400F", 2280},
    {15, "Ng10", "HP 4890", 2255},
    {16, "Ng30", "Epson F3200", 2256},
    {17, "Ng31", "Epson V700", 2264},
    {18, "Ng32", "Epson V500", 2268},
    {19, "Ng41", "Chromagraph", 2263},
    {20, "Ng40", "NexScan", 2257},
    {21, "Ng45", "Tango", 2259},
    {22, "Ng51", "Nikon LS 5000", 2267},
    {23, "Ng50", "Nikon LS 9000", 2261},
    {24, "Ng55", "Quato is5000", 2262},
    {25, "Ng56", "Plustek 7600i", 2269},
    {26, "Ng60", "Reflecta ProScan 7200", 2283},
    {27, "Ng21", "Microtek i800Plus", 2286},
    {1000, "NgFv", "Agfa", 2009, "NgFc"},
    {1001, "NgFw", "LinoHell", 2007, "NgFg"},
    {1002, "NgFx", "Pie", 2028, "NgFb"},
    {1003, "NgFy", "Polaroid", 2026, "NgFc"},
    {1004, "Ng57", "Plustek FilmScanner", 2265, "Ng55"},
    {1005, "NgFc", "Microtek M1F1", 2038, "NgFc"},
    {1006, "Ng58", "Quato is5000 LED", 2281, "Ng56"},
    {1007, "Ng56", "Uniscan FS7200 ICE", 2282, "Ng56"},
    {1008, "Nx06", "Canon 5600F", 2284, "Ng06"},
    {1009, "Ny06", "Canon 9000F", 2285, "Ng06"},
    {9000, "NgFz", "Others", 2253},
};

struct Scanners {
  std::vector<int> makers;
  std::vector<int> models;  ///< empty: all that aren't named before
  std::string_view typeCode;
};

std::vector<Scanners> knownScanners() {
  const std::vector epson{8, 9, 10, 11, 40, 67, 82}, nikon{25, 26}, pie{29, 42, 45}, plustek{61, 87};
  return {{{2}, {}, "NgFv"},
          {epson, {501, 600}, "Ng32"},
          {epson, {700}, "Ng31"},
          {epson, {3210}, "Ng30"},
          {epson, {}, "NgFa"},
          {{14}, {}, "NgFi"},
          {{18, 19}, {}, "NgFw"},
          {{21, 22, 85}, {}, "NgFc"},
          {nikon, {50, 5000}, "Ng51"},
          {nikon, {9000}, "Ng50"},
          {nikon, {}, "NgFe"},
          {pie, {7200}, "Ng60"},
          {pie, {}, "NgFx"},
          {{31}, {}, "NgFy"},
          {{35, 36, 37, 38, 43, 46, 65}, {}, "NgFg"},
          {{59}, {3009}, "Ng20"},
          {{59}, {3010}, "NgFc"},
          {{59}, {3012, 3013, 3014}, "Ng21"},
          {plustek, {7200, 7201, 7300, 7501, 7685}, "Ng57"},
          {plustek, {7202, 7502}, "Ng55"},
          {plustek, {7400, 7402, 7600, 7602}, "Ng56"},
          {plustek, {7503}, "Ng58"},
          {plustek, {}, "NgFf"},
          {{64, 71, 72, 78}, {}, "NgFd"},
          {{70}, {4004}, "Ng04"},
          {{70}, {4005}, "Ng05"},
          {{70}, {4006}, "Ng06"},
          {{70}, {4007}, "Ng07"},
          {{70}, {4008}, "Nx06"},
          {{70}, {4009}, "Ny06"},
          {{73}, {5005}, "Ng10"},
          {{73}, {}, "NgFi"},
          {{77}, {}, "NgFh"},
          {{79}, {1003}, "Ng41"},
          {{79}, {1004}, "Ng40"},
          {{79}, {1005, 1006}, "Ng45"},
          {{79}, {}, "NgFj"}};
}

}  // namespace

std::span<const FilmCatalogueEntry> filmCatalogue() {
  return catalogue;
}

const FilmCatalogueEntry& findEntryByTypeCode(std::string_view code) {
  const auto* other = &filmCatalogue().back();
  return *std::ranges::find(catalogue, other, code, &FilmCatalogueEntry::typeCode);
}

std::vector<const FilmCatalogueEntry*> listFilmScanners() {
  std::vector<const FilmCatalogueEntry*> scanners;
  for (const FilmCatalogueEntry& entry : catalogue)
    if (entry.typeCode != otherFilmSource) scanners.push_back(&entry);
  std::ranges::sort(scanners, {}, [](const auto* entry) { return stringText(entry->displayText); });
  return scanners;
}

std::string_view typeCodeForScanner(int makerId, int modelNumber) {
  if (modelNumber == 0) return otherFilmSource;
  for (const auto& [makers, models, code] : knownScanners()) {
    if (std::ranges::count(makers, makerId) && (models.empty() || std::ranges::count(models, modelNumber)))
      return code;
  }
  return otherFilmSource;
}

bool isMonochromeFilm(const FrameSettings& frame) {
  return isMonochromeFilmId(frame.filmProfileId);
}

FilmChoice filmChoiceOf(const FrameSettings& frame) {
  const std::string code(frame.filmMakerCode.rbegin(), frame.filmMakerCode.rend());
  return {std::string(findEntryByTypeCode(code).typeCode),
          std::max<int>(frame.filmProfileId, standardFilmId)};
}

void setFilmChoice(FrameSettings& frame, const FilmChoice& choice) {
  frame.filmMakerCode = storedFilmMaker(choice.source);
  frame.filmProfileId = std::int16_t(choice.id);
}
