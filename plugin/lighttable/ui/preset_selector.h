#pragma once

#include <QListWidget>

#include "lighttable/light_table_layout.h"

/// The list of the light table's layouts: the built-in ones in italics, then the user's.
class LayoutPresetSelector : public QListWidget {
 public:
  explicit LayoutPresetSelector(TaggedRecordFile* appStore);

  void selectMatchingLayoutPreset(const LightTableLayout& current);
  LightTableLayout applySelectedLayoutPreset(const LightTableLayout& current) const;
  bool canDelete() const { return selected().recordId.has_value(); }
  /// Both ask the user, and tell a failure.
  void addLayoutPreset(const LightTableLayout& current);
  void deleteLayoutPreset();

 private:
  void fillLayoutPresetList();
  const LayoutPresetItem& selected() const { return presets_[std::size_t(std::max(currentRow(), 0))]; }

  TaggedRecordFile& store_;
  std::vector<LayoutPresetItem> presets_;
};
