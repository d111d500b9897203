#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "interfaces/dialog_library.h"

// What the library `marld` offers for its compact main window.

class QWidget;

struct MarldItemEntry {
  std::string text;
  std::int32_t code = 0;  ///< The callback gets this code when the user picks the entry.
  bool operator==(const MarldItemEntry&) const = default;
};

/// The choices of a combo box. A box without choices is hidden.
struct MarldItemTable {
  static constexpr std::size_t mostEntries = 25;
  std::int32_t currentCode = 0;
  std::vector<MarldItemEntry> entries = {};
  bool operator==(const MarldItemTable&) const = default;
};

enum class MarldUserMode : std::int32_t { basic, ostrel };

/// An empty text leaves the window's own text.
struct MarldSettingsBlock {
  BridgeCallback callback = {};
  QWidget* owner = nullptr;               ///< The window stays above it, and ends with it.
  std::int32_t windowX = 0, windowY = 0;  ///< It opens here; then it is the user's to move.
  std::string title = {}, prescanText = {}, processText = {}, quitText = {};
  MarldItemTable filterTable = {}, qualityTable = {}, imageModeTable = {};
  bool zoomEnabled = false;
  std::int32_t zoomSteps = 0;
  double zoomMin = 0, zoomMax = 0, zoomScale = 0;  ///< These are given in percent.
  double outputWidth = 0, outputHeight = 0;        ///< The size at 100 % is given in the first unit.
  std::int16_t rotation = 0;                       ///< An odd number of quarter turns exchanges the sides.
  std::array<std::string, 2> unitNames = {};       ///< The second unit is 2.54 times as small.
  std::int32_t unitIndex = 0;
  MarldUserMode mode = MarldUserMode::basic;
};

enum class MarldSignal : std::int32_t {
  close = 0,
  activate = 1,
  deactivate = 2,    ///< The window does nothing.
  outputWidth = 3,   ///< double
  outputHeight = 4,  ///< double
  rotation = 5,      ///< int16_t
  prescanText = 6,   ///< string
  quitText = 7,      ///< string
  settings = 8,      ///< MarldSettingsBlock*
  scale = 9,         ///< double
  prescanStarted = 10,
  prescanEnded = 11
};
using MarldMessage =
    BridgeSignalMessage<MarldSignal, double, std::int16_t, std::string, const MarldSettingsBlock*>;

/// `createMARLD` makes the window anew, still hidden; null stands for an empty block. `initMARLD` fills and
/// shows it; null stands for the block that it was made from.
using MarldBlockExport = void(const MarldSettingsBlock* block);
/// `signalToMARLD`
using MarldMessageExport = void(const MarldMessage* message);
