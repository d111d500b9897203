/*
 * Grids of sector values are turned into records and back, and the factory's presets are written
 * into a store from them. The record type tells the kind of grid and the sector, so installing
 * first finds the sector of a preset by its hue. Installing both kinds and the version belongs to
 * one set of changes, saved at the end.
 */
#include "colorcorrection/sector_presets.h"

#include <algorithm>

#include "colorcorrection/factory_sector_presets.h"
#include "platform/string_table.h"
#include "settings/stores/old_presets.h"

namespace {

constexpr std::int32_t recordVersion = 1000;

// 4 + 6 * 12 = 76 bytes for six sectors and 148 for twelve, so the size alone tells the two kinds
// apart.
std::size_t recordSize(int sectors) {
  return sizeof recordVersion + sectors * sizeof(SectorValues);
}

bool installFactoryPresets(TaggedRecordFile& store, int sectors) {
  // This is settled before anything is written; otherwise the first preset of an empty sector
  // would keep out the rest.
  std::array<bool, 12> isLeftAlone{};
  if (sectors == 12) {
    for (int sector = 0; sector < sectors; ++sector) {
      isLeftAlone[sector] = store.countRecords(sectorPresetType(sectors, sector)) != 0;
    }
  }
  for (std::int32_t id = -1; const FactorySectorPreset& preset : factorySectorPresets(sectors)) {
    // Ids count on through skipped presets and across sectors, so a preset has the same id at
    // every installation.
    ++id;
    SectorGrid grid{sectors};
    const int sector = grid.sectorOfHue(preset.hue);
    grid.values[sector] = preset.values;
    const RecordType type = sectorPresetType(sectors, sector);
    const RecordBytes record = recordOfGrid(grid);
    const std::string name = stringText(preset.name);
    if (isLeftAlone[sector] ||
        (store.readRecord(type, id) == record && store.getRecordName(type, id) == name)) {
      continue;
    }
    if (!store.writeRecord(type, id, record, name)) return false;
  }
  return true;
}

}  // namespace

RecordType gridPresetType(int sectors) {
  return sectors == 6 ? RecordType("P0CM") : RecordType("P0cm");
}

RecordType sectorPresetType(int sectors, int sector) {
  // Sector 5 of six gives P6CM, sector 8 of twelve gives PiCM.
  return RecordType(std::string{'P', char((sectors == 6 ? '1' : 'a') + sector), 'C', 'M'});
}

RecordBytes recordOfGrid(const SectorGrid& grid) {
  ByteWriter record;
  record.record(recordVersion);
  for (int sector = 0; sector < grid.sectors; ++sector) record.record(grid.values[sector]);
  return record.take();
}

RecordBytes recordOfSector(const SectorGrid& grid, int sector) {
  SectorGrid alone{grid.sectors};
  alone.values[sector] = grid.values[sector];
  return recordOfGrid(alone);
}

std::optional<SectorGrid> gridOfRecord(const RecordBytes& record, int sectors) {
  if (record.size() != recordSize(sectors)) return {};
  ByteReader reader(record);
  reader.skip(sizeof recordVersion);
  SectorGrid grid{sectors};
  for (int sector = 0; sector < sectors; ++sector) {
    for (std::int16_t& value : grid.values[sector]) {
      // Values from a record are held to the same limit as those made by steps.
      value = std::clamp<std::int16_t>(reader.i16(), -largestSectorValue, largestSectorValue);
    }
  }
  return grid;
}

bool installFactorySectorPresets(TaggedRecordFile& store) {
  TaggedRecordFile::Changes changes(store);
  return installFactoryPresets(store, 6) && installFactoryPresets(store, 12) &&
         (readVersionRecord(store) == presetsVersion || writeVersionRecord(store, presetsVersion)) &&
         changes.save();
}
