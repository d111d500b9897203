#pragma once

#include <QPointer>
#include <memory>
#include <span>

#include "interfaces/compact_window.h"
#include "interfaces/hot_folder_window.h"
#include "interfaces/printer_wizard.h"

class CblCalibrationWizard;
class HotFolderDialog;
class marld;

/// Owns the windows of the library, at most one of each kind, and takes the caller's messages to them.
class CblCommunicator {
 public:
  CblCommunicator();
  ~CblCommunicator();

  void createMarld(const MarldSettingsBlock& block);
  /// Null stands for the block that the window was made from.
  void initMarld(const MarldSettingsBlock* block);
  void deliver(const MarldMessage& message);

  void createHotFolderDialog(const HotFolderBlock& block);
  void deliver(const HotFolderMessage& message);
  void deliver(const HotFolderPicture& picture);

  void showPrinterWizard(const PrinterWizardBlock& block);
  void deliver(ScanResult result);
  void deliver(std::span<const MeasuredLab> colors);
  bool mayEndPrinterWizard();

 private:
  MarldSettingsBlock firstMarldSettings_;
  std::unique_ptr<HotFolderDialog> hotFolderDialog_;
  // These may go with the window that owns them.
  QPointer<marld> marld_;
  QPointer<CblCalibrationWizard> wizard_;
};
