#pragma once

#include <functional>

#include "mainwindow/palette/palette_links.h"
#include "settings/device_description.h"
#include "widgets/dialog.h"

class MainWorkbench;
class PresetList;

/// The page "Allgemein": what concerns the whole picture and its source. It has rows only for what the source
/// offers.
class GeneralPage : public CblDialog {
 public:
  using Describe = std::function<const DeviceDescription&()>;
  GeneralPage(MainWorkbench* workbench, const PaletteLinks* links, Describe device);

 private:
  void onCommand(int id) override;

  void chooseWorkingMode();
  void chooseOriginal(int entry);
  void chooseNegative();

  void fillLists();
  void showChoices();
  void showAvailability();

  MainWorkbench& workbench_;
  const PaletteLinks& links_;
  Describe device_;
  PresetList* frameSets_ = nullptr;
};
