#pragma once

#include <array>
#include <bitset>

/// Which sectors of a grid the user works on.
struct SectorChoice {
  int current = 0;               ///< on the wheel; always selected
  std::bitset<12> selected = 1;  ///< what the bars and Reset change
  int firstColumn = 0;           ///< of the six that the table of numbers shows

  void select(int sector, bool keepsOthers) {
    if (!keepsOthers) selected.reset();
    selected.set(sector);
    current = sector;
  }
  /// The last one stays.
  void toggle(int sector) {
    if (!selected[sector] || selected.count() == 1) return select(sector, true);
    selected.reset(sector);
    while (!selected[current]) current = (current + 1) % int(selected.size());
  }
};

/// What the dialog remembers from one opening to the next.
struct SelectiveView {
  std::array<SectorChoice, 2> choices;  ///< for six and for twelve sectors
  int zoom = 2;                         ///< of the wheel, 0 to 4
  bool linksChannels = false;
};
