#include "qtdialogs/ui/communicator.h"

#include "qtdialogs/profiling/ui/calibration_wizard.h"
#include "qtdialogs/ui/compact_window.h"
#include "qtdialogs/ui/hot_folder_dialog.h"

CblCommunicator::CblCommunicator() = default;

CblCommunicator::~CblCommunicator() {
  delete wizard_;
  delete marld_;
}

void CblCommunicator::createMarld(const MarldSettingsBlock& block) {
  delete marld_;
  firstMarldSettings_ = block;
  marld_ = new marld(block);
}

void CblCommunicator::initMarld(const MarldSettingsBlock* block) {
  if (!marld_) return;
  const MarldSettingsBlock& settings = block ? *block : firstMarldSettings_;
  marld_->initialise(settings);
  marld_->move(settings.windowX, settings.windowY);
  marld_->show();
}

void CblCommunicator::deliver(const MarldMessage& message) {
  if (marld_) marld_->take(message);
}

void CblCommunicator::createHotFolderDialog(const HotFolderBlock& block) {
  hotFolderDialog_ = std::make_unique<HotFolderDialog>(block);
  hotFolderDialog_->show();
}

void CblCommunicator::deliver(const HotFolderMessage& message) {
  if (hotFolderDialog_) hotFolderDialog_->take(message);
}

void CblCommunicator::deliver(const HotFolderPicture& picture) {
  if (hotFolderDialog_) hotFolderDialog_->setProgressPicture(picture);
}

void CblCommunicator::showPrinterWizard(const PrinterWizardBlock& block) {
  if (!wizard_ || !wizard_->isVisible()) {
    delete wizard_;
    wizard_ = new CblCalibrationWizard(block);
  }
  wizard_->showNormal();
  wizard_->raise();
  wizard_->activateWindow();
}

void CblCommunicator::deliver(ScanResult result) {
  if (wizard_) wizard_->scanIsFinished(result == ScanResult::opened);
}

void CblCommunicator::deliver(std::span<const MeasuredLab> colors) {
  if (wizard_) wizard_->takeMeasurement({colors.begin(), colors.end()});
}

bool CblCommunicator::mayEndPrinterWizard() {
  return !wizard_ || wizard_->mayEnd();
}
