/*
 * Leads from what a scan or a frame says to one entry of a fixed table of film sources. A scan's
 * maker and model go through an ordered list of rules that gives a type code, and a code goes
 * through the table, where the first match counts. Whatever stays unknown ends at the last entry,
 * the one for all other sources. The choice of a film is kept in the frame's settings as a code
 * and a profile id, and two functions translate it both ways.
 */
#include "film/film_catalogue.h"

#include <algorithm>

#include "film/factory_films.h"
#include "platform/string_table.h"
#include "settings/frames/frame_defaults.h"

namespace {

// Two entries repeat the code of an earlier one. Choosing them chooses that.
constexpr FilmCatalogueEntry catalogue[] = {
    {0, "NgFa", "Epson", Text::epsonSource},
    {1, "NgFb", "Kodak", Text::kodakSource},
    {2, "NgFc", "Microtek", Text::microtekSource},
    {3, "NgFd", "Minolta", Text::minoltaSource},
    {4, "NgFe", "Nikon", Text::nikonSource},
    {5, "NgFf", "Plustek", Text::plustekSource},
    {6, "NgFg", "Umax", Text::umaxSource},
    {7, "NgFh", "Leaf", Text::leafScanSource},
    {8, "NgFi", "HP", Text::hpSource},
    {9, "Ng20", "Microtek i800", Text::microtekI800Source},
    {10, "NgFj", "LinoHellPro", Text::linoHellProSource},
    {11, "Ng04", "Canon 8400F", Text::canon8400Source},
    {12, "Ng05", "Canon 8600F", Text::canon8600Source},
    {13, "Ng06", "Canon 8800F", Text::canon8800Source},
    {14, "Ng07", "Canon 4400F", Text::canon4400Source},
    {15, "Ng10", "HP 4890", Text::hp4890Source},
    {16, "Ng30", "Epson F3200", Text::epsonF3200Source},
    {17, "Ng31", "Epson V700", Text::epsonV700Source},
    {18, "Ng32", "Epson V500", Text::epsonV500Source},
    {19, "Ng41", "Chromagraph", Text::chromagraphSource},
    {20, "Ng40", "NexScan", Text::nexScanSource},
    {21, "Ng45", "Tango", Text::tangoSource},
    {22, "Ng51", "Nikon LS 5000", Text::nikonLs5000Source},
    {23, "Ng50", "Nikon LS 9000", Text::nikonLs9000Source},
    {24, "Ng55", "Quato is5000", Text::quatoIs5000Source},
    {25, "Ng56", "Plustek 7600i", Text::plustek7600Source},
    {26, "Ng60", "Reflecta ProScan 7200", Text::reflecta7200Source},
    {27, "Ng21", "Microtek i800Plus", Text::microtekI800PlusSource},
    {1000, "NgFv", "Agfa", Text::agfaSource, "NgFc"},
    {1001, "NgFw", "LinoHell", Text::linotypeSource, "NgFg"},
    {1002, "NgFx", "Pie", Text::pieSource, "NgFb"},
    {1003, "NgFy", "Polaroid", Text::polaroidSource, "NgFc"},
    {1004, "Ng57", "Plustek FilmScanner", Text::plustekFilmSource, "Ng55"},
    {1005, "NgFc", "Microtek M1F1", Text::microtekM1Source, "NgFc"},
    {1006, "Ng58", "Quato is5000 LED", Text::quatoIs5000LedSource, "Ng56"},
    {1007, "Ng56", "Uniscan FS7200 ICE", Text::uniscanFs7200Source, "Ng56"},
    {1008, "Nx06", "Canon 5600F", Text::canon5600Source, "Ng06"},
    {1009, "Ny06", "Canon 9000F", Text::canon9000Source, "Ng06"},
    {9000, "NgFz", "Others", Text::otherSource},
};

// One rule: any of the makers with any of the models gives the code. The code is a view of a
// literal, so typeCodeForScanner can return it after the list of rules is gone.
struct Scanners {
  std::vector<int> makers;
  std::vector<int> models;  ///< empty: all that aren't named before
  std::string_view typeCode;
};

// The order counts, since the first rule that fits wins. A maker's rule without models has to
// follow those with models: if it came first, maker 8 with model 700 would get "NgFa" instead of
// "Ng31". Makers 59 and 70 have no such rule, so their other models end at otherFilmSource. A new
// code needs an entry in the catalogue too, or findEntryByTypeCode won't find it.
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

// The table lasts as long as the program, so references and pointers to its entries stay valid.
std::span<const FilmCatalogueEntry> filmCatalogue() {
  return catalogue;
}

const FilmCatalogueEntry& findEntryByTypeCode(std::string_view code) {
  // The last entry serves as the end of the search. So the result can always be dereferenced, and
  // an unknown code gives that entry without a test of its own. "NgFc" stands under the keys 2 and
  // 1005, and the search gives 2.
  const auto* other = &filmCatalogue().back();
  return *std::ranges::find(catalogue, other, code, &FilmCatalogueEntry::typeCode);
}

std::vector<const FilmCatalogueEntry*> listFilmScanners() {
  std::vector<const FilmCatalogueEntry*> scanners;
  for (const FilmCatalogueEntry& entry : catalogue)
    if (entry.typeCode != otherFilmSource) scanners.push_back(&entry);
  // Only pointers are sorted. The table keeps its order, on which the search by code relies.
  std::ranges::sort(scanners, {}, [](const auto* entry) { return stringText(entry->displayText); });
  return scanners;
}

std::string_view typeCodeForScanner(int makerId, int modelNumber) {
  // Without this, a rule that names no models would accept a scan that has no model number.
  if (modelNumber == 0) return otherFilmSource;
  // Maker 59 with model 3010 gives "NgFc"; with 3011 no rule fits and the loop runs out.
  for (const auto& [makers, models, code] : knownScanners()) {
    if (std::ranges::count(makers, makerId) && (models.empty() || std::ranges::count(models, modelNumber)))
      return code;
  }
  return otherFilmSource;
}

// The id alone decides: 2000 and everything from 20000 up is black-and-white, while user profiles
// from 2501 to 19999 are not.
bool isMonochromeFilm(const FrameSettings& frame) {
  return isMonochromeFilmId(frame.filmProfileId);
}

FilmChoice filmChoiceOf(const FrameSettings& frame) {
  // The frame holds the code's characters from last to first, so "aFgN" is read as "NgFa".
  const std::string code(frame.filmMakerCode.rbegin(), frame.filmMakerCode.rend());
  // An unknown code becomes that of all other sources, and an id of 0 or less becomes the standard
  // film. Whether the source has a profile with this id isn't checked here.
  return {std::string(findEntryByTypeCode(code).typeCode),
          std::max<int>(frame.filmProfileId, standardFilmId)};
}

// The settings hold the id in 16 bits, so it must not be above 32767.
void setFilmChoice(FrameSettings& frame, const FilmChoice& choice) {
  frame.filmMakerCode = storedFilmMaker(choice.source);
  frame.filmProfileId = std::int16_t(choice.id);
}
