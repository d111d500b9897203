#include "colorcorrection/ui/selective/sector_preset_lists.h"

#include "colorcorrection/sector_presets.h"
#include "platform/string_table.h"
#include "widgets/windows/popup.h"

namespace {

enum PresetEntry { deleteEntry = 1, saveEntry, firstPresetEntry };

/// Such as "Rot_Gelb_".
std::string sectorPrefix(int hue) {
  return stringText(textAfter(Text::redSectorPrefix, hue / 30));
}

Presets sectorPresets(Edit<SectorGrid>& grid, int sector) {
  const int sectors = grid->sectors;
  return {.type = sectorPresetType(sectors, sector),
          .current = [&grid, sector] { return recordOfSector(grid.value(), sector); },
          .apply =
              [=, &grid](const RecordBytes& record) {
                const auto preset = gridOfRecord(record, sectors);
                if (preset)
                  grid.change([&](SectorGrid& value) { value.values[sector] = preset->values[sector]; });
              },
          .matches =
              [=, &grid](const RecordBytes& record) {
                const auto preset = gridOfRecord(record, sectors);
                return preset && preset->values[sector] == grid->values[sector];
              },
          .namePrompt = Text::colorCorrectionPrompt,
          .namePrefix = sectorPrefix(grid->hueOf(sector))};
}

}  // namespace

Presets gridPresets(Edit<SectorGrid>& grid) {
  const int sectors = grid->sectors;
  Presets presets{.type = gridPresetType(sectors),
                  .current = [&grid] { return recordOfGrid(grid.value()); },
                  .apply =
                      [=, &grid](const RecordBytes& record) {
                        if (const auto preset = gridOfRecord(record, sectors)) grid.set(*preset);
                      },
                  .namePrompt = Text::colorCorrectionPrompt,
                  .namePrefix = stringText(Text::selectivePresetPrefix),
                  .checkImported = [sectors](const RecordBytes& record) -> std::optional<RecordBytes> {
                    const auto preset = gridOfRecord(record, sectors);
                    return preset ? std::optional(recordOfGrid(*preset)) : std::nullopt;
                  }};
  for (int sector = 0; sector < sectors; ++sector)
    presets.alsoImported.push_back(sectorPresetType(sectors, sector));
  return presets;
}

void showSectorPresetMenu(QWidget& owner, QPoint place, TaggedRecordFile& store, Edit<SectorGrid>& grid,
                          int sector) {
  const Presets presets = sectorPresets(grid, sector);
  MenuEntries entries;
  std::vector<RecordBytes> records;
  bool hasOwn = false;
  for (const ListedRecord& listed : listRecords(store, presets.type, presets.listing)) {
    auto record = store.readRecord(presets.type, listed.id);
    if (!record) continue;
    hasOwn |= listed.id >= firstUserRecordId;
    entries.push_back({firstPresetEntry + int(records.size()), listed.name, presets.matches(*record)});
    records.push_back(std::move(*record));
  }
  if (!entries.empty()) entries.emplace_back();
  entries.push_back({.id = deleteEntry, .text = stringText(Text::deleteEntry), .enabled = hasOwn});
  entries.push_back({saveEntry, stringText(Text::saveEntry)});

  const int chosen = choosePopupEntry(owner, place, entries);
  if (chosen == deleteEntry) deletePresets(&owner, store, presets);
  if (chosen == saveEntry) saveCurrentAsPreset(&owner, store, presets);
  if (chosen >= firstPresetEntry) presets.apply(records[chosen - firstPresetEntry]);
}

std::string sectorName(int hue) {
  std::string name = sectorPrefix(hue);
  if (name.ends_with('_')) name.pop_back();
  std::ranges::replace(name, '_', '-');
  return name;
}
