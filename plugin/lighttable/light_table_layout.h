#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "imaging/bitmap.h"
#include "settings/stores/record_store.h"
#include "thumbnails/folder_listing.h"

/// Says in whose place the large view stands.
enum class EblPreviewMode : std::int32_t { off = 1, inOverview = 2, inAlbum = 3 };
enum class EblBackgroundChoice : std::int32_t { white = 1, black = 2, midGrey = 3, user = 4 };
enum class ZoomSize : std::int16_t { thumbnail = 1, fitted = 2, full = 3 };
enum class LightTableTab : std::int16_t { navigator = 1, albums = 2, presets = 3 };

/// What the light table remembers, and what a preset holds. It is stored byte for byte.
struct LightTableLayout {
  std::int32_t width = 0, height = 0;  ///< 0 stands for the whole screen
  std::array<char, 256> folder{};
  std::int32_t overviewSizeStep = 2;
  std::int32_t reserved268 = 0;
  SortMode sortMode = SortMode::name;
  float splitRatio = 0.5F;
  std::int32_t albumSizeStep = 3;
  std::int32_t infoPaneMode = 7;  ///< an `EblInfoPaneMode`
  std::array<char, 64> albumName{};
  std::uint8_t showsOverview = 1, showsAlbum = 1;
  std::int16_t reserved354 = 0;
  std::int32_t exportChoice = 1;  ///< an `ExportChoice`
  LightTableTab tab = LightTableTab::navigator;
  std::int16_t reserved362 = 0;
  EblPreviewMode previewMode = EblPreviewMode::off;
  EblBackgroundChoice background = EblBackgroundChoice::midGrey;
  RgbColor userColor;
  std::array<std::uint8_t, 9> reserved375{};
  ZoomSize zoomSize = ZoomSize::fitted;
  std::int16_t reserved386 = 0;
  std::int32_t overviewScroll = 0, albumScroll = 0;
  std::int16_t albumSideScroll = 0;
  std::uint8_t isMaximized = 0;
  std::uint8_t reserved399 = 0;

  bool operator==(const LightTableLayout&) const = default;
};
static_assert(sizeof(LightTableLayout) == 400 && offsetof(LightTableLayout, albumName) == 288 &&
              offsetof(LightTableLayout, userColor) == 372 && offsetof(LightTableLayout, zoomSize) == 384);

RgbColor backgroundColor(EblBackgroundChoice choice, RgbColor userColor);

/// What is read is brought into range. There is nothing before the first run has ended.
std::optional<LightTableLayout> restoreLightTableLayout(const TaggedRecordFile& appStore);
bool saveLightTableLayout(TaggedRecordFile& appStore, const LightTableLayout& layout);

/// The file names of the overview's selected pictures. An empty selection leaves the stored one.
std::vector<std::string> restoreOverviewSelection(const TaggedRecordFile& appStore);
bool saveOverviewSelection(TaggedRecordFile& appStore, const std::vector<std::string>& paths);

/// Undo keeps its step in memory, but another version of the program may have left one in these records.
inline constexpr RecordType undoCopyType{"LTUR"};
enum class UndoCopyKind { none, layout, album };
UndoCopyKind findUndoCopies(const TaggedRecordFile& appStore);
/// The layout before that step; it is `current` when there is none.
LightTableLayout restoreUndoLayout(const TaggedRecordFile& appStore, LightTableLayout current);

inline constexpr RecordType layoutPresetType{"LTPr"};

struct LayoutPresetItem {
  std::string name;
  std::optional<LightTableLayout> layout;  ///< "Benutzerdefiniert" has none
  std::optional<std::int32_t> recordId;    ///< The built-in ones have none.
};
/// The built-in ones, and then the user's by name.
std::vector<LayoutPresetItem> listLayoutPresets(const TaggedRecordFile& appStore);
std::string proposeLayoutPresetName(const TaggedRecordFile& appStore);
/// A preset says which panes are shown and how. Window, folder and album stay.
LightTableLayout applyLayoutPreset(LightTableLayout current, const LayoutPresetItem& preset);
/// The position of the preset that would change nothing; the user's come first.
std::size_t findMatchingLayoutPreset(const std::vector<LayoutPresetItem>& presets,
                                     const LightTableLayout& current);
