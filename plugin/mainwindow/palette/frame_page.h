#pragma once

#include <QTimer>
#include <vector>

#include "mainwindow/palette/palette_links.h"
#include "settings/device_description.h"
#include "widgets/dialog.h"

class MainWorkbench;

constexpr int framePageTips = 1547;
/// An entry that can't be taken as it is stays readable so long.
constexpr std::chrono::seconds wrongEntryStays{2};

/// A label of the first column, which is as wide on all pages of the palette.
Node pageLabel(const std::string& text);

/// The list "Filter".
std::vector<EblFilterMode> filtersFor(const DeviceDescription& device);
/// Gives the current frame this filter, and opens its dialog if it has one.
void chooseFilterMode(MainWorkbench& workbench, EblFilterMode filterMode);

/// The page "Rahmen": mode, filter, stored settings, type, name and size of the current frame.
class FramePage : public CblDialog {
 public:
  FramePage(MainWorkbench* workbench, const PaletteLinks* links);

 private:
  void onChangeStart(int id) override;
  void onCommand(int id) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

  void chooseMode();
  void chooseFilter();
  void chooseImageType();
  void enterName();
  void correctName();

  void fillLists();
  void fillImageTypes();
  void showFrame();

  MainWorkbench& workbench_;
  const PaletteLinks& links_;
  std::vector<EblFilterMode> filters_;
  std::string nameBeforeTyping_;
  bool isTypingName_ = false;
  QTimer nameCorrection_;
};
